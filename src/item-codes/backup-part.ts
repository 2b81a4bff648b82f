import { joinedOwnRecord } from '../company/backup-part';
import { neighbours } from '../core/neighbours';
import { type BackupPart, entryByEntry } from '../shared/backup-part';
import { KEY_LOCAL_ITEM_MAP } from './item-map';

const map = joinedOwnRecord(KEY_LOCAL_ITEM_MAP, entryByEntry);

/** The invoices that wait for a code are looked at again. */
export const itemMapPart: BackupPart = {
  ...map,
  async putBack(records, replace) {
    await map.putBack(records, replace);
    await neighbours.localFirst.itemMapChanged().catch(() => 0);
  },
};
