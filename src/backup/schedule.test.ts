import { randomBytes } from 'node:crypto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeBackupDevice } from '../../tests/fakes/backup-device';
import { autoBackup } from './back-up';
import { backupEvents } from './events';
import { runScheduledCheck, scheduleActionGroupBackup } from './schedule';
import { snapshotHeads } from './timeline';

const HOUR = 3_600_000;
let device: ReturnType<typeof fakeBackupDevice>;

beforeEach(() => {
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'Date'],
    now: Date.parse('2026-12-25T08:30:00Z'),
  });
  device = fakeBackupDevice();
});
afterEach(() => vi.useRealTimers());

const isSaving = async () =>
  (await navigator.locks.query()).held?.some(({ name }) => name === 'quorvalen-backup');
const reasons = async () => (await snapshotHeads()).map(({ reason }) => reason);

test('a burst of edits makes one snapshot, and one that a sync makes waits for its end', async () => {
  const progress = (running: boolean) =>
    device.store({ quorvalen_archive_sync_progress: { running, updatedAt: Date.now() } });
  await device.store({ quorvalen_mode: 'review' });
  await progress(true);
  for (const reason of ['أول', 'آخر']) scheduleActionGroupBackup(reason);
  for (let step = 0; step < 20; step++) {
    await progress(true);
    await vi.advanceTimersByTimeAsync(2500);
  }
  expect(await reasons()).toEqual([]);
  await progress(false);
  while (device.vault.snapshots.length === 0) await vi.advanceTimersByTimeAsync(2500);
  expect(await reasons()).toEqual(['آخر']);
});

test('after a large snapshot the edits that follow are saved together, whichever page is open by then', async () => {
  await device.store({ quorvalen_expenses_1: [{ notes: randomBytes(600_000).toString('base64') }] });
  const edit = async (amount: number) => {
    await device.store({ quorvalen_expenses_2: [{ id: 'e1', amount }] });
    scheduleActionGroupBackup(`${amount}`, { iterations: 1000 });
  };
  const saved = async (count: number) => {
    while (device.vault.snapshots.length < count) {
      await vi.advanceTimersByTimeAsync(2500);
      // Its work is real, and must cost none of the clock's time.
      while (await isSaving()) await new Promise(setImmediate);
    }
    return Date.now();
  };
  await edit(1);
  const first = await saved(1);
  for (const amount of [2, 3, 4]) {
    await edit(amount);
    await vi.advanceTimersByTimeAsync(10_000);
  }
  expect(await reasons()).toEqual(['1']);
  // The page is closed, and with it goes what it had planned.
  vi.clearAllTimers();
  scheduleActionGroupBackup('للصفحة الجديدة', { iterations: 1000 });
  const waited = (await saved(2)) - first;
  expect(waited).toBeGreaterThan(33_000);
  expect(waited).toBeLessThan(60_000);
  expect(await reasons()).toEqual(['للصفحة الجديدة', '1']);
});

test('an edit during a long upload is saved after it', async () => {
  await device.store({ quorvalen_mode: 'review' });
  const { answer } = device;
  let arrive = () => {};
  const arrived = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  device.answer = async (message) => {
    if (message.op === 'push') await arrived;
    return answer(message);
  };
  const first = autoBackup('أول');
  while ((await reasons()).length === 0) await vi.advanceTimersByTimeAsync(0);
  await device.store({ quorvalen_mode: 'auto' });
  scheduleActionGroupBackup('آخر');
  await vi.advanceTimersByTimeAsync(4 * 60_000);
  expect(await reasons()).toEqual(['أول']);
  arrive();
  await first;
  await vi.advanceTimersByTimeAsync(3 * 60_000);
  expect(await reasons()).toEqual(['أول']);
  while (device.vault.snapshots.length < 2) await vi.advanceTimersByTimeAsync(2500);
  expect(await reasons()).toEqual(['آخر', 'أول']);
});

test('the first snapshot comes with the first data, then one a day and one an hour, each only with news', async () => {
  const check = async () => {
    const { reason, category, skipped } = flat(
      await runScheduledCheck({ skipCloud: true, iterations: 1000 }),
    );
    return skipped ? reason : category;
  };
  expect(await check()).toBe('EMPTY_FRESH_INSTALL');
  await device.store({ quorvalen_mode: 'review' });
  expect(await check()).toBe('daily');
  expect(await check()).toBe('UNCHANGED');
  vi.setSystemTime(Date.now() + 1);
  await device.store({ quorvalen_mode: 'auto', quorvalen_connect_ui: { view: 'queue' } });
  expect(await check()).toBe('hourly');
  expect(await check()).toBe('NOT_DUE');
  vi.setSystemTime(Date.now() + HOUR);
  await device.store({ quorvalen_connect_ui: { view: 'backup' } });
  expect(await check()).toBe('UNCHANGED');
  vi.setSystemTime(Date.now() + 23 * HOUR);
  await device.store({ quorvalen_mode: 'review' });
  expect(await check()).toBe('daily');
});

test('what the server missed goes there with the next backup that finds nothing new', async () => {
  const { vault } = device;
  await device.store({ quorvalen_mode: 'review' });
  const answer = vi.spyOn(vault, 'answer').mockReturnValue({ status: 500, body: null });
  expect(await autoBackup()).toMatchObject({ syncedCloud: false, cloudError: 'HTTP_500' });
  answer.mockRestore();
  expect(await autoBackup()).toMatchObject({ skipped: false, syncedCloud: true });
  expect(await autoBackup()).toMatchObject({ reason: 'UNCHANGED', syncedCloud: true });
  expect([vault.snapshots.length, (await snapshotHeads()).length]).toEqual([1, 1]);
});

test('a snapshot is saved where either the disk or the server takes it, and not where neither does', async () => {
  await device.store({ quorvalen_mode: 'review' });
  const saved: boolean[] = [];
  vi.spyOn(backupEvents, 'saved').mockImplementation((isKept) => saved.push(isKept));
  vi.stubGlobal('indexedDB', undefined);
  expect(await autoBackup()).toMatchObject({ ok: true, syncedCloud: true });
  expect(await autoBackup()).toMatchObject({ reason: 'UNCHANGED' });
  vi.spyOn(device.vault, 'answer').mockReturnValue({ status: 500, body: null });
  expect(await autoBackup('', 'manual')).toEqual({ ok: false, error: 'NOT_STORED' });
  expect(saved).toEqual([true, true, false]);
});

test('switched off, only what the owner asks for is saved; without an account it stays here', async () => {
  await device.store({ quorvalen_mode: 'review', quorvalen_auto_backup_enabled: false });
  expect(await autoBackup()).toMatchObject({ reason: 'DISABLED' });
  await device.platform.storage.local.remove('quorvalen_sync_token');
  expect(await autoBackup('', 'manual')).toMatchObject({ syncedCloud: false, cloudError: 'NOT_LINKED' });
});

function flat(result: object): { reason?: string; category?: string; skipped?: boolean } {
  return { ...result, ...(result as { envelope?: object }).envelope };
}
