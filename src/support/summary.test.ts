/*
 * Runs support summaries against a fake browser platform and a fake account server, and looks at
 * what the owner would notice: the notice, the badge and the opened page. Applying a summary
 * writes storage, sets the badge and may raise a notice, whose text needs a further request to the
 * server. Each test starts with new fakes, because storage, badge and notices carry state from one
 * call to the next.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeAccountServer } from '../../tests/fakes/account-server';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { supportRepaintBadge } from '../core/badge';
import { usePlatform } from '../shared/platform';
import { registerSupportNotices } from './notice';
import { supportApplySummary, supportForget } from './summary';

const THREAD = 'a'.repeat(32);
const NOTICE = `qvn-support-${THREAD}`;
const SUMMARY = { awaiting_user: 2, newest_staff_at: '2024-12-02T12:00:00Z', newest_thread_id: THREAD };
const HALT = { code: 'PIN_LOCKED', tries_left: 0, at: 1 };

let fake: FakePlatform;
let server: ReturnType<typeof fakeAccountServer>;
beforeEach(() => {
  fake = fakePlatform();
  usePlatform(fake);
  // Without a token the thread's name is not looked up, and the notice would fall back to its
  // general text.
  fake.storage.local.records.quorvalen_sync_token = 'token';
  server = fakeAccountServer();
});

const listWith = (thread: object) => ({ body: { ok: true, threads: [{ id: THREAD, ...thread }] } });

test.each([
  ['its title and reference', listWith({ title: 'الفاتورة', ref: 'QV-7' }), 'الفاتورة · QV-7'],
  ['its title alone', listWith({ title: 'الفاتورة' }), 'الفاتورة'],
  [
    'no name when the list cannot be read',
    { status: 500, body: '<h1>' },
    'في رد جديد على طلبك. افتح كورفالين عشان تشوفه.',
  ],
])('the notice names the thread by %s', async (_what, list, message) => {
  server.answer = async () => list;
  expect(await supportApplySummary(SUMMARY)).toBe(true);
  // Polls, so that the test does not depend on the notice being up when the summary's promise
  // resolves.
  await vi.waitFor(() =>
    expect(fake.notifications.shown).toEqual({ [NOTICE]: { title: 'رد جديد من دعم كورفالين', message } }),
  );
  // The name comes from the list, because asking for the thread would mark it as read.
  expect(server.requests).toMatchObject([{ endpoint: 'support.php?op=list', token: 'token' }]);
});

test('an answer that could not be remembered raises no notice, and the next summary is applied', async () => {
  fake.storage.local.writeError = 'QUOTA_BYTES';
  await expect(supportApplySummary(SUMMARY)).rejects.toThrow('QUOTA_BYTES');
  // The notice's first step is the list request, so no request means that no notice was begun.
  expect(server.requests).toEqual([]);
  fake.storage.local.writeError = null;
  expect(await supportApplySummary(SUMMARY)).toBe(true);
});

test.each([
  [0, false, ''],
  [99, false, '99'],
  [100, false, '99+'],
  [5, true, '!'],
])('%i waiting threads, halted: %s, show "%s" on the badge', async (awaiting_user, halted, text) => {
  // A leftover text shows that a count of zero really clears the badge. Repainting behaves
  // differently: with nothing to show it leaves the text alone, hence `text || 'old'` below.
  fake.action.badge.text = 'old';
  if (halted) fake.storage.local.records.quorvalen_halted = HALT;
  await supportApplySummary({ awaiting_user });
  expect(fake.action.badge.text).toBe(text);
  fake.action.badge.text = 'old';
  await supportRepaintBadge(true);
  expect(fake.action.badge.text).toBe(text || 'old');
});

test('an unlink asked for while a summary is applied leaves nothing of it', async () => {
  // The second call starts before the first has finished; the token put there by the setup must be
  // all that remains.
  await Promise.all([supportApplySummary(SUMMARY), supportForget()]);
  expect(fake.storage.local.records).toEqual({ quorvalen_sync_token: 'token' });
  expect(fake.action.badge.text).toBe('');
});

test('a click on the notice opens the main page and asks it for the thread', async () => {
  registerSupportNotices();
  fake.notifications.shown[NOTICE] = { title: '', message: '' };
  fake.notifications.onClicked.emit('qv-inv-1');
  // This id has the right prefix, but `x` is no thread id, so the click is ignored like the
  // foreign one before it.
  fake.notifications.onClicked.emit('qvn-support-x');
  fake.notifications.onClicked.emit(NOTICE);
  // Clearing the notice is the last step of opening a thread, so the tab and the stored handoff
  // can be checked once it is gone.
  await vi.waitFor(() => expect(fake.notifications.shown).toEqual({}));
  expect(fake.tabs.open).toHaveLength(1);
  expect(fake.storage.local.records.quorvalen_support_open).toMatchObject({ id: THREAD });
});
