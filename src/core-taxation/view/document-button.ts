/*
 * Makes a button that fetches one document from the portal and deals with what comes back. A press
 * asks for permission, sends the request with what is already known of the form and the taxpayer,
 * and then saves a PDF or opens the details. Figures found in a return are also stored in the
 * company's position, so that they count without a full reading.
 */
import { BOOKS } from '../../accounting/records';
import type { Work } from '../../accounting/view/work';
import { fromBase64 } from '../../shared/bytes';
import { companyRecord } from '../../shared/storage';
import { downloadBlob } from '../../shared/view/download';
import { keepFocus } from '../../shared/view/keep-focus';
import { html, type TemplateResult } from '../../shared/view/render';
import { send } from '../../shared/view/send';
import { announce, NOT_STORED, UNEXPECTED_ERROR } from '../../shared/view/status-line';
import type { SapSyncFailure } from '../messages';
import type { SapBundle } from '../position/bundles';
import type { SapParsedSummary } from '../position/form-summaries';
import { withSummaries } from '../position/snapshot';
import type { DocumentRequest, PortalDocument, PortalPdf } from '../reader/single-document';
import { syncFailureText } from '../sync/failure-texts';
import { showDetail } from './return-detail';
import { ensureSapOriginPermission } from './start-sync';
import { sayFailed } from './sync-progress';

type Wanted = Pick<DocumentRequest, 'bundleId' | 'kind'>;

/** Gets one return or letter from the portal, at the moment of asking. */
export function documentButton(
  work: Work,
  text: string,
  wanted: Wanted,
  known?: Partial<SapBundle>,
): TemplateResult {
  const press = async ({ currentTarget }: Event) => {
    const button = currentTarget as HTMLButtonElement;
    // The two texts are found by their order in the template below: first the idle one, then the
    // busy one. Another element put before them would break this.
    const [idle, busy] = button.children as unknown as [HTMLElement, HTMLElement];
    const mark = (isBusy: boolean) => {
      // Disabling the button keeps a second press from sending the same request while the first
      // one runs.
      button.disabled = idle.hidden = isBusy;
      busy.hidden = !isBusy;
    };
    mark(true);
    // `finally` brings the button back even when the request throws.
    const answer = await request(work, wanted, known).finally(() => mark(false));
    // What opens now gives the focus back to where it was asked for.
    keepFocus(button);
    // Null means that the permission wasn't given; nothing more happens then.
    if (answer) await take(work, wanted.bundleId, answer);
  };
  return html`<button type="button" class="small" @click=${press}><span>${text}</span><span hidden>جاري السحب…</span></button>`;
}

async function request(work: Work, wanted: Wanted, known: Partial<SapBundle> = {}) {
  if (!(await ensureSapOriginPermission())) return null;
  // Before the first reading there is no snapshot, and these fields go out as undefined.
  const { accountId, erpServiceUrl, zgwServiceUrl } = work.books.records.sapSnapshot?.taxpayer ?? {};
  const { formTypeId, periodId, formName, receiptDate, statusLabelAr: statusText } = known;
  const answer = await send('sap-fetch-doc', {
    ...wanted,
    ...{ formTypeId, periodId, formName, receiptDate, statusText, accountId, erpServiceUrl, zgwServiceUrl },
  });
  // No answer at all is turned into an ordinary failure, so that `take` has one way of telling it.
  return answer ?? { ok: false as const, error: UNEXPECTED_ERROR };
}

async function take(work: Work, bundleId: string, answer: PortalDocument | SapSyncFailure): Promise<void> {
  if (!answer.ok)
    sayFailed(
      answer.error === 'SAP_TAB_NOT_OPEN'
        ? 'افتح بوابة ساب أولاً، ثم أعد الضغط لسحب هذا المستند.'
        : syncFailureText(answer, 'تعذر سحب المستند من ساب'),
    );
  else if (answer.kind === 'pdf_base64') savePdf(answer);
  else {
    // The details are shown before the figures are stored, so a failed write can't keep them from
    // the owner. A return without parsed figures is only shown.
    showDetail(work, answer);
    if (answer.parsedSummary) await keepSummary(work, bundleId, answer.parsedSummary);
  }
}

function savePdf({ base64, fileName }: PortalPdf): void {
  const bytes = fromBase64(base64);
  // Text that can't be decoded and a download that doesn't start end in the same message. A
  // document without a name gets a general one.
  const isSaved = bytes && downloadBlob(fileName || 'sap-document.pdf', bytes, 'application/pdf');
  if (!isSaved) announce('وصل المستند من ساب لكن تعذّر حفظه كملف. أعد المحاولة.', 'bad');
}

/** The figures count in the books at once. They belong to the company whose return was pressed. */
async function keepSummary(work: Work, bundleId: string, summary: SapParsedSummary): Promise<void> {
  // Merges into the position as it is stored now, not the one on the page. The new figures replace
  // older ones of the same bundle, and where no position is stored none is made up.
  await companyRecord(BOOKS.sapSnapshot, work.books.company.rin)
    .change((stored) => stored && withSummaries(stored, { ...stored.formSummaries, [bundleId]: summary }))
    .catch(() => announce(NOT_STORED, 'bad'));
}
