import type { Remote } from '../../shared/calls';
import type { Platform } from '../../shared/platform';
import type { Fields } from '../../shared/records';
import type { PageSide } from './page-side';

/** As much of the extension's interface as the backup and the areas' parts of it use. */
export function platformThroughPage(page: Remote<PageSide>): Platform {
  const area = (name: 'local' | 'sync') => ({
    get: (keys: string | string[] | null = null) => page.storageGet(name, keys),
    set: (records: Fields) => page.storageSet(name, records),
    remove: (keys: string | string[]) => page.storageRemove(name, keys),
  });
  return {
    storage: { local: { ...area('local'), getKeys: page.storageKeys }, sync: area('sync') },
    runtime: { sendMessage: page.sendMessage },
  } as unknown as Platform;
}
