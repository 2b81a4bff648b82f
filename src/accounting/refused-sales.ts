import { Q_ITEM_KEYS, type QueueItem, tableOf } from '../queue/records';
import { fieldsOf } from '../shared/records';
import { localArea, storageGet } from '../shared/storage';
import type { LedgerDocument } from '../tax-engine/ledger-document';

type Table = Readonly<Record<string, QueueItem>>;

/** By its id in the invoice queue, with the number under which its owner copied it there, if he did. */
export interface RefusedSale {
  id: string;
  copiedAs?: string;
}

/**
 * Sales that were written in the books and sent to signing, and that the owner then refused in the invoice queue. No
 * document of the portal will ever replace them, unless it is that of a copy.
 */
export async function refusedSales(docs: readonly LedgerDocument[]): Promise<RefusedSale[]> {
  const sent = sentSales(docs);
  if (!sent.length) return [];
  const table = tableOf(await storageGet(localArea(), Q_ITEM_KEYS));
  return sent.flatMap((id) => refusedIn(table, id) ?? []);
}

/** Whether a changed part of the queue says otherwise. */
export function areOutdated(
  refused: readonly RefusedSale[],
  docs: readonly LedgerDocument[],
  part: unknown,
): boolean {
  const table = fieldsOf(part) as unknown as Table;
  const known = (id: string) => refused.find((sale) => sale.id === id);
  return sentSales(docs).some((id) => {
    const now = refusedIn(table, id);
    return id in table && (now?.id !== known(id)?.id || now?.copiedAs !== known(id)?.copiedAs);
  });
}

function sentSales(docs: readonly LedgerDocument[]): string[] {
  return docs.flatMap(({ queueItem }) => queueItem ?? []);
}

function refusedIn(table: Table, id: string): RefusedSale | undefined {
  const { status, copied_as } = table[id] ?? {};
  return status === 'rejected' ? { id, ...(copied_as && { copiedAs: copied_as }) } : undefined;
}
