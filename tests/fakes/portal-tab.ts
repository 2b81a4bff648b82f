import { loginRecord } from '../world/tax-portal/login';
import { TaxPortal } from '../world/tax-portal/tax-portal';
import { fetchFrom } from './outside';
import type { FakePlatform } from './platform';

/** Opens a logged-in tab of the stand-in portal in a browser in memory; scripts for its page run right here. */
export function openPortalTab(fake: FakePlatform): TaxPortal {
  const portal = new TaxPortal();
  const localStorage = {
    length: 1,
    key: () => 'USER_DATA',
    getItem: () => portal.login && loginRecord(portal.login),
  };
  Object.assign(globalThis, { localStorage, fetch: fetchFrom([portal.gateway]) });
  fake.tabs.open.push({ id: 7, url: `https://${portal.hosts[0]}/documents` });
  Object.assign(fake.scripting, {
    executeScript: async ({ func, args }: { func: (...given: unknown[]) => unknown; args: unknown[] }) => [
      { result: await func(...args) },
    ],
  });
  return portal;
}
