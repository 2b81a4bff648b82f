import { fieldsOf } from '../shared/records';
import { rightTime } from '../shared/right-time';
import { parseTime } from '../shared/server-time';
import { digitsOf } from '../shared/typed-figure';
import { NOTHING } from './amounts';
import type { QueueItem, QueueStatus } from './records';
import { type Referring, waitsForInvoice } from './referred';
import { LISTED_TWICE, type LocalRecord } from './status';

/** What an invoice is called and what the owner can do with it. */

const SELECTABLE: readonly (QueueStatus | undefined)[] = ['queued_review', 'failed', 'invalid', 'approved'];
const SETTLED: readonly (QueueStatus | undefined)[] = [
  'submitted',
  'valid',
  'signing',
  'posting',
  'cancelled',
  'rejected',
];

/** Systems that the owner has connected; each numbers its invoices itself. */
const CONNECTED = ['odoo', 'woo', 'feed'] as const;
export type PulledSource = (typeof CONNECTED)[number];

export function isPulled({ source }: { source?: string }): boolean {
  return CONNECTED.some((name) => name === source);
}

/** The tax number of the seller whom the invoice names; empty where it goes out as the account's company. */
export function namedSeller({ document }: { document?: object | null }): string {
  return digitsOf(fieldsOf(fieldsOf(document).issuer).id);
}

/** Newest first. */
export function sortItems(items: Record<string, QueueItem>): QueueItem[] {
  const seqOf = (item: QueueItem) => Number(item.seq) || 0;
  return Object.values(items).sort((a, b) => seqOf(b) - seqOf(a));
}

export function buyerName(item: QueueItem): string {
  return item.buyer_name || item.buyer_masked || NOTHING;
}

/** What the owner goes by when he approves an invoice. An item code that is found meanwhile changes nothing of it. */
function contentOf(item: QueueItem): string {
  const { internal_id, doc_kind, currency, total, document, detail } = item;
  const lines = detail?.lines?.map(({ description, quantity, unit_price }) => [
    description,
    quantity,
    unit_price,
  ]);
  return JSON.stringify([internal_id, doc_kind, currency, total, buyerName(item), document?.receiver, lines]);
}

/**
 * Whether what the owner saw when he decided still holds. Another one's approval of the same content doesn't
 * stand in the way of his.
 */
export function isAsSeen(seen: QueueItem, now: QueueItem | undefined): boolean {
  if (!now || contentOf(seen) !== contentOf(now)) return false;
  return now.status === seen.status || now.status === 'approved';
}

/**
 * The account server may go on with an approval although the invoice's source has corrected it since. What this device
 * knew as approved with other content waits for its owner again.
 */
export function heldIfCorrected(listed: QueueItem, known: QueueItem | undefined): QueueItem {
  if (listed.status !== 'approved' || !known) return listed;
  const isHeld = known.recalled || (known.status === 'approved' && contentOf(known) !== contentOf(listed));
  return isHeld ? { ...listed, status: 'queued_review', recalled: true } : listed;
}

export function canRetry({ status, problems = [] }: QueueItem): boolean {
  return (status === 'failed' || status === 'invalid') && problems.length === 0;
}

export function canSelect(item: QueueItem): boolean {
  return SELECTABLE.includes(item.status);
}

/** New and without a problem: the invoices that "select all new" takes. */
export function isReadyForReview({ status, problems = [] }: QueueItem): boolean {
  return status === 'queued_review' && problems.length === 0;
}

type Waiting = Referring & Pick<QueueItem, 'problems' | 'legacy' | 'issued_at'> & { document?: unknown };

/** No run takes it up now, though it may be approved; its row says why. */
export function mustWait(item: Waiting): boolean {
  const { problems = [], legacy = false } = item;
  return problems.length > 0 || legacy || isAhead(item) || waitsForInvoice(item);
}

/** The portal refuses an invoice whose time of issue is yet to come. */
export function isAhead({ document, issued_at }: Waiting): boolean {
  return parseTime(fieldsOf(document).dateTimeIssued ?? issued_at) > rightTime();
}

/** Only an invoice whose document is on this device can be corrected here. */
export function canEdit(item: QueueItem): boolean {
  return Boolean(item.document?.invoiceLines?.length) && !SETTLED.includes(item.status);
}

/** The portal's id of an invoice that the portal holds as valid and can cancel, of two copies the second; else empty. */
export function cancellableUuid(item: QueueItem, local?: LocalRecord): string {
  // The portal takes one back only by a return receipt.
  if (item.doc_kind === 'receipt') return '';
  if (local?.problem === LISTED_TWICE) return local.duplicate?.duplicate_uuid ?? '';
  const isValid = item.status === 'valid' || item.eta_status?.toLowerCase() === 'valid';
  if (!isValid || item.status === 'cancelled') return '';
  return item.eta_uuid || item.uuid || local?.uuid || '';
}
