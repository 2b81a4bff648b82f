/*
 * Restores a backup of employees over fake storage that already holds part of it, then checks the
 * merged list and the head count taken from that list.
 */
import { expect, test } from 'vitest';
import '../../tests/fakes/locks';
import { fakePlatform } from '../../tests/fakes/platform';
import { summarizePayloadCounts } from '../backup/envelope/counts';
import { usePlatform } from '../shared/platform';
import { accountingParts } from './backup-parts';

test('a restore brings back each raise of an employee beside his first pay, and counts one person', async () => {
  const fake = fakePlatform();
  usePlatform(fake);
  const key = 'quorvalen_employees_100';
  const first = { id: '1', name: 'منى', nationalId: '29001011234567', grossMonthly: 10_000 };
  const raises = ['2025-07', '2025-10'].map((firstMonth) => ({
    ...first,
    id: firstMonth,
    raiseOf: '1',
    firstMonth,
  }));
  await fake.storage.local.set({ [key]: [first, raises[0]] });
  const part = accountingParts.find(({ covers }) => covers(key))!;
  // With `false` the stored entries stay and the backup's are added: the first pay and the July
  // raise come twice and are kept once, so only October is new.
  await part.putBack({ [key]: [first, ...raises] }, false);
  expect(fake.storage.local.records[key]).toEqual([first, ...raises]);
  expect(summarizePayloadCounts({ storage: fake.storage.local.records }).employees).toBe(1);
});
