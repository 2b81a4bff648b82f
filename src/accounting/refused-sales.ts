import { Q_ITEM_KEYS, type QueueItem, tableOf } from '../queue/records';
import { fieldsOf } from '../shared/records';
import { localArea, storageGet } from '../shared/storage';
import type { LedgerDocument } from '../tax-engine/ledger-document';

type Table = Readonly<Record<string, QueueItem>>;

/**
 * Sales that were written in the books and sent to signing, and that the owner then refused in the invoice queue:
 * their ids there. No document of the portal will ever replace them.
 */
export async function refusedSales(docs: readonly LedgerDocument[]): Promise<string[]> {
  const sent = sentSales(docs);
  if (!sent.length) return [];
  const table = tableOf(await storageGet(localArea(), Q_ITEM_KEYS));
  return sent.filter((id) => isRefused(table, id));
}

/** Whether a changed part of the queue says otherwise. */
export function areOutdated(
  refused: readonly string[],
  docs: readonly LedgerDocument[],
  part: unknown,
): boolean {
  const table = fieldsOf(part) as unknown as Table;
  return sentSales(docs).some((id) => id in table && isRefused(table, id) !== refused.includes(id));
}

function sentSales(docs: readonly LedgerDocument[]): string[] {
  return docs.flatMap(({ queueItem }) => queueItem ?? []);
}

function isRefused(table: Table, id: string): boolean {
  return table[id]?.status === 'rejected';
}
