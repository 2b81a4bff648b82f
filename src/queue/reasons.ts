import { isNote } from '../documents/note';
import type { Problem } from '../documents/problem-codes';
import type { ItemCodesState } from '../item-codes/records';
import { counted, INVOICES } from '../shared/arabic-count';
import type { Failure } from '../shared/messages';
import { fieldsOf, listOf, textOf } from '../shared/records';
import { isolated } from '../shared/text';
import type { Tone } from '../shared/tone';
import { formatMoney } from './amounts';
import { isSignatureFault } from './approval/retry-rules';
import { canRetry, isAhead, isPulled } from './item';
import { missingCodeText, needsMapText } from './item-codes';
import { isMendedInItsSystem } from './mending';
import type { ApproveReply, DecideReply } from './messages';
import { NUMBER_TAKEN, needsNewNumber, runText, SENT_RENUMBERED } from './portal-reason';
import { problemText } from './problem-texts';
import type { QueueItem } from './records';
import { REFERENCE_NOT_VALID_YET, waitsForInvoice } from './referred';
import { atSource, differenceText, unclearTaxes, unclearTaxText } from './source-total';
import {
  HELD_ELSEWHERE,
  INVOICE_NUMBER_IN_USE,
  ITEM_CODE_MISSING,
  ITEM_CODE_PENDING_APPROVAL,
  ITEM_CODE_UNMAPPED,
  isTriedAgain,
  LISTED_TWICE,
  type LocalRecord,
  NOT_PREPARED,
  type QueueStatusLabel,
  REFUND_RATES_UNCLEAR,
  TAX_UNCLEAR,
  TOTALS_DO_NOT_ADD_UP,
} from './status';

/** Why an invoice stands where it stands, in the owner's words. */

const REFUSALS: Record<string, string> = {
  HAS_PROBLEMS: 'الفاتورة فيها مشكلة لازم تتصلح الأول',
  INVALID_ITEM_STATE: 'حالة الفاتورة على السيرفر اتغيرت، حدّث الجدول',
  ITEM_NOT_FOUND: 'الفاتورة مش موجودة على السيرفر',
  RECEIPT_CHAINED: 'الإيصال ده جزء من سلسلة إيصالات ومينفعش يتلغي',
};

/** The queue that the device keeps itself: no server has refused anything. */
const OWN_REFUSALS: Record<string, string> = {
  ITEM_HAS_PROBLEMS: 'الفاتورة فيها مشكلة مكتوبة جنبها، ولازم تتصلح الأول.',
  INVALID_STATE: 'حالة الفاتورة اتغيرت من ساعة ما اخترتها. راجعها في الجدول.',
  NOT_FOUND: 'الفاتورة مبقتش في الطابور.',
  NETWORK_ERROR: 'مقدرناش نوصل لسيرفر كورفالين. جرّب تاني بعد شوية.',
  [ITEM_CODE_PENDING_APPROVAL]: 'كود الصنف لسه بانتظار موافقة الضرائب.',
};

const LOCAL_NOTES: Record<string, string> = {
  LEGACY_READY_FOR_SIGN: 'الفاتورة دي من إصدار قديم: اعتمدها تاني.',
  BEFORE_INVOICE_START: 'قبل تاريخ بداية الفوترة، مش هتتدخل.',
  PORTAL_DUPLICATE: 'موجودة على البوابة مرتين، امسح التانية.',
  [LISTED_TWICE]: 'موجودة على البوابة مرتين، الغي التانية.',
  SERVER_STATE_MISMATCH: 'على البوابة والسيرفر مش شايفها.',
  NEEDS_ATTENTION: 'اتبعتت ومش ظاهرة على البوابة.',
  [HELD_ELSEWHERE]:
    'جهاز تاني من أجهزتك بدأ يدخّلها من أكتر من يوم ومكمّلش. راجعها على البوابة، كفاتورة أو كإيصال.',
  SENT_ELSEWHERE: 'جهاز تاني من أجهزتك بيبعت الإيصال ده.',
  REFUSED_IN_A_ROW: 'البوابة رفضت كذا إيصال ورا بعض، فهنجرّب ده تاني بعد ساعة.',
  REFERENCE_NOT_SEARCHED: 'مقدرناش ندوّر على الفاتورة الأصلية على البوابة، فهنجرّب تاني بعد ساعة.',
  [NOT_PREPARED]: 'البوابة بتطلع خطأ وهي بتجهّز الفاتورة دي للتوقيع، فهنجرّبها تاني لوحدنا.',
  REPORT_REFUSED: 'اتدخلت البوابة والسيرفر رفض تسجيلها.',
};

