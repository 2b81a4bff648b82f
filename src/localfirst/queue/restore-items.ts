import { belongsTo, type Company } from '../../company/company';
import { type SourceTotal, totalIn } from '../../documents/total-problem';
import { INVOICE_NUMBER_IN_USE, INVOICE_WITHDRAWN, TOTALS_DO_NOT_ADD_UP } from '../../queue/status';
import { contentHashOf } from '../../shared/content-hash';
import { groupBy } from '../../shared/group-by';
import { HASH_LENGTH, type KnownEntries } from '../../shared/known-entries';
import { wasEntered } from './decisions';
import { takeTotal } from './intake';
import { idAtSource } from './item-identity';
import { knownSales, sameNumber } from './known-sales';
import { type LocalQueueItem, wasRefused } from './records';
import { recallNotes } from './references';
import { isCopyOver, isGivenUp, isNumberTaken, isSameSale } from './shared-number';
import { followSource } from './source-change';
import { loadItems, queueTurn, saveItems } from './store';

/**
 * Brings invoices of a snapshot back. One that is being entered here, or was, or was rejected, stays as it
 * is, unless the portal took it from the snapshot's device: it must neither be entered a second time nor come back as
 * approved. So does one that still waits here, unless its owner goes back to the snapshot (`replace`), more than a
 * decision has become of it there, or it stands here as the snapshot's device had it before (`known`).
 */
export async function restoreItems(
  items: readonly LocalQueueItem[],
  linked: Company,
  replace: boolean,
  known?: KnownEntries,
): Promise<void> {
  const companies = groupBy(items, (item) => (belongsTo(item, linked) ? linked.id : item.company_id!));
  for (const [id, own] of companies)
    await restoreOf(own, id === linked.id ? linked : { id, formerId: '' }, replace, known);
}

/** The same for one whose content and state are the same, whatever its claims have done to it. */
export async function stateHashOf({ id, internal_id, doc_kind, status, document }: LocalQueueItem) {
  return (await contentHashOf([id, internal_id, doc_kind, status, document])).slice(0, HASH_LENGTH);
}

function restoreOf(
  given: readonly LocalQueueItem[],
  company: Company,
  replace: boolean,
  known: KnownEntries | undefined,
): Promise<void> {
  const isLater = async (item: LocalQueueItem, held: LocalQueueItem) =>
    known?.there.has(await stateHashOf(held)) && !known.here.has(await stateHashOf(item));
  return queueTurn(async () => {
    const queue = await loadItems(company);
    const here = await knownSales(given, queue.items, company);
    const isSettled = (item: LocalQueueItem) => here.settled(item)?.id === item.id;
    const hasGoneOn = !replace && queue.items.size > 0;
    const notes = groupBy(
      given.filter((item) => item.original_id && !isGivenUp(item)),
      ({ original_id }) => original_id!,
    );
    const withOtherTotal = new Set(
      given.filter((item) => hasOtherTotal(item, queue.items.get(item.id))).map(({ id }) => idAtSource(id)),
    );
    const withNotes = new Set([...queue.items.values()].map(({ original_id }) => original_id));
    // Most of thousands have none.
    const hasNotes = ({ id, source_id = id }: LocalQueueItem) => withNotes.has(idAtSource(source_id));
    for (const { id, source_change } of given) {
      const held = queue.items.get(id);
      const noted = notes.get(idAtSource(id)) ?? [];
      const added = noted.filter((note) => !queue.items.has(note.id) && !isSettled(note));
      // A copy that its owner is yet to make comes to what its source says now.
      if (held && !held.awaits_copy && !source_change && isChangedBy(added, held)) delete held.source_change;
    }
    for (const item of given) {
      const held = queue.items.get(item.id);
      if (isSettled(item)) continue;
      const alike = sameNumber(queue.items, item, here);
      if (held && !(givesWay(held, item) && (replace || hasLeft(item) || (await isLater(item, held)))))
        continue;
      const isTaken = isNumberTaken(alike);
      // The records of submissions tell of one that has left, and the run tells the other sale.
      const isGone = hasLeft(item) && !wasRefused(item);
      if (alike.some((other) => isSameSale(other, item)) || (isTaken && isGone)) continue;
      // Its encrypted copy has a version already. The claim is that of the device which made the snapshot.
      const ver = Math.max(item.ver, held?.ver ?? 0);
      const other_fence = item.other_fence && { ...item.other_fence, claim_token: '' };
      const isHeld = isTaken && !isGivenUp(item);
      const isNew = isHeld || item.status === 'review';
      queue.items.set(item.id, {
        ...(held && isUpToDate(held) ? withNews(item, held, notes.get(idAtSource(item.id))) : item),
        // Its owner hasn't allowed it to be approved by itself, whatever he has allowed here since.
        ...(hasGoneOn && isNew && { is_restored: true as const }),
        // What this note gives back may be off the invoice that stands here already.
        ...(hasGoneOn && !held && isOpen(item) && withOtherTotal.has(item.original_id ?? '') && RECALLED),
        claim_token: '',
        ver,
        ...(other_fence && { other_fence }),
        ...(item.western_fences && { western_fences: [] }),
        ...(isHeld && {
          status: 'review' as const,
          problems: [...new Set([...item.problems, INVOICE_NUMBER_IN_USE])],
        }),
      });
      // Its source may have told the other device less, and won't tell this one again.
      const back = queue.items.get(item.id)!;
      if (!replace && held?.problems.includes(TOTALS_DO_NOT_ADD_UP) && isOpen(back)) takeTotal(back, held);
      // Of what its notes here give back, some may be off the invoice that left there.
      if (withOtherTotal.has(idAtSource(item.id)) && hasNotes(item)) recallNotes(queue.items, item);
    }
    // What came of a sale there stands for it here, too: it isn't offered to be copied once more.
    for (const { id, followed_by = '' } of given) {
      const [sale, next] = [queue.items.get(id), queue.items.get(followed_by)];
      if (!sale || sale.followed_by || !next || isCopyOver(next)) continue;
      sale.followed_by = next.id;
      recallNotes(queue.items, sale);
    }
    // What came after a cancelled invoice may wait here under its id no more: its source gives it once more.
    for (const item of queue.items.values())
      if (item.followed_by && !queue.items.has(item.followed_by)) delete item.read_since;
    await saveItems(queue, company, false);
  });
}

