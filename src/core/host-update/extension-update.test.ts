import { afterEach, expect, test, vi } from 'vitest';
import { fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { hostUpdateApplyIfStaged } from './apply';
import { maybeReloadExtensionOnUpdate, registerExtensionUpdate } from './extension-update';
import { whileInstalling } from './host-state';
import { recordSignActivity } from './install-guard';

afterEach(() => vi.useRealTimers());

test('a new version of the extension waits for a quiet moment, lets a running install end and goes before the next', async () => {
  vi.useFakeTimers();
  const platform = fakePlatform();
  usePlatform(platform);
  registerExtensionUpdate();
  expect(await maybeReloadExtensionOnUpdate()).toBe(false);

  await recordSignActivity();
  platform.runtime.onUpdateAvailable.emit({ version: '0.2.0' });
  await vi.advanceTimersByTimeAsync(59_999);
  expect(await maybeReloadExtensionOnUpdate()).toBe(false);
  expect(platform.runtime.reloads).toBe(0);

  vi.advanceTimersByTime(1);
  await whileInstalling(async () => expect(await maybeReloadExtensionOnUpdate()).toBe(false));
  expect(await hostUpdateApplyIfStaged()).toEqual({ ok: true, phase: 'ext_reloading' });
  expect(platform.runtime.reloads).toBe(1);
});