const AHEAD = 'البوابة مبتقبلش تاريخ لسه مجاش. هتتدخل لوحدها أول ما ييجي.';

const MISSING = 'هتتبعت تاني لوحدها أول ما نتأكد إنها مش على البوابة. قايمة البوابة ساعات بتتأخر.';

const SENT_UNHEARD = 'الإيصال اتبعت ومعرفناش نتيجته.';

const RECEIPT_TWICE = 'الإيصال موجود على البوابة مرتين. اعمل إيصال مرتجع للتاني.';

const SENT_AGAIN = 'بعتنا الإيصال تاني والبوابة مأكّدتش إنه وصل. لو لسه مش ظاهر هناك، راجعه تاني بعد ساعتين.';

const IN_ITS_SYSTEM = 'ده بيتصلّح في النظام أو الملف اللي الفاتورة جت منه، مش من هنا.';

const UNLISTED =
  'قديمة ومبقتش ظاهرة في جدول السيرفر، وممكن حد اتصرف فيها من جهاز تاني. راجعها قبل ما تعتمدها.';
/** He has approved it, or rejected what it was before. */
const recalledText = (item: QueueItem) => `اتغيرت ${atSource(item)} بعد قرارك عليها. راجعها قبل ما تعتمدها.`;
const NOTE_RECALLED = 'فاتورته اتغيّرت. لو المبلغ ده اتشال منها خلاص ارفضه، ولو لأ اعتمده.';

/** How the runner's own text of a failed entry begins. */
const FAILURES: readonly [beginning: string, reason: string][] = [
  ['PORTAL_VALIDATION', 'البوابة رفضت شكل البيانات'],
  ['VERIFY_FAILED', 'مقدرناش نتأكد من بيانات التوقيع'],
  ['DRAFT_EXISTS_IN_PORTAL', 'فيه مسودة بنفس الرقم على البوابة، امسحها الأول'],
];

export { problemText as problemLabel } from './problem-texts';

export interface Reason {
  text: string;
  tone: Tone;
}

/** What stands under an invoice's status, most telling first. */
export function reasonsOf(
  item: QueueItem,
  label: QueueStatusLabel,
  local?: LocalRecord,
  itemCodes?: ItemCodesState,
): Reason[] {
  const problems = isGivenUp(label) ? [] : (item.problems ?? []);
  const needsMap = label.key === 'needs-map';
  const isRefundOpen = problems.includes(REFUND_RATES_UNCLEAR);
  const isOtherTotal = problems.includes(TOTALS_DO_NOT_ADD_UP) && !isRefundOpen;
  const unclear = problems.includes(TAX_UNCLEAR) ? unclearTaxes(item.document?.invoiceLines) : [];
  const toldBelow = [
    ITEM_CODE_MISSING,
    ...(needsMap ? [ITEM_CODE_UNMAPPED] : []),
    // Its lines come to nothing as long as the owner hasn't filled them in.
    ...(isRefundOpen ? [REFUND_RATES_UNCLEAR, 'NON_POSITIVE_AMOUNT'] : []),
    ...(item.source_total ? [TOTALS_DO_NOT_ADD_UP] : []),
    ...(unclear.length > 0 ? [TAX_UNCLEAR] : []),
  ];
  const told = problems.filter((code) => !toldBelow.includes(code));
  const reasons: [shows: boolean, text: string, tone: Tone][] = [
    [label.key === 'sent', sentNote(item, local), 'muted'],
    [
      told.length > 0,
      [...new Set(told.map((code) => problemOf(item, code)))].join('، '),
      label.key === 'code-pending' ? 'wait' : 'bad',
    ],
    [unclear.length > 0, unclearTaxText(unclear), 'bad'],
    [isOtherTotal, differenceText(item), 'bad'],
    [isMendedInItsSystem({ problems }), IN_ITS_SYSTEM, 'bad'],
    [isRefundOpen, refundText(item), 'bad'],
    [problems.includes(ITEM_CODE_MISSING), missingCodeText(itemCodes), 'bad'],
    [needsMap, needsMapText(item), 'wait'],
    [label.key === 'problem', failReason(item), 'bad'],
    [true, localNote(item, local), local && isTriedAgain(local) ? 'wait' : 'bad'],
    [label.key === 'not-here', 'الإيصال ده مش بيتبعت من هنا. تابعه في النظام اللي جه منه.', 'muted'],
    [label.key === 'approved' && isAhead(item), AHEAD, 'wait'],
    [label.key === 'entering' && local?.missedAt !== undefined, MISSING, 'wait'],
    [label.key === 'new' && hasGift(item), problemText('WOO_ZERO_NET_SAFE'), 'muted'],
    [
      label.key === 'new' && item.recalled === true,
      isNote(item.document) ? NOTE_RECALLED : recalledText(item),
      'wait',
    ],
    [label.key === 'new' && item.unlisted === true, UNLISTED, 'wait'],
    [label.key === 'approved' && waitsForInvoice(item), problemText(REFERENCE_NOT_VALID_YET), 'wait'],
  ];
  return reasons.filter(([shows, text]) => shows && text).map(([, text, tone]) => ({ text, tone }));
}

