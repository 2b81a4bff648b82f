/*
 * Checks the decision that turns a server summary and the memory of told answers into a new memory
 * and, at most, one thread to notify. `supportPlan` stores nothing itself, so each case passes the
 * memory in and reads the next one from the result.
 */
import { expect, test } from 'vitest';
import { supportPlan } from './summary-plan';

const A = 'a'.repeat(32);
const B = 'b'.repeat(32);
const MORNING = '2024-12-02T08:00:00Z';
const NOON = '2024-12-02T12:00:00Z';

const summary = (awaiting_user: unknown, newest_thread_id: unknown = A, newest_staff_at: unknown = NOON) => ({
  awaiting_user,
  newest_thread_id,
  newest_staff_at,
});
const told = { [A]: NOON };

// The columns after the summary are the memory before, quiet mode, the thread to notify and the
// memory after. Quiet mode remembers the answer without a notice. Damaged memory entries are
// ignored, so their thread counts as untold.
test.each([
  ['a first answer', summary(1), {}, false, A, told],
  ['the same answer again', summary(1), told, false, null, told],
  ['a newer answer in the same thread', summary(1), { [A]: MORNING }, false, A, told],
  ['an answer in another thread', summary(2, B), told, false, B, { [A]: NOON, [B]: NOON }],
  ['an answer that the owner is looking at', summary(1), {}, true, null, told],
  ['nothing that waits', summary(0), {}, false, null, {}],
  ['a thread id that is none', summary(1, A.toUpperCase()), {}, false, null, {}],
  ['an answer without a time', summary(1, A, null), {}, false, null, {}],
  ['a damaged memory', summary(1), { [A]: 5, x: NOON }, false, A, told],
])('%s', (_what, given, notified, quiet, notify, remembered) => {
  expect(supportPlan(given, { notified, quiet })).toMatchObject({ notify, notified: remembered });
});

test.each([2.5, -1, '3', undefined])('a count of %s is no summary', (count) => {
  expect(supportPlan(summary(count), { notified: told, quiet: false })).toBeNull();
});

test('remembers the 30 newest answers, in whatever order the memory comes back from storage', () => {
  const id = (n: number) => n.toString(16).padStart(32, '0');
  const time = (n: number) => `2024-12-${String(n).padStart(2, '0')}T08:00:00Z`;
  const days = Array.from({ length: 30 }, (_, index) => index + 1);
  // Stored newest first on purpose: without sorting by time, making room would drop day 30 instead
  // of day 1. With it, days 2 to 30 stay and day 31 joins them, 30 in all.
  const notified = Object.fromEntries(days.toReversed().map((day) => [id(day), time(day)]));
  const after = supportPlan(summary(1, id(31), time(31)), { notified, quiet: false })!.notified;
  expect(after).toEqual(Object.fromEntries([...days.slice(1), 31].map((day) => [id(day), time(day)])));
});
