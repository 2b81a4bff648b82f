import type { Tone } from '../shared/tone';
import type { SubmittedRecord } from '../submissions/records';
import type { QueueItem, QueueStatus, SkipEntry } from './records';

export const ITEM_CODE_UNMAPPED = 'ITEM_CODE_UNMAPPED' as const;
export const ITEM_CODE_MISSING = 'ITEM_CODE_MISSING' as const;
/** None that the tax authority could know. */
export const ITEM_CODE_INVALID = 'ITEM_CODE_INVALID' as const;
/** Sent to the tax authority, not approved yet. */
export const ITEM_CODE_PENDING_APPROVAL = 'ITEM_CODE_PENDING_APPROVAL' as const;
/** Another of the owner's systems has an invoice of the same number. */
export const INVOICE_NUMBER_IN_USE = 'INVOICE_NUMBER_IN_USE' as const;
/** Given back in one amount, of products with several rates of VAT. */
export const REFUND_RATES_UNCLEAR = 'REFUND_RATES_UNCLEAR' as const;
/** Neither the total that its source names nor one that the owner keeps. */
export const TOTALS_DO_NOT_ADD_UP = 'TOTALS_DO_NOT_ADD_UP' as const;
/** Its system has a tax on it of which nobody can tell how the tax authority calls it. */
export const TAX_UNCLEAR = 'TAX_UNCLEAR' as const;
/** Its own system has cancelled or deleted it, or is correcting it. */
export const INVOICE_WITHDRAWN = 'INVOICE_WITHDRAWN' as const;
/** A note that is to leave as an e-receipt: it would be declared as one more sale. */
export const NOTE_AS_RECEIPT = 'NOTE_AS_RECEIPT' as const;
/** Another device announced it a day ago and never came back: only the owner can tell whether it is on the portal. */
export const HELD_ELSEWHERE = 'HELD_ELSEWHERE' as const;
/** The portal fails at this invoice alone when it has to prepare it for signing. */
export const NOT_PREPARED = 'NOT_PREPARED' as const;
/** Entered again after a lost answer, and now the portal lists its first copy, too. */
export const LISTED_TWICE = 'LISTED_TWICE' as const;

const LABELS = {
  new: { text: 'جديدة', tone: 'muted' },
  approved: { text: 'معتمدة', tone: 'ready' },
  'not-here': { text: 'معتمدة', tone: 'muted' },
  entering: { text: 'جاري الإدخال', tone: 'wait' },
  'needs-map': { text: 'محتاج ربط كود صنف', tone: 'wait' },
  'code-pending': { text: 'مستنية الكود', tone: 'wait' },
  problem: { text: 'فيها مشكلة', tone: 'bad' },
  sent: { text: 'اتبعتت', tone: 'ready' },
  valid: { text: 'مقبولة', tone: 'ok' },
  cancelled: { text: 'ملغية على البوابة', tone: 'muted' },
  rejected: { text: 'مرفوضة', tone: 'muted' },
} as const satisfies Record<string, { text: string; tone: Tone }>;

export type StatusKey = keyof typeof LABELS;

export interface QueueStatusLabel {
  key: StatusKey;
  text: string;
  tone: Tone;
}

/** What this device knows of an invoice beside the queue's own word. */
export type LocalRecord = Partial<SubmittedRecord>;

const BY_STATUS: Partial<Record<QueueStatus, StatusKey>> = {
  queued_review: 'new',
  approved: 'approved',
  signing: 'entering',
  submitted: 'sent',
  valid: 'valid',
  cancelled: 'cancelled',
  rejected: 'rejected',
  failed: 'problem',
  invalid: 'problem',
  posting: 'entering',
  duplicate: 'problem',
  attention: 'problem',
};

export function statusOf(item: QueueItem, local?: LocalRecord): QueueStatusLabel {
  const key = statusKeyOf(item, local);
  return { key, ...LABELS[key] };
}