const COPY_IT = 'رقمها مستخدم في فاتورة تانية. انسخها برقم جديد، أو ارفضها لو مش عايزها';
/** The device that backed it up may send it yet, and no number would tell that the copy is the same sale. */
const COPY_RESTORED =
  'رقمها مستخدم في فاتورة تانية، وهي راجعة من نسخة احتياطية. لو جهاز تاني بعتها أو هيبعتها ارفضها هنا، ولو لأ انسخها برقم جديد';

function problemOf(item: QueueItem, code: Problem): string {
  if (code !== INVOICE_NUMBER_IN_USE || !needsNewNumber(item)) return problemText(code);
  return item.restored ? COPY_RESTORED : COPY_IT;
}

function isGivenUp({ key }: QueueStatusLabel): boolean {
  return key === 'rejected' || key === 'cancelled';
}

/** Many taxpayers find the portal's pages of receipts closed. */
function sentNote({ doc_kind }: QueueItem, { final }: LocalRecord = {}): string {
  return doc_kind === 'receipt' && final === 'unsettled'
    ? 'البوابة استلمت الإيصال، ومش بتعرض لنا نتيجته. تقدر تراجعها على البوابة.'
    : 'قيد المراجعة على البوابة، وبنتابعها لوحدنا';
}

function refundText({ source_total }: QueueItem): string {
  return `رجع للعميل ${formatMoney(source_total?.total, 'جنيه')} من أصناف ضريبتها مختلفة. وزّعها على السطور من «تعديل» لحد ما إجمالي الإشعار يساويها.`;
}

/** That may be meant so, and keeps nothing back. */
function hasGift({ detail }: QueueItem): boolean {
  return Boolean(detail?.lines?.some(({ unit_price }) => unit_price === 0));
}

function localNote({ legacy, doc_kind }: QueueItem, { problem = '', missedAt }: LocalRecord = {}): string {
  // The portal may keep its pages of receipts closed.
  if (problem === 'NEEDS_ATTENTION' && doc_kind === 'receipt') return missedAt ? SENT_AGAIN : SENT_UNHEARD;
  // No page of the portal cancels one.
  if (problem === LISTED_TWICE && doc_kind === 'receipt') return RECEIPT_TWICE;
  return LOCAL_NOTES[problem] ?? (legacy ? LOCAL_NOTES.LEGACY_READY_FOR_SIGN! : problemText(problem));
}

