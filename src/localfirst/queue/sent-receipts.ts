import type { Company } from '../../company/company';
import type { ReceiptRef } from '../../queue/invoice-queue';
import type { LocalQueueItem } from './records';
import { settledAmong } from './settled';

/** So many records are read at once. */
const AT_ONCE = 500;

/** The documents of these receipts that went from this device, by uuid; most have left the queue since. */
export async function sentReceipts(
  items: readonly LocalQueueItem[],
  company: Company,
  receipts: readonly ReceiptRef[],
): Promise<Map<string, object>> {
  const documents = new Map<string, object>();
  const take = (item: LocalQueueItem | null) => {
    if (item?.uuid && item.document) documents.set(item.uuid.toLowerCase(), item.document);
  };
  items.filter(({ doc_kind }) => doc_kind === 'receipt').forEach(take);
  const left = receipts.filter(({ uuid }) => !documents.has(uuid.toLowerCase()));
  for (let start = 0; start < left.length; start += AT_ONCE) {
    const named = left.slice(start, start + AT_ONCE).map(({ internalId }) => ({
      ...{ id: internalId, internal_id: internalId },
      doc_kind: 'receipt' as const,
    }));
    const settled = await settledAmong(named, company);
    for (const one of named) take(settled(one));
  }
  return documents;
}
