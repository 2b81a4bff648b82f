import { ownRecords } from '../company/backup-part';
import { neighbours } from '../core/neighbours';
import type { BackupPart } from '../shared/backup-part';
import { KEY_LOCAL_ITEM_MAP } from './item-map';

const whole = ownRecords([KEY_LOCAL_ITEM_MAP]);

/** The invoices that wait for a code are looked at again. */
export const itemMapPart: BackupPart = {
  ...whole,
  async putBack(records, replace) {
    await whole.putBack(records, replace);
    await neighbours.localFirst.itemMapChanged().catch(() => 0);
  },
};
