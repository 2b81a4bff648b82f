import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { vi } from 'vitest';
import { backupMessages } from '../../src/backup/message-handlers';
import { loginMessages } from '../../src/logins/saved-logins';
import { randomHex } from '../../src/shared/bytes';
import { usePlatform } from '../../src/shared/platform';
import type { Fields } from '../../src/shared/records';
import { ACCOUNT_SERVER } from '../../src/shared/settings';
import { Vault } from '../world/account-server/vault';
import { loseLocks } from './locks';
import { fakePlatform } from './platform';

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
      storage.local.records = {
        quorvalen_account: ACCOUNT,
        quorvalen_sync_token: 'token',
        quorvalen_device_id: randomHex(16),
      };
      storage.sync.records = synced;
      runtime.sendMessage = ((message: Message) => device.answer(message)) as never;
    },
  };
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    if (address.endsWith(ACCOUNT_SERVER.checkInEndpoint)) return Response.json({ ok: true, company_id: 12 });
    const { status, body: answer } = device.vault.answer(JSON.parse(body));
    return Response.json(answer, { status });
  });
  device.replace();
  return device;
}
