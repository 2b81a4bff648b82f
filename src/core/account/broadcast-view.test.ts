/*
 * Checks when a broadcast message ends, whether it is visible and blocks actions, and what the
 * view makes of its version, link and end. The time zone is set to Cairo for the whole run, and
 * the current time is passed in as a number, so the results depend neither on the machine nor on
 * the clock.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { blockActions, broadcastView, visibleBroadcasts } from './broadcast-view';
import { broadcastEnd } from './broadcasts-record';

// Cairo is two hours ahead of UTC in December, so an end without a zone that was wrongly read as
// local time would be off and fail the cases below.
beforeAll(() => void vi.stubEnv('TZ', 'Africa/Cairo'));
afterAll(() => void vi.unstubAllEnvs());

/**
 * Months count from 0, so 11 is December: this is 24 December 2026, 10:00 UTC.
 */
const TEN = Date.UTC(2026, 11, 24, 10);
const item = (fields: object = {}) => ({ id: 'a', title_ar: 'صيانة', ...fields });

test.each([
  ['2026-12-24T10:00:00Z', TEN],
  ['2026-12-24T10:00:00', TEN],
  ['2026-12-24 10:00', TEN],
  ['2026-12-24T12:00:00+02:00', TEN],
  ['2026-12-24', Date.UTC(2026, 11, 24)],
  ['soon 5', Number.NaN],
  [undefined, Number.NaN],
])('in Cairo the end %s is a time in UTC', (ends_at, end) => {
  expect(broadcastEnd({ ends_at })).toBe(end);
});

// The columns are the name, the fields, the current time, whether it blocks, and the hidden
// messages, which default to none. The first two cases lie one millisecond on either side of the
// end.
test.each<[string, object, number, boolean, object?]>([
  ['its end has passed', { ends_at: '2026-12-24T10:00:00' }, TEN + 1, false],
  ['its end is to come', { ends_at: '2026-12-24T10:00:00' }, TEN - 1, true],
  ['its end makes no sense', { ends_at: 'later' }, TEN, true],
  ['the owner hid it', { dismissible: true }, TEN, false, { a: 1 }],
  ['the owner hid it, but may no longer', { dismissible: false }, TEN, true, { a: 1 }],
  ['it has no title', { title_ar: '' }, TEN, false],
])('a blocking message when %s', (_name, fields, now, blocks, dismissed = {}) => {
  const visible = visibleBroadcasts([item({ block_actions: true, ...fields })], dismissed, now);
  expect(blockActions(visible)).toBe(blocks);
});

test('an update names both versions, and only a secure address is linked', () => {
  const update = item({ kind: 'update_required', latest_ext_version: '0.2.0', cta_url: 'HTTPS://x.example' });
  expect(broadcastView(update, '0.1.12')).toMatchObject({
    facts: [{ value: 'v0.1.12' }, { value: 'v0.2.0' }],
    link: { label: 'تحديث الإضافة الآن ←', primary: true },
    offersUpdateCheck: true,
  });
  // Plain http, a script address and a leading space must each leave the message without a link.
  for (const cta_url of ['http://x.example', 'javascript:alert(1)', ' https://x.example'])
    expect(broadcastView(item({ cta_url }), '').link).toBeNull();
});

// 12:00 at +02:00 is 10:00 in UTC, which is the hour expected here.
test('the end is told in UTC, whatever zone the server wrote it in', () => {
  const { facts } = broadcastView(item({ ends_at: '2026-12-24T12:00:00+02:00' }), '');
  expect(facts).toEqual([{ text: 'متوقع حتى: ', value: '2026-12-24 10:00 UTC' }]);
});
