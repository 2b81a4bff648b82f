import { expect, test } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import { normalizeManualDocument } from '../../tax-engine/manual-document';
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

const filed = (vatFiledByPeriod: object) => ({ sapSnapshot: { calibration: { vatFiledByPeriod } } });
const registered = (startDate: string) => ({
  sapSnapshot: { taxLiabilities: [{ group: 'vat10', startDate, endDate: '' }] },
});
const quarterly = (openingVatCredit: number) => prefsOf({ openingVatCredit, vatFrequency: 'quarterly' });

test.each<[string, object, number, string]>([
  ['what the year before comes to, over a year without documents', {}, 140, 'computed 2024-Q4'],
  [
    'the last return, filed in another rhythm',
    filed({ '2025-12': { creditCarryForward: 90 } }),
    90,
    'sap 2025-12',
  ],
  [
    'a return filed earlier in the year',
    filed({ '2025-10': { creditCarryForward: 60 } }),
    60,
    'computed 2025-12',
  ],
  ['what the owner set', { prefs: quarterly(25) }, 25, 'opening '],
  ['nothing that was bought before the registration', registered('2025-07-01'), 0, 'computed 2024-Q4'],
  ['what was bought in its first quarter', registered('2024-12-01'), 140, 'computed 2024-Q4'],
  [
    'a return that was filed before it, all the same',
    {
      sapSnapshot: {
        ...registered('2025-07-01').sapSnapshot,
        ...filed({ '2024-Q4': { creditCarryForward: 60 } }).sapSnapshot,
      },
    },
    60,
    'sap 2024-Q4',
  ],
])('a year begins with the credit of %s', (_name, records, credit, source) => {
  const given = { ...EMPTY, prefs: prefsOf({ vatFrequency: 'quarterly' }), sapSnapshot: null, ...records };
  const books = openBooks('310000001', [purchase], given as unknown as CompanyBooks);
  const [first] = books.vatSeries('2026').periods;
  expect(first).toMatchObject({ periodKey: '2026-Q1', prevCredit: credit });
  expect(`${first!.prevCreditSource} ${first!.prevCreditSourcePeriod}`).toBe(source);
  expect(books.returns('2026').vatSeries.periods[0]!.prevCredit).toBe(credit);
});

test("a correction of a written document's row holds for the portal's that takes its place", () => {
  const bought = { direction: 'purchase', internalId: '77', dateIssued: '2025-03-10' } as const;
  const supplier = { counterpartyRin: '204118736' };
  const written = { ...bought, ...supplier, id: 'man-1', lines: [{ unitPrice: 1000, whtRate: 1 }] };
  const read = ledgerDocument({ ...bought, ...supplier, uuid: 'A1', netAmount: 1000, vatAmount: 140 });
  const books = openBooks('310000001', [read], {
    ...{
      ...EMPTY,
      prefs: prefsOf({}),
      sapSnapshot: null,
      manualDocs: [{ ...normalizeManualDocument(written), portalUuid: 'A1' }],
    },
    ...{
      whtOverrides: { 'inv:man-1': { excluded: true } },
      sapOverrides: { 'P|man-1|3': { commType: '2' } },
    },
  } as unknown as CompanyBooks);
  expect(books.form41('2025-Q1').totalWht).toBe(0);
  expect(books.sapOverrides).toMatchObject({ 'P|A1|3': { commType: '2' } });
});

test("who took the written one of two out of his returns, and says then that they are one, declares the portal's", () => {
  const bought = { direction: 'purchase', internalId: '77', dateIssued: '2025-03-10' } as const;
  const read = ledgerDocument({ ...bought, uuid: 'A1', netAmount: 1000, vatAmount: 140, whtAmount: 10 });
  const written = normalizeManualDocument({ ...bought, id: 'man-1', unitPrice: 1000, whtRate: 1 });
  const books = openBooks('310000001', [{ ...read, whtRate: 1 }], {
    ...{ ...EMPTY, prefs: prefsOf({}), sapSnapshot: null },
    manualDocs: [{ ...written, portalUuid: 'A1' }],
    whtOverrides: { 'inv:man-1': { excluded: true } },
    sapOverrides: { 'P|man-1|0': { excluded: true } },
  } as unknown as CompanyBooks);
  expect(books.form41('2025-Q1').totalWht).toBe(10);
  expect(books.sapOverrides).not.toHaveProperty('P|A1|0');
});
