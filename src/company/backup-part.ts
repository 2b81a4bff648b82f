import type { BackupPart } from '../shared/backup-part';
import type { Fields } from '../shared/records';
import type { StorageKey, StoredRecords } from '../shared/storage';
import { belongsTo } from './company';
import { linkedCompany } from './linked-company';
import { changeOwnRecord, settingsOwner } from './own-records';

/** What each company has for itself. It comes back whole, unless `merge` makes one of it and what is here. */
export function ownRecords<K extends StorageKey>(
  covered: readonly K[],
  {
    merge,
    ...marks
  }: Pick<BackupPart, 'isIncidental'> & {
    merge?(given: StoredRecords[K], stored?: StoredRecords[K]): StoredRecords[K];
  } = {},
): BackupPart {
  return {
    covers: (key) => covered.some((name) => name === nameOf(key)),
    isOwn: true,
    ...marks,
    async take(stored) {
      const company = await linkedCompany();
      const owner = await settingsOwner();
      const named = Object.entries(stored).map(([key, record]) => {
        const company_id = idOf(key) || owner;
        return [belongsTo({ company_id }, company) ? nameOf(key) : `${nameOf(key)}@${company_id}`, record];
      });
      return Object.fromEntries(named) as Fields;
    },
    async putBack(records) {
      for (const [key, record] of Object.entries(records)) {
        const id = idOf(key);
        const company = id ? { id, formerId: id } : undefined;
        const given = record as StoredRecords[K];
        await changeOwnRecord(nameOf(key) as K, (stored) => merge?.(given, stored) ?? given, company);
      }
    },
  };
}

const nameOf = (key: string) => key.split('@', 1)[0]!;
const idOf = (key: string) => key.slice(nameOf(key).length + 1);
