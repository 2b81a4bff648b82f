import 'fake-indexeddb/auto';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import { sheetTotals } from '../../../tests/fakes/sheet-totals';
import { prefsOf } from '../preferences';
import type { CompanyBooks } from '../records';
import { type OpenBooks, openBooks } from '../thread/open-books';
import { annualReturn } from './annual-return';
import { overviewFigures } from './overview';
import { vatReturn } from './vat-return';

const documents = fc.array(
  fc.record({
    direction: fc.constantFrom('sale', 'purchase'),
    kind: fc.constantFrom('invoice', 'credit', 'debit', 'receipt'),
    status: fc.constantFrom('valid', 'valid', 'cancelled', 'submitted'),
    dateIssued: fc.constantFrom('2025-12-31', '2026-01-01', '2026-01-31', '2026-03-31'),
    piastres: fc.integer({ min: 1, max: 1_000_000 }),
    rate: fc.constantFrom(14, 5, 0),
    /** In percent, with VAT on it; and whether the archive kept it by itself. */
    service: fc.constantFrom(0, 0, 12),
    isKept: fc.boolean(),
    vatDeductible: fc.boolean(),
    whtRate: fc.constantFrom(0, 1, 3),
  }),
  { minLength: 1, maxLength: 12 },
);

type Drawn = typeof documents extends fc.Arbitrary<infer D> ? D : never;

function booksOf(drawn: Drawn) {
  const docs = drawn.map(({ piastres, rate, service, isKept, vatDeductible, ...fields }, index) => {
    const share = (percent: number, of = piastres) => Math.round((of * percent) / 100) / 100;
    const [netAmount, fee, whtAmount] = [piastres / 100, share(service), share(fields.whtRate)];
    const vatAmount = share(rate, piastres + fee * 100);
    const isDeductible = vatDeductible && fields.direction === 'purchase';
    return ledgerDocument({
      ...{ uuid: `U${index}`, internalId: `${index}`, counterpartyRin: '400500600', ...fields },
      ...{ netAmount, vatAmount, whtAmount, totalAmount: netAmount + fee + vatAmount - whtAmount },
      ...(isKept ? { fees: { T9: fee } } : { taxSubTypes: ['SC01', 'V009'] }),
      vatDeductible: isDeductible,
    });
  });
  const records = { manualDocs: [], expenses: [], assets: [], payments: [], whtEntries: [], employees: [] };
  const rest = { filings: {}, addrOverrides: {}, prefs: prefsOf({}), sapSnapshot: null };
  const overrides = { sapOverrides: {}, whtOverrides: {} };
  return openBooks('310000001', docs, { ...records, ...rest, ...overrides } as unknown as CompanyBooks);
}

const balanceIn = (books: OpenBooks, fromYm: string, toYm: string) => {
  const { accounts } = books.trialBalance({ fromYm, toYm });
  return (code: string) => accounts.find((account) => account.code === code)?.balance ?? 0;
};

test.each(['2025-12', '2026-01', '2026-02', '2026-03'])(
  'every tab and file says the same of %s, whatever documents it has',
  async (month) => {
    const check = fc.asyncProperty(documents, async (drawn) => {
      const books = booksOf(drawn);
      const range = { fromYm: month, toYm: month };
      const { form } = vatReturn(books, { period: month, credit: null });
      const { totals } = overviewFigures(books, { period: { preset: 'custom', ...range } });
      expect(totals.salesNetTotal).toBeCloseTo(form.salesNet);
      expect(totals.netVat).toBeCloseTo(form.outputVat - form.inputVat);
      const owed = annualReturn(books, month.slice(0, 4)).returns.find(({ id }) => id === `vat10:${month}`)!;
      expect([owed.amountDue, owed.creditCarry]).toEqual([form.netPayable, form.carryForwardCredit]);

      for (const { sales, purchases } of await sheetTotals(books, month)) {
        expect([sales.net, sales.vat]).toEqual([form.salesNet, form.outputVat]);
        expect(Math.max(purchases.vat, 0)).toBe(form.inputVat);
      }
      const balance = balanceIn(books, month, month);
      expect(balance('2201')).toBeCloseTo(-form.outputVat);
      expect(Math.max(balance('1301'), 0)).toBeCloseTo(form.inputVat);
    });
    await fc.assert(check, { numRuns: 60 });
  },
);

test('the accounts owe what a quarter withheld', () => {
  const check = fc.property(documents, (drawn) => {
    const books = booksOf(drawn);
    const withheld = balanceIn(books, '2026-01', '2026-03')('2202');
    expect(books.form41('2026-Q1').totalWht).toBeCloseTo(-withheld);
  });
  fc.assert(check, { numRuns: 60 });
});
