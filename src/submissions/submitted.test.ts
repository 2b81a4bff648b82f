/*
 * Runs the store of submitted records against a fake platform and reads back what it kept. Some
 * tests go through the store's own functions, others lay records straight into the fake's local
 * storage to get states that a put would not write, such as a record without a company. The store
 * finds its storage through the platform set before each test, so nothing carries over from one
 * test to the next.
 */
import { beforeEach, expect, test } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { usePlatform } from '../shared/platform';
import { KEY_SUBMITTED, type SubmittedRecord } from './records';
import {
  archiveSubmission,
  changeSubmissions,
  dropSubmissions,
  findSubmission,
  KEY_SUBMITTED_HISTORY,
  loadSubmitted,
  putSubmissions,
  restoreSubmissions,
  watchedSubmissions,
} from './submitted';

let fake: FakePlatform;
beforeEach(() => {
  fake = fakePlatform();
  usePlatform(fake);
});

const DELTA = { rin: '123456789' };
const NILE = { rin: '204815733' };
/**
 * With no uuid and no final verdict unless a test adds them, such a record counts as open when the
 * store trims.
 */
const posting = (changes: Partial<SubmittedRecord> = {}): SubmittedRecord => ({
  state: 'posting',
  at: 1000,
  ...changes,
});

// The number is also the name of a property that plain objects inherit, so a lookup that took
// inherited names for records would go wrong here.
test("a number's record is its own company's and its own kind's, and none overwrites another", async () => {
  const owners = [DELTA, NILE, { ...DELTA, kind: 'receipt' as const }];
  // One after another, because the order settles the keys: DELTA gets the bare number, while NILE
  // and the receipt find it taken and get keys with their tax number, and for the receipt its
  // kind, added.
  for (const [index, owner] of owners.entries())
    await putSubmissions([{ internalId: 'constructor', record: posting({ uuid: `U${index}` }) }], owner);
  for (const [index, owner] of owners.entries())
    expect((await findSubmission('constructor', owner))?.record.uuid).toBe(`U${index}`);
  // NILE's second record must land on NILE's longer key, so it takes the middle place and the
  // other two keep theirs.
  await putSubmissions([{ internalId: 'constructor', record: posting({ uuid: 'again' }) }], NILE);
  expect((await loadSubmitted()).map(({ record }) => record.uuid)).toEqual(['U0', 'again', 'U2']);
  expect(await findSubmission('toString', DELTA)).toBeUndefined();
});

test('an older record without a company counts for each', async () => {
  // Laid down directly, since putSubmissions would add the company's number.
  fake.storage.local.records[KEY_SUBMITTED] = { 'INV-1': posting() };
  expect(await findSubmission('INV-1', NILE)).toBeDefined();
});

test('changes at the same time lose nothing, and a verdict never falls on the next attempt', async () => {
  const [first, second] = await putSubmissions(
    ['INV-1', 'INV-2'].map((internalId) => ({
      internalId,
      record: posting({ state: 'submitted', uuid: `${internalId}-old` }),
    })),
    DELTA,
  );
  // Each change reads and writes the whole set of records. Unless they took turns, the last to
  // write would undo the others, and INV-1 would lose one of its two fields.
  await Promise.all([
    changeSubmissions([first!], { reported: true }),
    changeSubmissions([second!], { reported: true }),
    changeSubmissions([first!], { final: 'valid' }),
  ]);
  // The verdict is still unknown at this point, so the history keeps an empty final. The later
  // change of the same submission does not reach it.
  await archiveSubmission(second!, 'portal_dead');
  await putSubmissions([{ internalId: 'INV-2', record: posting() }], DELTA);
  // The old submission still carries the uuid INV-2-old and the new record has none, so the two
  // are different attempts and the stored one stays as it is.
  await changeSubmissions([second!], { final: 'invalid' });
  expect(fake.storage.local.records).toMatchObject({
    [KEY_SUBMITTED]: { 'INV-1': { reported: true, final: 'valid' }, 'INV-2': { state: 'posting' } },
    [KEY_SUBMITTED_HISTORY]: [{ internal_id: 'INV-2', uuid: 'INV-2-old', reason: 'portal_dead', final: '' }],
  });
  // The match above passes over fields that it does not name, so the missing verdict needs a check
  // of its own.
  expect((await findSubmission('INV-2', DELTA))?.record.final).toBeUndefined();
  await dropSubmissions([first!]);
  expect(await loadSubmitted()).toHaveLength(1);
});

