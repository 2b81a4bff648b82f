import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';
import { normalizeReceipt, withReceiptDetails } from '../../archive/normalize/receipt';
import { prefsOf } from '../preferences';
import type { CompanyBooks } from '../records';
import { openBooks } from '../thread/open-books';
import { annualPackage, annualSummaryFile } from './annual-files';
import { annualReturn } from './annual-return';
import { overviewFigures } from './overview';
import { trialBalanceFile } from './trial-balance';
import { uploadSheets } from './upload-sheets';
import { vatDraft } from './vat-draft';
import { vatReturn } from './vat-return';

const MONTHS = ['01', '02', '03', '04', '05', '06'].map((month) => `2026-${month}`);
const listed = MONTHS.map((month) =>
  normalizeReceipt({
    uuid: month,
    receiptNumber: month,
    dateTimeIssued: `${month}-09`,
    totalAmount: 114_000,
  }),
);
const details = { netAmount: 100_000, taxTotals: [{ taxType: 'T1', amount: 14_000 }] };
const known = listed.map((receipt) => withReceiptDetails(receipt, details));

async function figuresOf(docs: typeof listed) {
  const books = openBooks('310000001', docs, {
    ...{ manualDocs: [], expenses: [], assets: [], payments: [], whtEntries: [], employees: [] },
    ...{ filings: {}, addrOverrides: {}, sapOverrides: {}, whtOverrides: {} },
    ...{ prefs: prefsOf({}), sapSnapshot: null },
  } as unknown as CompanyBooks);
  const returns = MONTHS.map((period) => vatReturn(books, { period, credit: null }));
  const { counts } = await uploadSheets(books, {
    ...{ period: '2026-03', dateFormat: 'DD.MM.YYYY', includeTechHeader: false },
  });
  const { salesRows, withOpenTax } = await vatDraft(books, { period: '2026-03' });
  const period = { preset: 'year:2026', fromYm: '', toYm: '' };
  const firstPage = overviewFigures(books, { period });
  const files = [
    annualSummaryFile(books, '2026'),
    annualPackage(books, '2026'),
    trialBalanceFile(books, period),
  ];
  return {
    due: returns.reduce((sum, { form }) => sum + form.netPayable, 0),
    exempt: returns.reduce((sum, { form }) => sum + form.salesExempt, 0),
    ofMonth: returns[2]!.openTax,
    ofYear: annualReturn(books, '2026').openTax,
    rows: [counts.sales, salesRows.length],
    withOpenTax,
    saidInFiles: files.map(({ content }) => Buffer.from(content as Uint8Array).includes('ضريبتها بعد (6)')),
    toldFirst: [firstPage.withOpenTax, ...new Set(firstPage.returns.map((item) => item.withOpenTax > 0))],
  };
}

test('a shop that sold 114,000 a month by e-receipt owes 84,000 for half a year', async () => {
  const nothing = { count: 0, total: 0, likelyVat: 0 };
  expect(await figuresOf(known)).toEqual({
    ...{ due: 84_000, exempt: 0, ofMonth: nothing, ofYear: nothing, rows: [1, 1], withOpenTax: [] },
    toldFirst: [0, false],
    saidInFiles: [false, false, false],
  });
});

test('until the portal has told the VAT, both returns and the first page say what they lack, and no sheet calls it exempt', async () => {
  expect(await figuresOf(listed)).toEqual({
    ...{ due: 0, exempt: 0, rows: [0, 0], withOpenTax: ['2026-03'] },
    toldFirst: [6, true],
    saidInFiles: [true, true, true],
    ofMonth: { count: 1, total: 114_000, likelyVat: 14_000 },
    ofYear: { count: 6, total: 684_000, likelyVat: 84_000 },
  });
});
