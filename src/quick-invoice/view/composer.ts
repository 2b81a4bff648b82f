import { completeCopy } from '../../archive/view/as-sent';
import { companyOf } from '../../company/company';
import { isCustomerLocalAccount, KEY_ACCOUNT } from '../../core/account/account-record';
import { navigate } from '../../navigation/view/router';
import { formatMoney } from '../../queue/amounts';
import { needsNewNumber } from '../../queue/portal-reason';
import type { QueueItem } from '../../queue/records';
import { faultText } from '../../shared/not-on-phone';
import { pause } from '../../shared/pause';
import { quietly } from '../../shared/quietly';
import { storedRecord } from '../../shared/storage';
import { isolated } from '../../shared/text';
import { closeDialog, openDialog } from '../../shared/view/dialog';
import { pointTo } from '../../shared/view/field';
import { follow } from '../../shared/view/follow';
import { halfWritten } from '../../shared/view/half-written';
import { keepFocus } from '../../shared/view/keep-focus';
import { show } from '../../shared/view/render';
import { errorText, send } from '../../shared/view/send';
import { announce, NOT_STORED, UNEXPECTED_ERROR } from '../../shared/view/status-line';
import { utcDate } from '../../tax-engine/periods';
import { copyOf } from '../copied-form';
import { copyNotes } from '../copy-notes';
import { changed, type Draft, emptyForm, hasOnlyName, type QuickForm, withParty } from '../quick-form';
import { messageOf, missingIn, strangeCodes } from '../quick-message';
import { type ComposerTemplate, templateOf, templateToCopy } from '../template';
import { totalsOf } from '../totals';
import { COMPOSER, composerDialog } from './composer-dialog';
import { type ComposerActions, type Composing, KEY_HALF_INVOICE } from './composing';
import { type KnownInvoices, loadComposer, loadWithoutBooks } from './known-invoices';
import { tellOutcome } from './outcome';

let region: HTMLElement | null = null;
let composing: Composing | null = null;
let isLocal = false;
const half = halfWritten(KEY_HALF_INVOICE);

export function install(page: Document): boolean {
  region = page.getElementById('quick-invoice');
  if (!region) return false;
  follow([KEY_ACCOUNT], (records) => {
    isLocal = isCustomerLocalAccount(records[KEY_ACCOUNT]);
    paint();
  });
  return true;
}

/** Whether this account takes invoices that the owner writes here. */
export function takesInvoices(): boolean {
  return isLocal;
}

/** Opens the form of a new invoice. What was written and not sent is still there. */
export async function openQuickInvoice(): Promise<void> {
  if (!region?.querySelector('dialog')?.open)
    await openWith(undefined, composing?.touched ? composing.client : '');
}

/** After this time whoever wants to write needn't wait for a long ledger. */
const PATIENCE_MS = 200;

async function openWith(copyIt?: () => void, client = ''): Promise<void> {
  if (!region) return;
  const loading = loadComposer(client);
  const inTime = Promise.race([loading, pause(PATIENCE_MS).then(() => loadWithoutBooks(client))]);
  const loaded = await inTime.catch(() => null);
  if (!loaded) return announce(UNEXPECTED_ERROR, 'bad');
  const company = companyOf(await storedRecord(KEY_ACCOUNT)).id;
  const earlier = composing?.company === company ? composing : null;
  const draft = earlier?.touched && !copyIt ? earlier : null;
  composing = {
    ...loaded,
    ...{ company, client },
    form: draft ? reopened(draft, loaded.number) : emptyForm(loaded.number, loaded.context.defaultCode),
    touched: draft !== null,
    left: draft ? draft.left : earlier ? leftIn(earlier) : ((await half.takeUp(company)) ?? null),
    notice: draft ? UNSENT : '',
    toCheck: draft?.toCheck ?? '',
    copied: null,
    error: '',
    questioned: '',
    busy: false,
  };
  paint();
  openDialog(COMPOSER);
  copyIt?.();
  if (!loaded.number) quietly(async () => bring(await loading, company, client));
}

