import type { Fields } from '../../shared/records';
import type { BackupEvents } from '../events';

type AreaName = 'local' | 'sync';

/** What the page does for its backup thread, which has neither storage nor messages. */
export interface PageSide extends BackupEvents {
  storageKeys(): Promise<string[]>;
  storageGet(area: AreaName, keys: string | string[] | null): Promise<Fields>;
  storageSet(area: AreaName, records: Fields): Promise<void>;
  storageRemove(area: AreaName, keys: string | string[]): Promise<void>;
  sendMessage(message: unknown): Promise<unknown>;
}
