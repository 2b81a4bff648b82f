import { linkedCompany } from '../../company/linked-company';
import { deviceQueueInUse } from '../../queue/chosen-queue';
import { KEY_TABLE_PAINTER, Q_ITEM_KEYS } from '../../queue/records';
import type { BackupPart } from '../../shared/backup-part';
import { type Fields, fieldsOf } from '../../shared/records';
import { localArea, storageRemove } from '../../shared/storage';
import { KEY_LOCAL_QUEUE, LOCAL_QUEUE_KEYS, storedItem } from './records';
import { restoreItems, stateHashOf } from './restore-items';
import { SETTLED_PREFIX } from './settled';

/** The browser takes so many records at once without keeping open pages busy. */
const SLICE = 200;

/** A snapshot holds the queue as one record. */
export const localQueuePart: BackupPart = {
  covers: (key) => (LOCAL_QUEUE_KEYS as readonly string[]).includes(key),
  take: async (stored) => ({ [KEY_LOCAL_QUEUE]: joined(stored) }),
  hashes: (records) => Promise.all(itemsIn(records).map(stateHashOf)),
  async putBack(records, replace, known) {
    await restoreItems(itemsIn(records), await linkedCompany(), replace, known);
    await storageRemove(localArea(), [KEY_TABLE_PAINTER]);
    // Reads queue and company key, and paints the table anew.
    await deviceQueueInUse()?.refresh();
  },
};

/** Of invoices that were through: without them, their source's next delivery would count as new. */
export const settledPart: BackupPart = {
  covers: (key) => key.startsWith(SETTLED_PREFIX),
  lasting: true,
  async putBack(records) {
    const keys = Object.keys(records);
    for (let at = 0; at < keys.length; at += SLICE) {
      const slice = keys.slice(at, at + SLICE);
      const known = await localArea().get(slice);
      const missing = slice.filter((key) => !(key in known)).map((key) => [key, records[key]]);
      if (missing.length > 0) await localArea().set(Object.fromEntries(missing));
    }
  },
};

/** What the pages show of a queue is painted from the queue itself, here or on the account server. */
export const queueTablePart: BackupPart = {
  covers: (key) => (Q_ITEM_KEYS as readonly string[]).includes(key),
  isIncidental: () => true,
  take: async (stored) => ({ [Q_ITEM_KEYS[0]!]: joined(stored) }),
  putBack: async () => undefined,
};

const itemsIn = (records: Fields) =>
  Object.values(joined(records)).flatMap((record) => storedItem(record) ?? []);

const joined = (parts: object) => Object.assign({}, ...Object.values(parts).map(fieldsOf));