/** The earlier invoices, once they are read. What the owner has written by then stays. */
function bring({ context, number }: KnownInvoices, company: string, client: string): void {
  // Another company's invoice may be in hand by then.
  if (composing?.company !== company || composing.client !== client) return;
  const field = document.activeElement;
  const form = renumbered(composing, number);
  const isOnlyNamed = !composing.copied && field?.id !== 'qvn-qi-bname' && hasOnlyName(form);
  set({ context, number, form: isOnlyNamed ? changed(form, withParty(form, context.parties)) : form });
  // A known customer's number gives way to what is typed there.
  if (isOnlyNamed && field?.id === 'qvn-qi-brid') (field as HTMLInputElement).select();
}

const UNSENT = 'دي الفاتورة اللي كنت بتكتبها ولسه مبعتتهاش.';

function leftIn({ touched, left, form, number, toCheck }: Composing): Draft | null {
  return touched ? { form, number, toCheck } : left;
}

/** The number that it was given may have gone to another invoice since; one that the owner wrote stays. */
function renumbered({ form, number }: Draft, free: string): QuickForm {
  return form.number === number ? { ...form, number: free } : form;
}

/** A note that names its invoice is not looking for it any more: what is copied next is a document of its own. */
function reopened(draft: Draft, free: string): QuickForm {
  const form = renumbered(draft, free);
  return { ...form, isChosenNote: form.isChosenNote && !form.reference };
}

const COPIED = '✓ تم نسخ الفاتورة المختارة وإعطاؤها رقماً جديداً';

export function cloneFromQueueItem(item: QueueItem): Promise<void> {
  return openWith(() => copy(templateToCopy(item), COPIED + presentState(item)), item.client);
}

/** Its row has offered that: the copy is for the same sale. */
export async function replaceQueueItem(item: QueueItem): Promise<void> {
  const isTaken = needsNewNumber(item);
  const notice = isTaken ? ' · الأصلية هتترفض أول ما تحفظ دي' : presentState(item);
  await openWith(() => copy({ ...templateToCopy(item), sameSale: undefined }, COPIED + notice), item.client);
  if (isTaken) quietly(learnNumbers);
}

/** Whoever used the number on another device may have used the next ones, too: the books learn them from the portal. */
async function learnNumbers(): Promise<void> {
  const month = utcDate().slice(0, 7);
  await send('portal-archive-sync', { fromDate: month, toDate: month, autoSilent: true });
}

function presentState(item: QueueItem): string {
  return item.source_change?.document ? ' · ببياناتها الجديدة من نظامها' : presentTotal(item);
}

const TO_KEEP = 'سيب فيه المبلغ اللي هيترد بس';

/** A credit note for an invoice that the portal has, with that one's lines. */
export function creditQueueItem(item: QueueItem): Promise<void> {
  const notice = `إشعار دائن على الفاتورة ${item.internal_id ?? ''}: ${TO_KEEP}`;
  return openWith(() => copy(templateOf(item), notice + toGiveBack(item), 'credit'), item.client);
}

/** What is left of an invoice of which its system has taken something back since. */
function toGiveBack({ source_change }: QueueItem): string {
  const { before = 0, total = 0, currency } = source_change ?? {};
  return before > total ? `، يعني ${isolated(formatMoney(before - total, currency))} بالضريبة` : '';
}

/** The lines are those that the portal has: what their system has changed since is for the owner to write. */
function presentTotal({ source_change }: QueueItem): string {
  if (!source_change) return '';
  return ` · إجماليها في نظامها دلوقتي ${isolated(formatMoney(source_change.total, source_change.currency))}`;
}

const EXAMPLE = 'لسه مفيش فاتورة تتنسخ، وده مثال: اكتب فيه بيانات فاتورتك';

/** The newest earlier invoice, else the first starter. */
export async function copyLastInvoice(): Promise<void> {
  const loaded = await loadComposer().catch(() => null);
  if (!loaded) return announce(UNEXPECTED_ERROR, 'bad');
  const { allDocs, starters } = loaded.context;
  const template = allDocs[0] ?? starters[0]!.doc;
  await openWith(() => copy(template, allDocs.length ? COPIED : EXAMPLE));
}

function paint(): void {
  if (region) show(region, composerDialog(isLocal, composing, actions));
}

function set(changes: Partial<Composing>): void {
  if (!composing) return;
  composing = { ...composing, ...changes };
  // What is being sent may arrive though the page is closed meanwhile.
  half.keep(composing.company, composing.busy ? composing.left : leftIn(composing));
  paint();
}

