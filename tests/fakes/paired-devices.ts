import 'fake-indexeddb/auto';
import { vi } from 'vitest';
import type { RemoteRelay } from '../world/account-server/remote-relay';
import type { WorldRequest } from '../world/system';
import { fakePlatform } from './platform';

// Here, so that no test waits for the code to be compiled.
await import('../../src/remote-token/operations');

/** One device of an owner with the remote token's operations, each with its own storage. */
export async function fakeDevice(name: string, relay: RemoteRelay, hasToken = false) {
  vi.resetModules();
  const platform = fakePlatform();
  const { usePlatform } = await import('../../src/shared/platform');
  usePlatform(platform);
  const { remoteToken } = await import('../../src/remote-token/operations');
  const { relayOver } = await import('../../src/remote-token/relay');
  /** What the token was asked to sign. */
  const signed: (readonly string[])[] = [];
  const sign = async (digests: readonly string[]) => {
    signed.push(digests);
    await device.whileSigning?.();
    return { ok: true as const, signatures: digests.map((digest) => `cms of ${digest[0]}`) };
  };
  const device = {
    /** While false nothing of it reaches the relay. */
    online: true as boolean,
    whileSigning: undefined as (() => Promise<void>) | undefined,
    signed,
    stored: platform.storage.local.records,
    ...remoteToken(
      relayOver(
        async (path, json) => {
          if (!device.online) return { network: true };
          const { searchParams } = new URL(path, 'https://relay.example');
          const query = Object.fromEntries(searchParams);
          const { body = null, status = 200 } = relay.answer({
            method: json ? 'POST' : 'GET',
            query,
            json: json && JSON.parse(JSON.stringify(json)),
          } as unknown as WorldRequest);
          return { status, body };
        },
        async () => name,
      ),
      hasToken ? sign : null,
    ),
  };
  return device;
}
