import type { Company } from '../company/company';
import type { SavedLoginCopies } from '../logins/messages';
import type { Fields } from '../shared/records';
import type { Origins } from './origins';

/** What a snapshot holds. */
export interface BackupPayload extends SavedLoginCopies {
  format: 'quorvalen_full_backup_v2';
  /** ISO 8601 in UTC. */
  exportedAt: string;
  /** The records by their keys in the local area, in the keys' order. */
  storage: Fields;
  /** The company of the account that was linked; older snapshots don't tell it. */
  madeBy?: Company;
  /** The device that made it, and whose work is in it; older snapshots tell neither. */
  device?: string;
  origins?: Origins;
}
