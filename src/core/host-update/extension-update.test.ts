/*
 * Follows a waiting extension version through each thing that may hold back its reload, until the
 * reload finally happens. Fake timers drive the quiet windows, and one fake platform is shared by
 * two simulated workers, so what passes between them has to come from storage.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { type FakeNativePort, type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';

afterEach(() => vi.useRealTimers());

/** The modules as a worker that has just started has them. */
async function freshWorker(platform: FakePlatform) {
  // Drops what the modules hold in memory, such as the last signing time. The platform has to be
  // set again before registering, because the fresh modules know nothing of the earlier call.
  vi.resetModules();
  (await import('../../shared/platform')).usePlatform(platform);
  const { registerExtensionUpdate } = await import('./extension-update');
  registerExtensionUpdate();
  return {
    ...(await import('./apply')),
    ...(await import('./host-state')),
    ...(await import('./install-guard')),
    ...(await import('./update-port')),
  };
}

test('a new version of the extension waits for a quiet moment and goes before any install', async () => {
  vi.useFakeTimers();
  const platform = fakePlatform();
  const first = await freshWorker(platform);
  expect(await first.hostUpdateApplyIfStaged()).toMatchObject({ ok: false });

  await first.recordSignActivity();
  platform.runtime.onUpdateAvailable.emit({ version: '0.2.0' });
  await vi.advanceTimersByTimeAsync(59_999);
  // This worker has no signing time in memory, so its refusal one millisecond before the window
  // ends rests on the stored one.
  const { hostUpdateApplyIfStaged, whileInstalling, exchangeUpdate } = await freshWorker(platform);
  expect(await hostUpdateApplyIfStaged()).toMatchObject({ ok: false });

  // Completes the 60,000 ms after the signature, so signing no longer explains the refusals below.
  vi.advanceTimersByTime(1);
  // A reload would cut off an install that is running.
  expect(await whileInstalling(() => hostUpdateApplyIfStaged())).toMatchObject({ ok: false });
  expect(platform.runtime.reloads).toBe(0);

  // So would it a download.
  let downloading: FakeNativePort | undefined;
  // Keeps the port without answering, which leaves the download open until the test ends it.
  platform.native.onRequest = (_request, port) => {
    downloading = port;
  };
  const download = exchangeUpdate({ op: 'stage' });
  expect(await hostUpdateApplyIfStaged()).toMatchObject({ ok: false });
  downloading?.answer({ phase: 'up_to_date' });
  await download;
  expect(platform.runtime.reloads).toBe(0);

  // And a page on which somebody writes.
  await platform.storage.session.set({ quorvalen_written_at: Date.now() });
  // The mark still counts after 29 minutes and has lapsed after 30.
  vi.advanceTimersByTime(29 * 60_000);
  expect(await hostUpdateApplyIfStaged()).toMatchObject({ ok: false });
  vi.advanceTimersByTime(60_000);
  expect(await hostUpdateApplyIfStaged()).toEqual({ ok: true, phase: 'ext_reloading' });
  expect(platform.runtime.reloads).toBe(1);
});