/** The raw error text is for no owner's eyes: it only decides which sentence is shown. */
export function failReason(item?: QueueItem): string {
  if (item?.status === 'invalid')
    return isSignatureFault(item.error_text ?? '')
      ? 'التوقيع اترفض من البوابة'
      : `البوابة رفضت ${item.doc_kind === 'receipt' ? 'الإيصال' : 'الفاتورة'} بعد الإدخال`;
  if (item?.status !== 'failed') return '';
  const text = runText(item);
  if (text.startsWith(NUMBER_TAKEN)) return takenText(item);
  if (text.startsWith(SENT_RENUMBERED))
    return `على البوابة فاتورة أو إيصال زيها برقم ${text.slice(SENT_RENUMBERED.length)}. لو هي نفسها ارفض دي، ولو دي بيعة تانية اضغط «جرّب تاني»`;
  return FAILURES.find(([beginning]) => text.startsWith(beginning))?.[1] ?? 'الإدخال فشل';
}

/**
 * Another device may have entered the same sale before its system changed it, or its owner has typed it on the portal in
 * other words: then nothing of it is to leave again.
 */
function takenText(item: QueueItem): string {
  const help = needsNewNumber(item) ? 'انسخها برقم جديد' : 'غيّره في المصدر';
  return isPulled(item)
    ? `فيه فاتورة بالرقم ده اتبعتت بمبلغ أو عميل تاني. لو هي نفسها قبل ما تتغيّر ارفض دي، ولو لأ ${help}`
    : `الرقم ده مستخدم في فاتورة تانية. لو هي نفسها ارفض دي، ولو لأ ${help}`;
}

/** That a correction is kept, and what sends the invoice on. */
export function savedText(item: QueueItem): string {
  const saved = `تعديل الفاتورة ${item.internal_id || ''} اتحفظ`;
  if (item.problems?.length) return `${saved}، ولسه فيها مشكلة مكتوبة جنبها.`;
  if (canRetry(item)) return `${saved}. اضغط «جرّب تاني» عشان تتبعت من جديد.`;
  return item.status === 'approved' ? `${saved}.` : `${saved}. اختارها واضغط «اعتماد المختار».`;
}

/** Why a decision about invoices failed as a whole, or after some of them. */
export function undecidedText(answer?: DecideReply): string {
  if (!answer || answer.ok) return FAILED;
  if (answer.error === 'TABLE_NOT_READ')
    return 'مقدرناش نتأكد إن الفواتير متغيّرتش على السيرفر، فسيبناها زي ما هي. جرّب تاني بعد شوية.';
  return answer.done ? `نفّذنا الطلب على ${counted(answer.done, INVOICES)} بس. جرّب تاني للباقي.` : FAILED;
}

const FAILED = 'مقدرناش ننفّذ الطلب دلوقتي. جرّب تاني بعد شوية.';
const NAMED = 8;

/**
 * Which invoices a decision left out because they were no longer as the owner had seen them, or why it changed
 * nothing; empty when it changed something or failed as a whole.
 */
export function refusalText(
  answer?: ApproveReply | Failure,
  seen: Readonly<Record<string, QueueItem>> = {},
): string {
  if (!answer?.ok) return '';
  const changed = listOf(answer.results)
    .map(fieldsOf)
    .filter(({ error }) => error === 'INVALID_ITEM_STATE' || error === 'ITEM_NOT_FOUND')
    .flatMap(({ id }) => seen[textOf(id)]?.internal_id || [])
    .sort((a, b) => a.localeCompare(b, 'en', { numeric: true }));
  if (changed.length > 0) {
    const rest = changed.length > NAMED ? ` و${changed.length - NAMED} كمان` : '';
    return `اتغيّرت على السيرفر من ساعة ما شفتها، فسيبناها زي ما هي: ${changed.slice(0, NAMED).map(isolated).join('، ')}${rest}. راجعها الأول.`;
  }
  if (answer.done > 0) return '';
  const codes = new Set(
    listOf(answer.results).map((result) => {
      const { ok, error } = fieldsOf(result);
      return ok === true ? '' : textOf(error);
    }),
  );
  codes.delete('');
  if (codes.size === 0) return 'السيرفر مقبلش الطلب.';
  return [...codes]
    .map(
      (code) =>
        OWN_REFUSALS[code] ?? (REFUSALS[code] ? `${REFUSALS[code]} (${code})` : `السيرفر رفض: ${code}`),
    )
    .join(' — ');
}