function statusKeyOf(item: QueueItem, local: LocalRecord = {}): StatusKey {
  const { status, legacy, problems = [] } = item;
  if (local.problem && !isTriedAgain(local)) return 'problem';
  if (isGivenUp(status)) return status;
  if (legacy) return 'new';
  if (problems.includes(ITEM_CODE_UNMAPPED)) return 'needs-map';
  const own = BY_STATUS[status || 'queued_review'] ?? 'new';
  if (problems.length) return own !== 'problem' && problems.every(isCodePending) ? 'code-pending' : 'problem';
  const judged = status === 'valid' || status === 'invalid';
  if (!judged && (local.state === 'posting' || local.state === 'unknown')) return 'entering';
  if (status === 'submitted' && local.final === 'valid') return 'valid';
  // Of its two copies one was taken back on the portal.
  if (status === 'duplicate' && local.final === 'duplicate') return 'valid';
  if (status === 'submitted' && local.final === 'invalid') return 'problem';
  if (isLeftToServer(item)) return 'not-here';
  // Its claim has yet to end.
  return own === 'entering' && local.problem ? 'approved' : own;
}

const TRIED_AGAIN = [NOT_PREPARED, 'SENT_ELSEWHERE', 'REFUSED_IN_A_ROW', 'REFERENCE_NOT_SEARCHED'];

/** It waits for an hour, and then a run takes it up by itself: nobody has found fault with it. */
export function isTriedAgain({ problem = '' }: LocalRecord): boolean {
  return TRIED_AGAIN.includes(problem);
}

/** The account server calls it otherwise. */
const isCodePending = (problem: string) =>
  problem === ITEM_CODE_PENDING_APPROVAL || problem === 'ITEM_CODE_PENDING';

/** What held such an invoice back counts no longer. */
export function isGivenUp(status: QueueStatus | undefined): status is 'rejected' | 'cancelled' {
  return status === 'rejected' || status === 'cancelled';
}

/** The account server keeps its e-receipts' documents to itself, so none of them is ever sent from here. */
export function isLeftToServer({ status, doc_kind, document }: QueueItem): boolean {
  return status === 'approved' && doc_kind === 'receipt' && !document;
}

/** What this device has entered, by queue item. */
export type Entered = (item: QueueItem) => SubmittedRecord | undefined;

/**
 * Another company's invoice, or a receipt, may have the same number: only a record that names no item
 * is found by its number.
 */
export function enteredItems(submitted: Record<string, SubmittedRecord>): Entered {
  const byItem = new Map(Object.values(submitted).map((record) => [record.item_id, record]));
  const byNumber = new Map(Object.entries(submitted).filter(([, record]) => !record.item_id));
  return ({ id, internal_id = '' }) => byItem.get(id) ?? byNumber.get(internal_id);
}

/** An approved invoice that the server did not hand out counts as a problem of this device. */
export function localRecordOf(
  item: QueueItem,
  entered: Entered,
  skipped: Record<string, SkipEntry>,
): LocalRecord | undefined {
  const record = entered(item);
  const skip = Object.hasOwn(skipped, item.id) ? skipped[item.id] : undefined;
  const isHeld = skip?.code === HELD_ELSEWHERE;
  // What the portal found invalid is a former attempt.
  if (record && !(isHeld && record.final === 'invalid')) return record;
  if (isHeld && item.status !== 'approved' && item.status !== 'signing') return record;
  return skip && (skip.code === 'BEFORE_INVOICE_START' || !item.legacy) ? { problem: skip.code } : undefined;
}

export const FILTERS = [
  { key: 'all', text: 'الكل' },
  { key: 'waiting', text: 'بانتظار التوقيع' },
  { key: 'map', text: 'محتاج ربط' },
  { key: 'done', text: 'تم التوقيع' },
  { key: 'failed', text: 'فشل' },
] as const;

export type FilterKey = (typeof FILTERS)[number]['key'];

const FILTER_BY_STATUS: Record<StatusKey, FilterKey | ''> = {
  new: 'waiting',
  approved: 'waiting',
  'not-here': '',
  entering: 'waiting',
  'needs-map': 'map',
  'code-pending': 'waiting',
  problem: 'failed',
  sent: 'done',
  valid: 'done',
  cancelled: '',
  rejected: '',
};

/** Empty for an invoice that only the whole list shows. */
export function filterOf(label: QueueStatusLabel): FilterKey | '' {
  return FILTER_BY_STATUS[label.key];
}
