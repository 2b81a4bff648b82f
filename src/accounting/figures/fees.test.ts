import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';
import { sheetTotals } from '../../../tests/fakes/sheet-totals';
import { normalizeDocument } from '../../archive/normalize/document';
import { type DocumentSpec, documentFromSpec } from '../../documents/document-from-spec';
import type { TaxEntry } from '../../documents/line-taxes';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { prefsOf } from '../preferences';
import type { CompanyBooks } from '../records';
import { openBooks } from '../thread/open-books';
import { annualReturn } from './annual-return';
import { overviewFigures } from './overview';
import { vatReturn } from './vat-return';

const OWN = '310000001';

/** An invoice over 100,000 with the given taxes, as the portal keeps it. */
function invoice(isSale: boolean, taxes: TaxEntry[], more: DocumentSpec = {}): LedgerDocument {
  const [own, other] = [OWN, '400500600'].map((id) => ({ id, type: 'B' }));
  const document = documentFromSpec({
    ...{ documentType: 'I', dateTimeIssued: '2025-03-10T09:00:00Z', internalID: '7' },
    ...{ issuer: isSale ? own : other, receiver: isSale ? other : own, ...more },
    lines: [{ quantity: 1, unitPriceEgp: 100_000, taxes }, ...(more.lines ?? [])],
  });
  return normalizeDocument({ uuid: 'U', status: 'Valid', document }, OWN);
}

const booksOf = (doc: LedgerDocument, records: object = {}) =>
  openBooks(OWN, [doc], {
    ...{ manualDocs: [], expenses: [], assets: [], payments: [], whtEntries: [], employees: [] },
    ...{ filings: {}, addrOverrides: {}, sapOverrides: {}, whtOverrides: {}, prefs: prefsOf({}) },
    ...{ sapSnapshot: null, ...records },
  } as unknown as CompanyBooks);

const YEAR = { preset: 'year:2025', fromYm: '', toYm: '' };
const VAT = { taxType: 'T1', subType: 'V009', rate: 14 };
const SERVICE = { taxType: 'T9', subType: 'SC01', rate: 12 };
const FREE_SERVICE = { taxType: 'T17', subType: 'SC03', rate: 12 };
const STAMP = { taxType: 'T13', subType: 'ST03', rate: 0.4 };
const FREE = { taxType: 'T1', subType: 'V003', rate: 0 };
const room: DocumentSpec = { lines: [{ quantity: 1, unitPriceEgp: 50_000, taxes: [SERVICE, FREE] }] };

test.each<[string, TaxEntry[], DocumentSpec, number, number, [earned: number, cost: number]]>([
  ['a charge for service', [SERVICE, VAT], {}, 112_000, 15_680, [112_000, 112_000]],
  ['one on lines with and without VAT', [SERVICE, VAT], room, 168_000, 15_680, [168_000, 168_000]],
  ['one without VAT on it', [FREE_SERVICE, VAT], {}, 100_000, 14_000, [112_000, 112_000]],
  ['a fee that the seller passes on', [STAMP, VAT], {}, 100_000, 14_000, [100_000, 100_400]],
  ['a discount after tax', [VAT], { extraDiscount: 500 }, 100_000, 14_000, [99_500, 99_500]],
])('%s counts alike in every tab and sheet', async (_name, taxes, more, base, vat, [earned, cost]) => {
  for (const isSale of [true, false]) {
    const doc = invoice(isSale, taxes, more);
    // Archived before the fees were kept.
    const { fees: _, ...earlier } = doc;
    for (const books of [doc, earlier].map((kept) => booksOf(kept))) {
      const { form } = vatReturn(books, { period: '2025-03', credit: null });
      const side = isSale ? 'sales' : 'purchases';
      const declared = isSale ? [form.salesNet, form.outputVat] : [form.purchDeductibleNet, form.inputVat];
      expect(declared).toEqual([base, vat]);
      for (const sheet of await sheetTotals(books, '2025-03'))
        expect(sheet[side]).toEqual({ net: base, vat });

      const year = annualReturn(books, '2025');
      expect(isSale ? year.netSales : year.portalPurchases).toBe(isSale ? earned : cost);
      expect(overviewFigures(books, { period: YEAR }).profit).toBe(year.booksNetProfit);
      const { accounts, balanced } = books.trialBalance({ year: '2025' });
      const { totalReceivables, totalPayables } = books.statements({});
      const balance = (wanted: string) => accounts.find(({ code }) => code === wanted)?.balance ?? 0;
      expect([balanced, balance('1201'), -balance('2101') || 0]).toEqual([
        true,
        totalReceivables,
        totalPayables,
      ]);
    }
  }
});

const registered = (vatSince?: string) => ({
  sapSnapshot: {
    taxLiabilities: [
      { group: 'annual', startDate: '2020-01-01', endDate: '' },
      ...(vatSince ? [{ group: 'vat10', startDate: vatSince, endDate: '' }] : []),
    ],
  },
});
const filed = { filings: { 'vat10:2025-03': { filed: true } } };

test.each<[string, object, number, number]>([
  ['of whom the portal told nothing', {}, 100_000, 14_000],
  ['registered for VAT', registered('2025-03-01'), 100_000, 14_000],
  ['who was registered later', registered('2025-04-01'), 114_000, 0],
  ['who filed the return all the same', { ...registered('2025-04-01'), ...filed }, 100_000, 14_000],
  ['who was never registered', registered(), 114_000, 0],
])('a doctor %s bears the VAT of his purchases only if he gets none back', (_name, records, cost, vat) => {
  const books = booksOf(invoice(false, [VAT]), records);
  expect(annualReturn(books, '2025').portalPurchases).toBe(cost);
  expect(overviewFigures(books, { period: YEAR }).profit).toBe(-cost);
  const { form } = vatReturn(books, { period: '2025-03', credit: null });
  expect(form.inputVat).toBe(vat);
});

test('a machine costs the VAT as well that is not given back, and counts once', () => {
  const machine = { id: 'm', category: 'machinery', cost: 114_000, purchaseDate: '2025-03-10' };
  const assets = [{ ...machine, invoiceUuid: 'U' }];
  const books = booksOf(invoice(false, [VAT]), { ...registered(), assets });
  expect(annualReturn(books, '2025')).toMatchObject({ portalPurchases: 0, purchasedAssets: 114_000 });
  const { accounts } = books.trialBalance({ year: '2025' });
  expect(accounts.map(({ code }) => code)).toEqual(['1501', '1509', '2101', '5401']);
});
