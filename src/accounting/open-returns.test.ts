import { expect, test } from 'vitest';
import { fakePlatform } from '../../tests/fakes/platform';
import { usePlatform } from '../shared/platform';
import { openVatMonths, openYearMonths } from './open-returns';

const OWNER = '123456789';
const filed = (...periods: string[]) =>
  Object.fromEntries(periods.map((period) => [`vat10:${period}`, { filed: true }]));

test.each([
  ['2024-08-01', 'monthly', {}, ['2024-07', '2024-06']],
  ['2024-08-31', 'monthly', filed('2024-07'), ['2024-06']],
  ['2024-08-31', 'monthly', filed('2024-Q2', '2024-08'), ['2024-07']],
  ['2024-08-31', 'quarterly', filed('2024-06'), ['2024-04', '2024-05', '2024-06']],
  ['2025-01-01', 'quarterly', {}, ['2024-10', '2024-11', '2024-12']],
  ['2025-01-01', 'quarterly', filed('2024-Q4'), []],
  ['2025-03-01', 'quarterly', {}, []],
  ['2024-12-05', 'quarterly', filed('2024-10'), ['2024-11']],
])(
  'on %s a %s return with %j filed is still to be made for %j',
  async (day, vatFrequency, filings, months) => {
    const fake = fakePlatform();
    usePlatform(fake);
    const records = {
      [`quorvalen_filings_${OWNER}`]: filings,
      [`quorvalen_acc_prefs_${OWNER}`]: { vatFrequency },
    };
    await fake.storage.local.set(records);
    expect(await openVatMonths(OWNER, new Date(`${day}T12:00Z`))).toEqual(months);
  },
);

test("a year's months are open until its annual return is filed", async () => {
  const fake = fakePlatform();
  usePlatform(fake);
  const months = await openYearMonths(OWNER, new Date('2025-04-10T12:00Z'));
  expect([months.length, months[0], months.at(-1)]).toEqual([12, '2024-01', '2024-12']);
  await fake.storage.local.set({ [`quorvalen_filings_${OWNER}`]: { 'annual:2024': { filed: true } } });
  expect(await openYearMonths(OWNER, new Date('2025-04-10T12:00Z'))).toEqual([]);
});
