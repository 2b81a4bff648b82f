import type { Company } from '../../company/company';
import { ownRecord } from '../../company/own-records';
import { isNote } from '../../documents/note';
import { type ItemMap, KEY_LOCAL_ITEM_MAP } from '../../item-codes/item-map';
import { INVOICE_NUMBER_IN_USE, NOTE_AS_RECEIPT } from '../../queue/status';
import { contentHashOf } from '../../shared/content-hash';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { completed, type Given } from './completed-item';
import { idAnew } from './item-identity';
import { isAnew, type KnownSales, knownSales, lastOf, sameNumber, sameRows } from './known-sales';
import { isRecallable, isSetAside } from './recall';
import { freshItem, isCopy, isWaiting, type LocalQueueItem } from './records';
import { isNumberTaken, isOtherSale, standsFor } from './shared-number';

/** One invoice as its source gives it, to all that are here. */
export interface Delivery extends Given {
  items: Map<string, LocalQueueItem>;
}

/** What a delivered sale is to the queue, which may have had it before: `takeOne` does one thing for each. */
export type DeliveredSale =
  /** `invoice` is what became of it; `item` is what it would be now. */
  | { is: 'gone from the queue' | 'decided' | 'again' | 'read anew' | 'back'; invoice: LocalQueueItem }
  | { is: 'changed' | 'renumbered'; invoice: LocalQueueItem; item: LocalQueueItem }
  | { is: 'under another id'; first: LocalQueueItem; invoice: LocalQueueItem; item: LocalQueueItem }
  | { is: 'cancelled and anew'; cancelled: LocalQueueItem; item: LocalQueueItem }
  | { is: 'new'; item: LocalQueueItem }
  | { is: 'given up by its source' };

export async function recognise(delivery: Delivery, known: KnownSales): Promise<DeliveredSale> {
  const { items, raw, fresh } = delivery;
  const last = await lastOf(fresh, items, known);
  const cancelled = last && isAnew(fresh, last) ? last : undefined;
  const id = cancelled ? idAnew(fresh.id, fresh.internal_id) : (last?.id ?? fresh.id);
  const held = items.get(id);
  if (last && !cancelled && !held) return { is: 'gone from the queue', invoice: last };
  if (held && !isOpen(held, raw)) return { is: 'decided', invoice: held };
  if (raw.cancelled === true) return { is: 'given up by its source' };
  if (held && isUnchanged(held, fresh)) return { is: isSetAside(held) ? 'back' : 'again', invoice: held };
  if (held && isAsApproved(held, fresh)) return { is: 'decided', invoice: held };

  const item = { ...fresh, id, ...completed(delivery) };
  if (held && (await isOnlyReadAnew(held, item, delivery)))
    return { is: isSetAside(held) ? 'back' : 'read anew', invoice: held };
  const alike = [...sameRows(items, item, known), ...sameNumber(items, item, known)];
  const same = alike.findLast((other) => (standsFor(item, other) ? !held : !isOtherSale(other, item)));
  if (same) {
    const invoice = (await lastOf(same, items, known)) ?? same;
    return { is: 'under another id', first: same, invoice, item };
  }
  // He has rejected what his file had under this number before.
  if (item.source === 'excel' && alike.length > 0) item.recalled = true;
  if (isNumberTaken(alike)) item.problems = [...item.problems, INVOICE_NUMBER_IN_USE];
  if (item.doc_kind === 'receipt' && isNote(item.document))
    item.problems = [...item.problems, NOTE_AS_RECEIPT];
  if (held)
    return { is: held.internal_id === item.internal_id ? 'changed' : 'renumbered', invoice: held, item };
  return cancelled ? { is: 'cancelled and anew', cancelled, item } : { is: 'new', item };
}

/** What a delivered sale became, also under the id that it had on another server. */
export async function invoiceOf(
  raw: Fields,
  here: readonly LocalQueueItem[],
  company: Company,
): Promise<LocalQueueItem | undefined> {
  const items = new Map(here.map((item) => [item.id, item]));
  const fresh = freshItem(raw);
  const known = await knownSales([fresh], items, company);
  const sale = await recognise({ items, raw, fresh, map: await itemMap(company) }, known);
  return 'invoice' in sale ? sale.invoice : undefined;
}

export async function itemMap(company: Company): Promise<ItemMap> {
  return (await ownRecord(KEY_LOCAL_ITEM_MAP, company)) ?? {};
}

/** Its source may still change it. */
function isOpen(held: LocalQueueItem, { recallable }: Fields): boolean {
  if (isCopy(held)) return false;
  return isWaiting(held) || (recallable === true && (isRecallable(held) || isSetAside(held)));
}

function isUnchanged(held: LocalQueueItem, fresh: LocalQueueItem): boolean {
  const { doc_kind, given_kind = doc_kind, internal_id, content_hash, status, source_total } = held;
  // An older version read deductions as charges.
  const isOlder = status === 'review' && !held.given_kind && !source_total && fresh.source_total;
  const isSame = content_hash === fresh.content_hash && internal_id === fresh.internal_id;
  return isSame && given_kind === fresh.doc_kind && !isOlder;
}

/** What else its source has written anew, such as the time, takes back no approval. */
function isAsApproved({ status, sale_hash }: LocalQueueItem, fresh: LocalQueueItem): boolean {
  return status === 'approved' && sale_hash !== undefined && sale_hash === fresh.sale_hash;
}

/**
 * Only this program reads the invoice differently now. What the owner has decided or corrected stays, unless it was read
 * wrongly before.
 */
async function isOnlyReadAnew(held: LocalQueueItem, item: LocalQueueItem, { raw, fresh }: Delivery) {
  const isDecided = held.given_kind !== undefined || held.status === 'approved';
  if (isDecided && isFormerHash(held.content_hash, raw)) return true;
  if (raw.formerly_read !== true) return false;
  if ((await contentHashOf(held.document)) === (await contentHashOf(item.document))) return false;
  return (
    held.content_hash === (await contentHashOf(fresh.document)) ||
    (await taxedAs(held)) === (await taxedAs(item))
  );
}

/** An older version read the same content otherwise. */
export function isFormerHash(hash: string, { former_hashes }: Fields): boolean {
  return listOf(former_hashes).includes(hash);
}

/** What an invoice comes to for the tax authority, and for which kind of buyer. */
function taxedAs({ document }: LocalQueueItem): Promise<string> {
  const { totalAmount, taxTotals, receiver } = fieldsOf(document);
  const { type, address } = fieldsOf(receiver);
  return contentHashOf([totalAmount, taxTotals, type, fieldsOf(address).country]);
}