function copy(template: ComposerTemplate, notice: string, kind?: 'credit'): void {
  fillWith(template, notice, kind);
  const price = region?.querySelector<HTMLInputElement>('[name="unitPrice"]');
  price?.focus();
  price?.select();
}

function fillWith(template: ComposerTemplate, notice: string, kind?: 'credit'): void {
  if (!composing) return;
  const { context, number } = composing;
  // A note that was begun before its invoice was found goes on with it.
  const { before } = composing.form;
  const left = kind && before !== undefined ? (before ?? composing.left) : leftIn(composing);
  const form = {
    ...copyOf(template, number, context.defaultCode),
    ...(kind && { kind, isChosenNote: true, sameSale: undefined }),
  };
  set({
    ...{ form, left, touched: false, notice, copied: template, error: '' },
    toCheck: copyNotes(template, totalsOf(form)),
  });
  const isAsCopied = () => composing?.form === form && !composing.busy;
  quietly(() => completeCopy(template, isAsCopied, (whole) => fillWith(whole, notice, kind)));
}

const actions: ComposerActions = {
  copy(template, notice) {
    // What names no seller goes out as the account's own company.
    if (composing?.client && !template.seller) return void openWith(() => copy(template, notice));
    if (composing?.form.isChosenNote) copy(template, `إشعار دائن: ${TO_KEEP}`, 'credit');
    else copy(template, notice);
  },
  change(changes) {
    if (!composing) return;
    // Who has chosen a kind of document or buyer, and no more, has written nothing that could be left behind.
    const touched = composing.touched || composing.copied !== null || !('kind' in changes);
    const before = changes.isChosenNote ? leftIn(composing) : null;
    const all = 'isChosenNote' in changes ? { ...changes, before } : changes;
    set({ form: changed(composing.form, all), touched, error: '' });
  },
  async startAfresh() {
    if (composing?.client) {
      set({ touched: false });
      await openWith();
    }
    if (!composing) return;
    const { context, number } = composing;
    set({
      form: emptyForm(number, context.defaultCode),
      ...{ touched: false, notice: '', toCheck: '', copied: null, error: '' },
    });
    region?.querySelector<HTMLInputElement>('#qvn-qi-bname')?.focus();
  },
  takeUpLeft() {
    if (!composing?.left) return;
    const { left, number } = composing;
    set({
      ...{ form: renumbered(left, number), toCheck: left.toCheck, left: null, touched: true },
      ...{ notice: UNSENT, copied: null, error: '' },
    });
  },
  async renumber() {
    const loaded = await loadComposer(composing?.client).catch(() => null);
    if (loaded) actions.change({ number: loaded.number });
  },
  async submit(approve, sign) {
    // The browser itself shows what is wrong with a figure.
    if (!composing || composing.busy || !region?.querySelector('form')?.reportValidity()) return;
    const { form, context } = composing;
    const question = strangeCodes(form, context.codes);
    const missing = missingIn(form) ?? (question?.text === composing.questioned ? null : question);
    set({
      error: missing?.text ?? '',
      ...(missing && missing === question && { questioned: question.text }),
    });
    if (missing) return pointTo(region.querySelector(`#${missing.field}`), 'qvn-qi-err');

    const pressed = document.activeElement;
    set({ busy: true });
    const number =
      form.number.trim() || (await loadComposer(composing.client).catch(() => composing))?.number || '';
    const answer = await send('local-quick-invoice-create', {
      invoice: messageOf({ ...form, number }, context.defaultCode),
      approve_now: approve,
      sign_now: sign,
    });
    set({ busy: false, ...(answer?.ok ? { touched: false } : { error: refusal(answer) }) });
    keepFocus(pressed);
    if (!answer?.ok) return;
    closeDialog(COMPOSER);
    navigate('queue');
    tellOutcome(answer, approve);
  },
};

function refusal(answer: unknown): string {
  const reason = errorText(answer);
  if (reason === NOT_STORED) return reason;
  const text = `تعذّر إنشاء الفاتورة (${reason}).`;
  return text.includes('DUPLICATE')
    ? `${text} الرقم ده مستخدم قبل كده: اضغط «توليد رقم جديد ↻».`
    : faultText(answer, text);
}
