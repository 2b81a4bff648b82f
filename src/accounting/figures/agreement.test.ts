import fc from 'fast-check';
import { expect, test } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import { prefsOf } from '../preferences';
import type { CompanyBooks } from '../records';
import { openBooks } from '../thread/open-books';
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
    vatDeductible: fc.boolean(),
  }),
  { minLength: 1, maxLength: 12 },
);

test('every tab says the same of a month, whatever documents it has', () => {
  const check = fc.property(documents, (drawn) => {
    const docs = drawn.map(({ piastres, rate, vatDeductible, ...fields }, index) => {
      const vatAmount = Math.round((piastres * rate) / 100) / 100;
      const isDeductible = vatDeductible && fields.direction === 'purchase';
      const amounts = { netAmount: piastres / 100, vatAmount, vatDeductible: isDeductible };
      return ledgerDocument({ uuid: `U${index}`, ...fields, ...amounts });
    });
    const records = { manualDocs: [], expenses: [], assets: [], payments: [], whtEntries: [], employees: [] };
    const rest = { filings: {}, addrOverrides: {}, prefs: prefsOf({}), sapSnapshot: null };
    const books = openBooks('310000001', docs, { ...records, ...rest } as unknown as CompanyBooks);
    for (const month of ['2025-12', '2026-01', '2026-02', '2026-03']) {
      const range = { fromYm: month, toYm: month };
      const { form } = vatReturn(books, { period: month, credit: null });
      const { totals } = overviewFigures(books, { period: { preset: 'custom', ...range } });
      expect(totals.salesNetTotal).toBeCloseTo(form.salesNet);
      expect(totals.netVat).toBeCloseTo(form.outputVat - form.inputVat);
      const owed = annualReturn(books, month.slice(0, 4)).returns.find(({ id }) => id === `vat10:${month}`)!;
      expect([owed.amountDue, owed.creditCarry]).toEqual([form.netPayable, form.carryForwardCredit]);
      const collected = books.trialBalance(range).accounts.find(({ code }) => code === '2201');
      expect(collected?.balance ?? 0).toBeCloseTo(-form.outputVat);
    }
  });
  fc.assert(check, { numRuns: 60 });
});
