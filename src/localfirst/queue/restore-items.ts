import { belongsTo, type Company } from '../../company/company';
import { groupBy } from '../../shared/group-by';
import { wasEntered } from './decisions';
import type { LocalQueueItem } from './records';
import { settledAmong } from './settled';
import { loadItems, queueTurn, saveItems } from './store';

/**
 * Brings invoices of a snapshot back. One that is being entered here, or was, or was rejected, stays as it
 * is: it must neither be entered a second time nor come back as approved.
 */
export async function restoreItems(items: readonly LocalQueueItem[], linked: Company): Promise<void> {
  const companies = groupBy(items, (item) => (belongsTo(item, linked) ? linked.id : item.company_id!));
  for (const [id, own] of companies) await restoreOf(own, id === linked.id ? linked : { id, formerId: '' });
}

function restoreOf(given: readonly LocalQueueItem[], company: Company): Promise<void> {
  return queueTurn(async () => {
    const queue = await loadItems(company);
    const settled = await settledAmong(given, company);
    const numbered = new Map([...queue.items.values()].map((item) => [numberOf(item), item]));
    for (const item of given) {
      const held = queue.items.get(item.id) ?? numbered.get(numberOf(item));
      if (settled(item) || (held && !givesWay(held, item))) continue;
      // Its encrypted copy has a version already. The claim is that of the device which made the snapshot.
      const ver = Math.max(item.ver, held?.ver ?? 0);
      const other_fence = item.other_fence && { ...item.other_fence, claim_token: '' };
      queue.items.set(item.id, { ...item, claim_token: '', ver, ...(other_fence && { other_fence }) });
    }
    await saveItems(queue, company, false);
  });
}

function givesWay(held: LocalQueueItem, item: LocalQueueItem): boolean {
  const waits = held.status === 'review' || held.status === 'approved';
  // Its fence may be closed, and only the claim opens it again: an e-receipt keeps its status meanwhile.
  return (
    waits && !held.claim_token && !wasEntered(held) && held.id === item.id && held.attempt <= item.attempt
  );
}

const numberOf = ({ doc_kind, internal_id }: LocalQueueItem) => `${doc_kind} ${internal_id}`;
