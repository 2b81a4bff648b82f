import type { BackupPart } from '../shared/backup-part';
import type { Fields } from '../shared/records';
import type { StorageKey } from '../shared/storage';
import { belongsTo } from './company';
import { linkedCompany } from './linked-company';
import { changeOwnRecord, settingsOwner } from './own-records';

/** What each company has for itself. Of a map that `grows`, what is here already stays as it is. */
export function ownRecords(
  covered: readonly StorageKey[],
  { grows = false, ...marks }: Pick<BackupPart, 'isIncidental'> & { grows?: boolean } = {},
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
        const change = (stored: unknown) => (grows ? Object.assign({}, record, stored) : record);
        await changeOwnRecord(nameOf(key) as StorageKey, change as () => never, company);
      }
    },
  };
}

const nameOf = (key: string) => key.split('@', 1)[0]!;
const idOf = (key: string) => key.slice(nameOf(key).length + 1);
