import { beforeEach, expect, test, vi } from 'vitest';
import { fakePlatform } from '../../../tests/fakes/platform';

// Here, so that no test waits for the code to be compiled.
await import('./device-id');

const KEY = 'quorvalen_device_id';
let platform: ReturnType<typeof fakePlatform>;

/** The module as a newly started worker has it. */
async function startWorker() {
  vi.resetModules();
  (await import('../../shared/platform')).usePlatform(platform);
  return await import('./device-id');
}

beforeEach(() => {
  platform = fakePlatform();
});

test('two first callers get one id, which the next worker finds again', async () => {
  const { getDeviceId } = await startWorker();
  const [first, second] = await Promise.all([getDeviceId(), getDeviceId()]);
  expect(first).toMatch(/^[0-9a-f]{32}$/);
  expect(second).toBe(first);
  expect(await (await startWorker()).getDeviceId()).toBe(first);
});

test.each([['A'.repeat(32)], ['ab'], [7]])('a stored %j is no id and is replaced', async (stored) => {
  platform.storage.local.records[KEY] = stored;
  const id = await (await startWorker()).getDeviceId();
  expect(id).toMatch(/^[0-9a-f]{32}$/);
  expect(platform.storage.local.records[KEY]).toBe(id);
});

test('an id that cannot be stored is not used; the next call tries again', async () => {
  const { getDeviceId } = await startWorker();
  platform.storage.local.writeError = 'disk full';
  await expect(getDeviceId()).rejects.toThrow('disk full');
  platform.storage.local.writeError = null;
  expect(platform.storage.local.records[KEY]).toBeUndefined();
  expect(await getDeviceId()).toBe(platform.storage.local.records[KEY]);
});
