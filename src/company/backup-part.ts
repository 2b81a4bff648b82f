import type { BackupPart, Join, JoinedMarks } from '../shared/backup-part';
import type { Fields } from '../shared/records';
import type { StorageKey, StoredRecords } from '../shared/storage';
import { belongsTo } from './company';
import { linkedCompany } from './linked-company';
import { changeOwnRecord, settingsOwner } from './own-records';

/** A record that each company has for itself. */
export function joinedOwnRecord<K extends StorageKey>(
  name: K,
  join: Join<StoredRecords[K]>,
  { onlyGrows, ...marks }: JoinedMarks = {},
): BackupPart {
  return {
    covers: (key) => nameOf(key) === name,
    isOwn: true,
    ...marks,
    async take(stored) {
      const company = await linkedCompany();
      const owner = await settingsOwner();
      const named = Object.entries(stored).map(([key, record]) => {
        const company_id = idOf(key) || owner;
        return [belongsTo({ company_id }, company) ? name : `${name}@${company_id}`, record];
      });
      return Object.fromEntries(named) as Fields;
    },
    async putBack(records, replace) {
      for (const [key, record] of Object.entries(records)) {
        const id = idOf(key);
        const company = id ? { id, formerId: id } : undefined;
        const given = record as StoredRecords[K];
        await changeOwnRecord(
          name,
          (stored) => join(replace && !onlyGrows ? undefined : stored, given),
          company,
        );
      }
    },
  };
}

const nameOf = (key: string) => key.split('@', 1)[0]!;
const idOf = (key: string) => key.slice(nameOf(key).length + 1);
