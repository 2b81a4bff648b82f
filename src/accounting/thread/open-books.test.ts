import { expect, test } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import { prefsOf } from '../preferences';
import type { CompanyBooks } from '../records';
import { openBooks } from './open-books';

const EMPTY = {
  manualDocs: [],
  expenses: [],
  assets: [],
  payments: [],
  whtEntries: [],
  employees: [],
  filings: {},
};

/** A purchase whose VAT is still to be claimed when the next year begins. */
const purchase = ledgerDocument({
  ...{ uuid: 'p', direction: 'purchase', dateIssued: '2024-11-05', netAmount: 1000, vatAmount: 140 },
  vatDeductible: true,
});

test.each<[string, object, number]>([
  ['what the year before comes to, over a year without documents', {}, 140],
  [
    'what the last return before carried on, monthly or not',
    { sapSnapshot: { calibration: { vatFiledByPeriod: { '2025-12': { creditCarryForward: 90 } } } } },
    90,
  ],
  ['what the owner set', { prefs: prefsOf({ openingVatCredit: 25, vatFrequency: 'quarterly' }) }, 25],
])('a year begins with the credit of %s', (_name, records, credit) => {
  const given = { ...EMPTY, prefs: prefsOf({ vatFrequency: 'quarterly' }), sapSnapshot: null, ...records };
  const books = openBooks('310000001', [purchase], given as unknown as CompanyBooks);
  expect(books.vatSeries('2026').periods[0]).toMatchObject({ periodKey: '2026-Q1', prevCredit: credit });
  expect(books.returns('2026').vatSeries.periods[0]!.prevCredit).toBe(credit);
});
