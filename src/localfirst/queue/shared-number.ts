import { isPulled } from '../../queue/item';
import { INVOICE_NUMBER_IN_USE, INVOICE_WITHDRAWN } from '../../queue/status';
import { areFarApart, sellOthers } from '../../runner/portal/likeness';
import { fieldsOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { isSameNumber } from '../../shared/typed-figure';
import { fencesOf } from './fences';
import { cameTogether } from './item-identity';
import { isCopy, type LocalQueueItem, type NumberedFence, wasRefused } from './records';

/** Two invoices or two receipts, whichever digits their number stands in; the owner may have changed the kind of one. */
export function shareNumber(one: LocalQueueItem, other: LocalQueueItem): boolean {
  return (
    one.id !== other.id &&
    one.client === other.client &&
    isSameNumber(one.internal_id, other.internal_id) &&
    [other.doc_kind, other.given_kind].includes(one.doc_kind)
  );
}

/**
 * A row of the owner's file that is here as the other kind of document: he has chosen that, or entered the buyer's tax
 * number, since. What he has rejected or cancelled for that comes in anew.
 */
export function isSameRow(fresh: LocalQueueItem, known: LocalQueueItem): boolean {
  const areUploaded = [fresh, known].every(({ source }) => source === 'excel');
  const isUndone = known.status === 'cancelled' || isRefusedByOwner(known);
  if (!areUploaded || fresh.doc_kind === known.doc_kind || isUndone) return false;
  const totalOf = ({ document }: LocalQueueItem) => fieldsOf(document).totalAmount;
  return (
    fresh.content_hash === known.content_hash ||
    (dayOf(fresh) === dayOf(known) &&
      totalOf(fresh) === totalOf(known) &&
      !sellOthers(fresh.document, known.document))
  );
}

/** One of these has it; the others may wait for it themselves. */
export function isNumberTaken(alike: readonly LocalQueueItem[]): boolean {
  return alike.some((item) => !isGivenUp(item) && !item.problems.includes(INVOICE_NUMBER_IN_USE));
}

/**
 * Two of the owner's systems may number their sales alike, and neither is the other's copy. A server that moved
 * delivers the same sales once more, though, under new ids. Both invoices are complete.
 */
export function isOtherSale(known: LocalQueueItem, fresh: LocalQueueItem): boolean {
  if (fresh.source === 'excel') return isCorrected(known, fresh);
  if (!isPulled(fresh) || known.id === fresh.id) return false;
  if (known.problems.includes(INVOICE_WITHDRAWN)) return true;
  return known.source !== fresh.source || !isSameSale(known, fresh);
}

/** Its owner has rejected it, mended his file, and uploads that again. */
function isCorrected(known: LocalQueueItem, fresh: LocalQueueItem): boolean {
  return isRefusedByOwner(known) && known.content_hash !== fresh.content_hash;
}

/** Whatever their ids are. The owner may have corrected one of them. */
export function isSameSale(one: LocalQueueItem, other: LocalQueueItem): boolean {
  return one.content_hash === other.content_hash || saleOf(one) === saleOf(other);
}

/** Its system has deleted an invoice that was cancelled on the portal, and given its number to this one. */
export function standsFor(fresh: LocalQueueItem, known: LocalQueueItem): boolean {
  const [issuedAt, formerlyAt] = [fresh, known].map(({ document }) => fieldsOf(document).dateTimeIssued);
  return known.status === 'cancelled' && cameTogether(known, fresh) && !areFarApart(issuedAt, formerlyAt);
}

function dayOf({ document }: LocalQueueItem): string {
  return asText(fieldsOf(document).dateTimeIssued).slice(0, 10);
}

/** Two tills, or two computers, number alike, and sell for one price all day: only the time tells those sales apart. */
function saleOf({ document }: LocalQueueItem): string {
  const { receiver, totalAmount, dateTimeIssued } = fieldsOf(document);
  const { id, name } = fieldsOf(receiver);
  return JSON.stringify([asText(id) || asText(name), totalAmount, dateTimeIssued]);
}

/** Not wanted, and not on the portal either, unless that refused it: its number is free again. */
export function isGivenUp(item: LocalQueueItem): boolean {
  const isUnwanted = !wasRefused(item) && item.problem !== 'PORTAL_DUPLICATE';
  return item.status === 'rejected' && (!item.uuid || isUnwanted);
}

/** Given up by its owner: one that was refused he may still mend. */
function isRefusedByOwner(item: LocalQueueItem): boolean {
  return isGivenUp(item) && !wasRefused(item);
}

/** Its owner has given it up or cancelled it, too; one that was refused he may still mend. */
export function isCopyOver(item: LocalQueueItem): boolean {
  return isCopy(item) && (item.status === 'cancelled' || isRefusedByOwner(item));
}

/** The fence that a refusal has closed behind whoever had an invoice's number before, unless it was opened since. */
export function closedBefore(
  items: ReadonlyMap<string, LocalQueueItem>,
  { id, internal_id, doc_kind, attempt, client }: LocalQueueItem,
): NumberedFence | undefined {
  return [...items.values()]
    .filter((item) => item.client === client)
    .flatMap((item) => [
      ...(item.left_fences ?? []),
      ...(item.id !== id && isGivenUp(item) && item.claimed_at ? closedFences(item) : []),
    ])
    .findLast(
      (fence) =>
        isSameNumber(fence.internal_id, internal_id) &&
        fence.doc_kind === doc_kind &&
        fence.attempt >= attempt,
    );
}

/** Those that this device has closed by entering it. */
export function closedFences(item: LocalQueueItem): NumberedFence[] {
  return fencesOf(item)
    .filter((fence) => fence === item || fence.claim_token)
    .map(({ internal_id = item.internal_id, doc_kind, attempt }) => ({ internal_id, doc_kind, attempt }));
}

/** Frees the other sale that waited for a number, once the owner has rejected the one that had it. */
export function freeNumber(items: ReadonlyMap<string, LocalQueueItem>, rejected: LocalQueueItem): void {
  const others = [...items.values()].filter((item) => shareNumber(rejected, item));
  const next = others.find((item) => !isGivenUp(item));
  if (!next || isNumberTaken(others)) return;
  next.problems = next.problems.filter((code) => code !== INVOICE_NUMBER_IN_USE);
}
