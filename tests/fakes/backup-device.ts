import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { vi } from 'vitest';
import { backupMessages } from '../../src/backup/message-handlers';
import { loginMessages } from '../../src/logins/saved-logins';
import { usePlatform } from '../../src/shared/platform';
import type { Fields } from '../../src/shared/records';
import { ACCOUNT_SERVER } from '../../src/shared/settings';
import { Vault } from '../world/account-server/vault';
import { loseLocks } from './locks';
import { type FakePlatform, fakePlatform } from './platform';

export const ACCOUNT = { linked: true as const, email: 'mona@nile.example', company_id: '12', checked_at: 1 };
const WORKER = { ...backupMessages, ...loginMessages };
type Message = { type: keyof typeof WORKER; records?: object; [field: string]: unknown };

/** A linked browser profile with the worker's answers, and an account server that keeps its snapshots. */
export function fakeBackupDevice() {
  const device = {
    platform: fakePlatform(),
    vault: new Vault(),
    /** As the worker answers; a test may put another answer in between. */
    answer: async ({ type, ...fields }: Message): Promise<unknown> =>
      WORKER[type].handle({ type, ...fields }, {}),
    local: () => device.platform.storage.local.records as Record<string, Fields>,
    store: (records: object) => device.platform.storage.local.set(records),
    /** Another computer with nothing but the account; `synced` is what the owner's browser brings there. */
    replace(synced: Fields = {}) {
      loseLocks();
      vi.stubGlobal('indexedDB', new IDBFactory());
      device.platform = fakePlatform();
      usePlatform(device.platform);
      const { storage, runtime } = device.platform;
      storage.local.records = { quorvalen_account: ACCOUNT, quorvalen_sync_token: 'token' };
      storage.sync.records = synced;
      runtime.sendMessage = ((message: Message) => device.answer(message)) as never;
    },
  };
  const others = new Map<string, { platform: FakePlatform; databases: IDBFactory }>();
  let inHand = '';
  const owner = {
    /** Goes on with another of his devices; a new one has nothing but the account, and the key that his browser brings. */
    takeUp(name: string) {
      others.set(inHand, { platform: device.platform, databases: indexedDB });
      inHand = name;
      const known = others.get(name);
      if (!known) return device.replace(device.platform.storage.sync.records);
      loseLocks();
      vi.stubGlobal('indexedDB', known.databases);
      device.platform = known.platform;
      usePlatform(known.platform);
    },
  };
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    if (address.endsWith(ACCOUNT_SERVER.checkInEndpoint)) return Response.json({ ok: true, company_id: 12 });
    const { status, body: answer } = device.vault.answer(JSON.parse(body));
    return Response.json(answer, { status });
  });
  device.replace();
  return Object.assign(device, owner);
}
