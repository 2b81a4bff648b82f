/*
 * Checks the text of the update line for stored records, and for the token's answer when none is
 * stored. Each row gives the records and the text they must lead to, at a fixed time.
 */
import { expect, test } from 'vitest';
import { updateLine } from './update-line';

const MINUTE = 60_000;
const NOW = 1_800_000_000_000;
/**
 * An up-to-date Linux application unless the fields say otherwise; a row overrides only what it is
 * about.
 */
const host = (fields: object) => ({
  state: { host: { version: '1.2.0', os: 'linux', ...fields }, updated_at: 1 },
});
/**
 * Valid for ten minutes, so one taken nine minutes before NOW still counts and one of eleven does
 * not.
 */
const lease = (at: number) => ({ version: '1.3.0', at, ttlMs: 10 * MINUTE });

const UPDATING = 'جاري تحديث تطبيق التوقيع تلقائياً…';
const REQUIRED = 'في تحديث مطلوب لتطبيق التوقيع';
const AUTOMATIC = 'التحديث التلقائي مفعّل';

// A stated minimum counts only above the built-in 1.0.0: with 0.5.0 stated, 0.9.9 is still too
// low. Missing numbers are zero, so 'v1.3' is 1.3.0 and above 1.2.0. A minimum given per system
// applies only under the name that the reported system maps to.
test.each([
  ['nothing known', {}, AUTOMATIC],
  ['an application that is up to date', host({}), `${AUTOMATIC} · v1.2.0`],
  ['an install in progress', { ...host({}), lease: lease(NOW - 9 * MINUTE) }, UPDATING],
  [
    'an install that never told its end',
    { ...host({}), lease: lease(NOW - 11 * MINUTE) },
    `${AUTOMATIC} · v1.2.0`,
  ],
  ['an application that installs by itself', host({ update: { state: 'applying' } }), UPDATING],
  ['a version below any minimum', host({ version: '0.9.9' }), `${REQUIRED} · v0.9.9`],
  [
    'a minimum below the lowest',
    { ...host({ version: '0.9.9' }), policy: { min: '0.5.0' } },
    `${REQUIRED} · v0.9.9`,
  ],
  ['a minimum for all systems', { ...host({}), policy: { min: 'v1.3' } }, `${REQUIRED} · v1.2.0`],
  [
    'a pre-release of the minimum',
    { ...host({ version: '1.3.0-beta' }), policy: { min: '1.3.0' } },
    `${AUTOMATIC} · v1.3.0-beta`,
  ],
  [
    'a minimum for another system',
    { ...host({ os: 'Windows 11' }), policy: { min: { macos: '2.0.0' } } },
    `${AUTOMATIC} · v1.2.0`,
  ],
  [
    'a Darwin by its full name',
    { ...host({ os: 'Darwin 23.1' }), policy: { min: { macos: '2.0.0' } } },
    `${REQUIRED} · v1.2.0`,
  ],
  [
    'a required update for the system',
    { ...host({}), policy: { required: { linux: true } } },
    `${REQUIRED} · v1.2.0`,
  ],
  ['a required update without a version', { policy: { required: true } }, REQUIRED],
])('%s', (_name, records, text) => {
  expect(updateLine(records, undefined, NOW).text).toBe(text);
});

test('the answer about the token fills in until a record is stored', () => {
  // With no state record, the version can come only from the second argument.
  expect(updateLine({}, { host: { version: '1.4.0' } }, NOW).text).toBe(`${AUTOMATIC} · v1.4.0`);
});
