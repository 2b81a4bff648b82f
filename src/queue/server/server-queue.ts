import type { Company } from '../../company/company';
import { problemsGiven } from '../../documents/problem-codes';
import { extVersion } from '../../shared/ext-version';
import { fieldsOf, isFields, listOf, textOf } from '../../shared/records';
import { asText, cut } from '../../shared/text';
import type {
  ClaimedInvoice,
  ClaimReply,
  InvoiceQueue,
  SubmittedReply,
  Verdict,
  VerdictReport,
  WantedClaims,
} from '../invoice-queue';
import { changeItems, dropGone, tableOfAccount } from '../items-store';
import { decideOnServer } from './decide';
import { type AskErp, erpCall } from './erp-call';
import { patchItem } from './patch-item';
import { refreshTable } from './refresh';

const CLAIMS_MAX = 10;
const ERRORS_MAX = 3500;
const ETA_STATUS: Record<Verdict, string> = { valid: 'Valid', invalid: 'Invalid' };

/** A report that was refused with one of these will never be taken. */
const FINAL_REFUSALS: readonly string[] = [
  'INVALID_PORTAL_REFERENCE',
  'UUID_REQUIRED',
  'CLAIM_TOKEN_REQUIRED',
  'ITEM_NOT_FOUND',
];

/** The queue that the account server keeps, asked in the name of one account whichever is linked by then. */
export function serverQueue(token: string, company: Company): InvoiceQueue {
  const ask: AskErp = (method, fields) => erpCall(method, fields, token);
  const refresh = () => refreshTable(token);
  const items = () => tableOfAccount(token);

  const noteVerdict = ({ id, status, ...report }: VerdictReport) =>
    patchItem(id, status, { ...report, eta_status: ETA_STATUS[status] });

  /** The server's own row, where its table could be read: an old one proves nothing. */
  async function freshRow(id: string) {
    const refreshed = await refresh();
    const isFresh = refreshed.ok && 'list_ok' in refreshed && refreshed.list_ok;
    return { isFresh, item: (await items()).get(id) };
  }

  return {
    keptBy: 'server',
    company,
    items: async () => [...(await items()).values()],
    refresh,
    mayEnter: async () => true,
    // Its claims tell.
    isInReach: () => true,
    decide: (decision, ids) => decideOnServer(ask, decision, ids, company),

    claim: (wanted) => claim(ask, wanted),
    async renew({ id, claim_token }) {
      const answer = await ask('POST', { action: 'claim', ids: [id], claim_token });
      return answer.ok ? listOf(answer.body.claimed).flatMap(claimedInvoice)[0] : undefined;
    },
    standOf: async () => 'claimed',
    announce: async () => ({ ok: true }),
    // The claim stays, and ends by itself.
    takeBack: async () => undefined,
    release: async (claims) => claims,

    async reportSubmitted({ record }) {
      const { item_id = '', uuid = '', claim_token, longId, submission } = record;
      const answer = await ask('POST', {
        action: 'result',
        id: item_id,
        status: 'submitted',
        uuid,
        ...(claim_token && { claim_token }),
        ...(longId && { long_id: longId }),
        ...(submission && { submission_uuid: submission }),
      });
      if (answer.ok) {
        await patchItem(item_id, 'submitted', { eta_status: 'Submitted', uuid, long_id: longId });
        return { ok: true };
      }
      const { error, body } = answer;
      if (error === 'PORTAL_DUPLICATE') return duplicateReply(fieldsOf(body), uuid);
      if (FINAL_REFUSALS.includes(error)) return { ok: false, error: 'REPORT_REFUSED', refused: error };
      if (error !== 'INVALID_ITEM_STATE') return { ok: false, error: 'LATER' };
      // It may have taken the report before, or can't take it any more.
      const { isFresh, item } = await freshRow(item_id);
      if (!isFresh) return { ok: false, error: 'LATER' };
      const isEntered = ['submitted', 'valid', 'invalid'].includes(item?.status ?? '');
      return isEntered && item?.eta_uuid === uuid
        ? { ok: true }
        : { ok: false, error: 'SERVER_STATE_MISMATCH' };
    },
    // The run's own record keeps it from being entered again.
    reportLost: async () => undefined,
    async reportRejected({ id, claim_token }, text) {
      const version = extVersion();
      const refusal = {
        action: 'result',
        id,
        claim_token,
        status: 'rejected',
        errors: cut(text, ERRORS_MAX),
      };
      return (await ask('POST', { ...refusal, ...(version && { client_version: version }) })).ok;
    },
    async reportVerdict(_record, report) {
      const answer = await ask('POST', { action: 'status', ...report });
      if (answer.ok) {
        await noteVerdict(report);
        return report.status;
      }
      if (answer.error !== 'INVALID_ITEM_STATE') return 'later';
      const status = (await freshRow(report.id)).item?.status;
      return status === 'valid' || status === 'invalid' ? status : 'refused';
    },
    noteVerdict,
    // It forgets none.
    bringBack: async () => undefined,
    async reportCancelled({ id, uuid }, reason) {
      const answer = await ask('POST', { action: 'cancel', id, uuid, reason });
      await patchItem(id, 'cancelled');
      return answer.ok || answer.error === 'NOT_FOUND' ? '' : answer.error;
    },
    // Its claims end by themselves.
    enterAnew: async () => false,
    // It names invoices by their ids itself.
    noteReferred: async () => undefined,
    // Its receipts come without a document, so that none is ever sent from here.
    offerItemCodes: (codes) => ask('POST', { action: 'item_codes', op: 'scan', scan_ok: true, codes }),
    claimReceipts: async () => new Map(),
    takeBackReceipts: async () => undefined,
    reportReceipts: async () => undefined,
    sentReceipts: async () => new Map(),
    judgeReceipts: async () => new Set(),
  };
}

async function claim(ask: AskErp, { ids, issuer, activity }: WantedClaims): Promise<ClaimReply> {
  const asked = ids.slice(0, CLAIMS_MAX);
  const answer = await ask('POST', {
    action: 'claim',
    ids: asked,
    issuer,
    ...(activity && { activity_code: activity }),
  });
  // Its gateway may have answered in its place.
  if (!answer.ok) return Number(answer.status) >= 500 ? { ok: false, error: 'SERVER_UNREACHABLE' } : answer;
  const refused = listOf(answer.body.skipped)
    .map(fieldsOf)
    .map(({ id, error, problems }) => ({
      id: asText(id),
      error: textOf(error),
      problems: problemsGiven(problems),
    }));
  await changeItems((items) => dropGone(items, refused) && {}).catch(() => undefined);
  return { ok: true, claimed: listOf(answer.body.claimed).flatMap(claimedInvoice), refused, asked };
}

/** Receipts are never entered as invoices. */
function claimedInvoice(given: unknown): ClaimedInvoice[] {
  const item = fieldsOf(given);
  if (item.doc_kind === 'receipt' || !isFields(item.document)) return [];
  return [
    {
      id: asText(item.id),
      internal_id: asText(item.internal_id),
      document: item.document,
      claim_token: asText(item.claim_token),
      issuer_from_portal: item.issuer_from_portal === true,
    },
  ];
}

function duplicateReply(
  { existing_uuid, duplicate_uuid }: Record<string, unknown>,
  uuid: string,
): SubmittedReply {
  const duplicate = { existing_uuid: asText(existing_uuid), duplicate_uuid: asText(duplicate_uuid) || uuid };
  return { ok: false, error: 'PORTAL_DUPLICATE', duplicate };
}
