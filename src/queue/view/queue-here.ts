import { storedTable } from '../items-store';
import type { QueueItem } from '../records';
import { itemsOf, type QueueRecords } from '../table';

let shown: QueueRecords | null = null;

/** Keeps what the page paints its queue from, for whoever else on it needs the invoices. */
export function keepShown(records: QueueRecords): void {
  shown = records;
}

/** The queue's table. Read again, thousands of invoices would hold up the page. */
export async function queueTableHere(): Promise<Record<string, QueueItem>> {
  return shown ? itemsOf(shown) : storedTable();
}
