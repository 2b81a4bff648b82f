import { KEY_ITEM_CODES } from '../item-codes/records';
import { localArea, type StoredRecords, storageSet } from '../shared/storage';
import { KEY_RUN } from '../submissions/records';
import { disownRun } from '../submissions/run-record';
import { useDeviceQueue } from './chosen-queue';
import { inQueueTurn } from './items-store';
import { KEY_LEFT_BEHIND, KEY_Q_CURSOR, KEY_Q_SYNC, KEY_TABLE_PAINTER, Q_ITEM_KEYS } from './records';

/** What the pages show of one account's invoices; all of it is read again from where the invoices are kept. */
const SHOWN = [
  KEY_TABLE_PAINTER,
  KEY_LEFT_BEHIND,
  ...Q_ITEM_KEYS,
  KEY_Q_CURSOR,
  KEY_Q_SYNC,
  KEY_ITEM_CODES,
  KEY_RUN,
];

/** Stores the link to an account once nothing shows the invoices of the one before. */
export async function linkWithEmptyQueue(link: Partial<StoredRecords>): Promise<void> {
  // It would go on writing its invoices into the table.
  useDeviceQueue(null);
  await disownRun();
  await inQueueTurn(async () => {
    await localArea().remove(SHOWN);
    await storageSet(localArea(), link);
  });
}