test('where two devices have entered a document, the attempt after an invalid one stays', async () => {
  const invalid = posting({ ...DELTA, state: 'submitted', uuid: 'FIRST', final: 'invalid' });
  const next = posting({ ...DELTA, state: 'submitted', uuid: 'SECOND' });
  const dead = { internal_id: 'INV-1', reason: 'portal_dead' as const, uuid: 'FIRST', dropped_at: 2000 };
  const uuids = async () => (await loadSubmitted()).map(({ record }) => record.uuid);
  await restoreSubmissions({ 'INV-1': invalid }, []);
  // The given history declares FIRST dead, so the stored record no longer holds the number and
  // SECOND takes its key.
  await restoreSubmissions({ 'INV-1': next }, [{ ...dead, final: 'invalid', ver: '', at: 1000 }]);
  expect(await uuids()).toEqual(['SECOND']);
  // This device's own history now names FIRST, so the old record stays out even though no dead
  // attempts come with it.
  await restoreSubmissions({ 'INV-1': invalid }, []);
  expect(await uuids()).toEqual(['SECOND']);
});

// No history takes part here. The refused record gives way only because the other one has a
// different uuid, is reported and still waits for its verdict. In the opposite direction the open
// record counts as known and stays.
test('another sale of a refused number is still followed after a restore', async () => {
  const refused = posting({ ...DELTA, state: 'submitted', uuid: 'FIRST', final: 'invalid', reported: true });
  const { final: _, ...open } = { ...refused, uuid: 'OTHER' };
  await restoreSubmissions({ 'INV-1': refused }, []);
  await restoreSubmissions({ 'INV-1': open }, []);
  await restoreSubmissions({ 'INV-1': refused }, []);
  expect((await findSubmission('INV-1', DELTA))?.record).toEqual(open);
});

test('of too many records the oldest goes', async () => {
  // The times fall as the index rises: INV-0 has 5000 and INV-4999 has 1. The new record's 1000 is
  // thus not the newest, and the last one in the list has to go, not the first.
  const full = Array.from({ length: 5000 }, (_, index) => [`INV-${index}`, posting({ at: 5000 - index })]);
  fake.storage.local.records[KEY_SUBMITTED] = Object.fromEntries(full);
  await putSubmissions([{ internalId: 'new', record: posting() }], DELTA);
  const kept = Object.keys(fake.storage.local.records[KEY_SUBMITTED] as object);
  expect([kept.length, kept.includes('new'), kept.includes('INV-4999')]).toEqual([5000, true, false]);
});

test('what is still open outlives any number of others, whatever the clock says', async () => {
  // Judged and later than the new record's 1000. By time alone the new record would be the one to
  // go, but open records sort behind all judged ones.
  const judged = posting({ state: 'submitted', reported: true, final: 'valid', at: 5000 });
  const full = Array.from({ length: 5000 }, (_, index) => [`INV-${index}`, judged]);
  fake.storage.local.records[KEY_SUBMITTED] = Object.fromEntries(full);
  await putSubmissions([{ internalId: 'new', record: posting() }], DELTA);
  expect(await findSubmission('new', DELTA)).toBeDefined();
});

test('only fresh documents that wait for their verdict are watched', () => {
  const now = 100 * 60_000;
  const waiting = posting({ state: 'submitted', reported: true, at: now - 29 * 60_000 });
  // One record that qualifies, then three that each miss by one condition: exactly 30 minutes old,
  // where the limit itself is already too old, not reported, and closed by a final that is not a
  // verdict of valid or invalid.
  const records = [
    waiting,
    { ...waiting, at: now - 30 * 60_000 },
    { ...waiting, reported: false },
    { ...waiting, final: 'unsettled' as const },
  ];
  const all = records.map((record, index) => ({ key: `${index}`, internalId: `${index}`, record }));
  expect(watchedSubmissions(all, now).map(({ key }) => key)).toEqual(['0']);
});
