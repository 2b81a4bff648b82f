import { belongsTo, type Company } from '../../company/company';
import { INVOICE_NUMBER_IN_USE } from '../../queue/status';
import { groupBy } from '../../shared/group-by';
import { wasEntered } from './decisions';
import type { LocalQueueItem } from './records';
import { settledAmong } from './settled';
import { isGivenUp, isSameSale } from './shared-number';
import { loadItems, queueTurn, saveItems } from './store';

/**
 * Brings invoices of a snapshot back. One that is being entered here, or was, or was rejected, stays as it
 * is: it must neither be entered a second time nor come back as approved. So does one that still waits here, unless
 * its owner goes back to the snapshot (`replace`) or more than a decision has become of it there.
 */
export async function restoreItems(
  items: readonly LocalQueueItem[],
  linked: Company,
  replace: boolean,
): Promise<void> {
  const companies = groupBy(items, (item) => (belongsTo(item, linked) ? linked.id : item.company_id!));
  for (const [id, own] of companies)
    await restoreOf(own, id === linked.id ? linked : { id, formerId: '' }, replace);
}

function restoreOf(given: readonly LocalQueueItem[], company: Company, replace: boolean): Promise<void> {
  return queueTurn(async () => {
    const queue = await loadItems(company);
    const settled = await settledAmong(given, company);
    const numbered = groupBy([...queue.items.values()], ({ internal_id }) => internal_id);
    for (const item of given) {
      const held = queue.items.get(item.id);
      const left = settled(item);
      const alike = [...(left ? [left] : []), ...(numbered.get(item.internal_id) ?? [])].filter(
        (other) => other.id !== item.id && [other.doc_kind, other.given_kind].includes(item.doc_kind),
      );
      if (left?.id === item.id || (held && !(givesWay(held, item) && (replace || hasLeft(item))))) continue;
      if (!hasLeft(item) && alike.some((other) => isSameSale(other, item))) continue;
      // Its encrypted copy has a version already. The claim is that of the device which made the snapshot.
      const ver = Math.max(item.ver, held?.ver ?? 0);
      const other_fence = item.other_fence && { ...item.other_fence, claim_token: '' };
      const back = { ...item, claim_token: '', ver, ...(other_fence && { other_fence }) };
      queue.items.set(item.id, back);
      // Only one of them can have the number: the one that has left, else the one that is here.
      if (hasLeft(item)) alike.filter(isFree).forEach(holdForNumber);
      else if (!isGivenUp(item) && alike.some(hasNumber)) holdForNumber(back);
    }
    await saveItems(queue, company, false);
  });
}

function givesWay(held: LocalQueueItem, item: LocalQueueItem): boolean {
  return isFree(held) && held.attempt <= item.attempt;
}

/** Its fence may be closed, and only the claim opens it again: an e-receipt keeps its status meanwhile. */
function isFree(held: LocalQueueItem): boolean {
  const waits = held.status === 'review' || held.status === 'approved';
  return waits && !held.claim_token && !wasEntered(held);
}

/** More than a claim or its owner's decision: the portal may have it, or has refused it. */
function hasLeft({ status, error_text }: LocalQueueItem): boolean {
  return status === 'rejected' ? Boolean(error_text) : !['review', 'approved', 'signing'].includes(status);
}

function hasNumber(item: LocalQueueItem): boolean {
  return !isGivenUp(item) && !item.problems.includes(INVOICE_NUMBER_IN_USE);
}

function holdForNumber(item: LocalQueueItem): void {
  item.status = 'review';
  item.problems = [...new Set([...item.problems, INVOICE_NUMBER_IN_USE])];
}
