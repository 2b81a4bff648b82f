import type { BackupPart } from '../../shared/backup-part';
import { fieldsOf } from '../../shared/records';
import { changeRecord } from '../../shared/storage';
import { KEY_POS_CHAINS, type StoredChain } from './chains';

/** A receipt has to name the last one of its device: where that is known twice, the later state counts. */
export const receiptChainsPart: BackupPart = {
  covers: (key) => key === KEY_POS_CHAINS,
  async putBack(records) {
    const given = fieldsOf(records[KEY_POS_CHAINS]) as Record<string, StoredChain>;
    await changeRecord(KEY_POS_CHAINS, (stored = {}) => {
      const isLater = ([key, chain]: [string, StoredChain]) => {
        if (!Object.hasOwn(stored, key)) return true;
        const { updatedAt, sent } = stored[key]!;
        // A batch that leaves doesn't change the time, and its answer may still come.
        return chain.updatedAt > updatedAt || (chain.updatedAt === updatedAt && !sent);
      };
      return { ...stored, ...Object.fromEntries(Object.entries(given).filter(isLater)) };
    });
  },
};