const RECALLED = { status: 'review', recalled: true } as const;

const isOpen = ({ status }: LocalQueueItem) => status === 'review' || status === 'approved';

function hasOtherTotal({ source_total }: LocalQueueItem, held: LocalQueueItem | undefined): boolean {
  return held !== undefined && held.source_total?.total !== source_total?.total;
}

function givesWay(held: LocalQueueItem, item: LocalQueueItem): boolean {
  // The portal had it from the other device already, or took it there once it was mended.
  if (held.status === 'rejected' && item.status === 'valid' && item.uuid !== held.uuid) return true;
  // Its system has taken it back since: neither device may enter it.
  if (held.problems.includes(INVOICE_WITHDRAWN) && isOpen(item)) return false;
  // Another invoice had its number there, and its owner was told to reject it because this device sends it.
  const wasLeftHere = item.is_restored && !item.copied_as && item.problems.includes(INVOICE_NUMBER_IN_USE);
  if (isGivenUp(item) && wasLeftHere) return false;
  // Its fence may be closed, and only the claim opens it again: an e-receipt keeps its status meanwhile.
  return isOpen(held) && !held.claim_token && !wasEntered(held) && held.attempt <= item.attempt;
}

/** More than a claim or its owner's decision: the portal may have it, or has refused it. */
export function hasLeft(item: LocalQueueItem): boolean {
  return wasRefused(item) || !['review', 'approved', 'signing', 'rejected'].includes(item.status);
}

/** Of one that was rejected, or that its source has taken back, the last total that it told is an old one. */
function isUpToDate({ status, problems }: LocalQueueItem): boolean {
  return status !== 'rejected' && !problems.includes(INVOICE_WITHDRAWN);
}

/**
 * What its source has said here since it left is news of it, also where it was refused meanwhile; of a cancelled one the
 * source is to say it once more.
 */
function withNews(
  item: LocalQueueItem,
  { source_total, document }: LocalQueueItem,
  notes: readonly LocalQueueItem[] = [],
): LocalQueueItem {
  if (!hasLeft(item)) return item;
  const { read_since: _, ...left } = { ...item, status: 'submitted' as const };
  followSource(left, source_total && withNoted(source_total, document, left.document, notes));
  return { ...left, status: item.status };
}

/**
 * What was given back before an invoice left is off its total, but not where it has credit notes. Here its owner may have
 * taken it off already.
 */
function withNoted(
  said: SourceTotal,
  here: unknown,
  left: unknown,
  notes: readonly LocalQueueItem[],
): SourceTotal {
  const noted = totalOfNotes(notes);
  const totalOf = (document: unknown) => totalIn(said.currency, document) ?? 0;
  const isWhole = Math.abs(totalOf(left) - noted - said.total) < 0.01;
  const isOff = Math.max(0, totalOf(isWhole ? left : here) - said.total);
  return { ...said, total: said.total + Math.min(noted, isOff) };
}

function totalOfNotes(notes: readonly LocalQueueItem[]): number {
  return notes.reduce((sum, note) => sum + (note.source_total?.total ?? 0), 0);
}

/** The change that is told here is just what these give back. */
function isChangedBy(
  notes: readonly LocalQueueItem[],
  { source_total, source_change }: LocalQueueItem,
): boolean {
  if (!source_total || !source_change || notes.length === 0) return false;
  return Math.abs(source_change.total + totalOfNotes(notes) - source_total.total) < 0.01;
}
