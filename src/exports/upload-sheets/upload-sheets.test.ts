/*
 * Passes ledger documents through `toExporterDoc` and `buildSapUploadSheets` and checks the rows,
 * left-out purchases, notes, totals and files that come back. `sheetsOf` fixes the period, the
 * clock and the automatic repairs, `sale` and `purchase` build documents from a valid base, and
 * `firstRow` reduces a package to the single row that a case describes. For a full month the
 * workbook is also read back by the fake portal checker, whose `refusals` must be empty. Owner
 * overrides are keyed by `rowId`, such as `S|u1|1`, so a change to that format breaks the cases
 * that use them.
 */
import { describe, expect, test, vi } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import { OWN_RIN, SUPPLIER, VAT_MONTH } from '../../../tests/fakes/vat-month';
import { readSheet, refusals, type Side } from '../../../tests/world/core-taxation/sheet-checker';
import { parseCsvText } from '../../connect/reader/csv';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { computeVatForm10 } from '../../tax-engine/vat/vat-form10';
import { toExporterDoc } from '../document/from-ledger';
import { buildCustomWorkbook } from '../workbook/custom-workbook';
import type { SapSheetOptions } from './options';
import type { SapUploadRow } from './row';
import { buildSapUploadSheets } from './upload-sheets';

const BUYER = '400500600';

/** The sheets as the accounting view asks for them. */
function sheetsOf(docs: readonly LedgerDocument[], options: SapSheetOptions = {}) {
  // The options of a test are spread last, so they win over these defaults. Months count from 0
  // here: the clock stands at 10 April 2026, after the first four days in which
  // `buildSapUploadSheets` adds its reminder about late suppliers. An earlier day would add a note
  // to the purchases of every test that uses the default.
  return buildSapUploadSheets(
    docs.map((doc) => toExporterDoc(doc, { ownRin: OWN_RIN })),
    OWN_RIN,
    {
      periodKey: '2026-03',
      autoFillMissingAddress: true,
      autoExcludeInvalidPurchases: true,
      now: new Date(2026, 3, 10),
      ...options,
    },
  );
}

describe('a month with every kind of document', () => {
  // Built once and shared by the tests of this block, so none of them may change the rows or the
  // matrix.
  const { sales, purchases } = sheetsOf(VAT_MONTH);

  test('is what the portal takes', () => {
    // Two independent verdicts have to agree: what the checker reads out of the finished workbook,
    // and `ready`, which the builder derives from its own errors.
    expect(refusals('sales', sales.xlsx)).toEqual([]);
    expect(refusals('purchases', purchases.xlsx)).toEqual([]);
    expect([sales.validation.ready, purchases.validation.ready]).toEqual([true, true]);
  });

  test('comes to the same tax as the return', () => {
    // The return is computed from the same documents by other code. On the purchase side only the
    // deductible net is compared, because purchases that cannot be deducted are left out of the
    // sheet.
    const { outputVat, inputVat, salesNet, purchDeductibleNet } = computeVatForm10(VAT_MONTH, '2026-03');
    expect([sales.totals.vat, sales.totals.net]).toEqual([outputVat, salesNet]);
    expect([purchases.totals.vat, purchases.totals.net]).toEqual([inputVat, purchDeductibleNet]);
  });

  test.each([sales, purchases])('has the same cells in both files', ({ xlsx, csv }) => {
    // The CSV starts with one character that belongs to no cell, hence `slice(1)`. An apostrophe
    // goes only where an equals sign follows it, so the guarded `'=1+1` compares equal to `=1+1`
    // in the workbook, while other apostrophes stay. The workbook's numbers become strings because
    // a CSV has no types.
    const unguarded = parseCsvText(csv.slice(1)).map((row) => row.map((cell) => cell.replace(/^'(?==)/, '')));
    expect(unguarded).toEqual(readSheet(xlsx).map((row) => row.map(String)));
  });

  // Each case gives the side, the column counted from 0, the value put there and the checker's
  // reason. The two cases for column 5 differ in type as well as in digits: eight digits as text
  // fail as a registration, nine digits as a number fail because the cell should hold text.
  test.each<[Side, number, string | number, string]>([
    ['sales', 4, 'شركة, فرع', 'a comma or quote'],
    ['sales', 5, '12345678', 'registration'],
    ['sales', 5, 123456789, 'a text is a number'],
    ['sales', 7, '', 'address'],
    ['sales', 23, 114.01, 'total'],
    ['purchases', 3, 'P-1', 'number'],
    ['purchases', 10, '2026-03-01', 'date'],
    ['purchases', 16, 1000.02, 'discount'],
  ])('spoilt on purpose is refused: %s, column %i, %j', (side, column, value, reason) => {
    // Rows are copied before the change because the matrix is shared with the other tests. Index 2
    // is the first document, below the titles and the technical keys, and the checker calls it row
    // 3.
    const rows = { sales, purchases }[side].matrix.map((row) => [...row]);
    rows[2]![column] = value;
    const workbook = buildCustomWorkbook([{ rows, headerRows: 2 }]);
    // The whole list is compared, so the spoilt cell must cause exactly one refusal and the
    // untouched rows none.
    expect(refusals(side, workbook)).toEqual([`row 3: ${reason}`]);
  });
});

/**
 * A sale of 1000 with 140 of tax, so 14%, to a buyer without a number. Later fields win, which
 * lets a case state only what it is about.
 */
const sale = (fields: Partial<LedgerDocument> = {}) =>
  ledgerDocument({
    ...{ uuid: 'u1', internalId: 'F-1', dateIssued: '2026-03-05', receiverType: 'P' },
    ...{ netAmount: 1000, vatAmount: 140 },
    ...fields,
  });
/**
 * Turns the same base into a deductible purchase from a registered supplier; without overrides it
 * stays in the sheet.
 */
const purchase = (fields: Partial<LedgerDocument> = {}) =>
  sale({
    direction: 'purchase',
    vatDeductible: true,
    counterpartyRin: SUPPLIER,
    receiverType: 'B',
    ...fields,
  });

/**
 * When the only document was left out of both sheets this gives an empty object, which matches no
 * expected field, so the case fails instead of passing unnoticed.
 */
function firstRow(doc: LedgerDocument, options?: SapSheetOptions): Partial<SapUploadRow> {
  const { sales, purchases } = sheetsOf([doc], options);
  return sales.rows[0] ?? purchases.rows[0] ?? {};
}

// Only the fields that a case names are compared, but a named list must match in full: `rowErrors:
// []` means no errors at all. The rate follows from the amounts: 50 on 1000 is 5% and passes, 70
// on 1000 is 7% and brings a warning. A discount of 1000 on 2000 is folded into the amount, one of
// 100 on 1100 stays in its column. 22:30 UTC on 31 March is 00:30 on 1 April in Cairo, outside the
// period; the evening of 30 June falls into July, which the third quarter covers.
test.each<[string, LedgerDocument, Partial<SapUploadRow>, SapSheetOptions?]>([
  ['a buyer with a number', sale({ counterpartyRin: BUYER }), { docTyp: '1', custRegNo: BUYER }],
  ['a buyer without one', sale(), { docTyp: '5', custRegNo: '' }],
  ['a lost zero', sale({ counterpartyRin: '12345678' }), { docTyp: '1', custRegNo: SUPPLIER }],
  [
    'a national id',
    sale({ counterpartyNationalId: '02901011234567' }),
    { docTyp: '5', custRegNo: '', nationalId: '02901011234567' },
  ],
  [
    'an export',
    sale({ isExport: true, vatAmount: 0, receiverType: 'F', counterpartyRin: '12345678' }),
    { docTyp: '7', statType: '4', commType: '2', custRegNo: '', taxCat: 0, address: 'خارج مصر' },
  ],
  ['a company invoice for want of a number', sale({ sapDocTyp: '1' }), { docTyp: '5', rowErrors: [] }],
  [
    'the same where the owner insists',
    sale({ sapDocTyp: '1' }),
    { docTyp: '1', rowErrors: [expect.stringContaining('نوع المستند 1')] },
    { rowOverrides: { 'S|u1|1': { docTyp: '1' } } },
  ],
  [
    'a credit note that someone typed as an invoice',
    sale({ kind: 'credit', sapDocTyp: '1' }),
    { docTyp: '3', statType: '5', isCreditNote: true },
  ],
  ['a large discount', sale({ totalSales: 2000, totalDiscount: 1000 }), { totalAmount: 1000, discount: 0 }],
  ['a small one', sale({ totalSales: 1100, totalDiscount: 100 }), { totalAmount: 1100, discount: 100 }],
  ['another rate', sale({ vatAmount: 50 }), { taxCat: 5, taxVal: 50, rowWarnings: [] }],
  ['an odd rate', sale({ vatAmount: 70 }), { taxCat: 7, rowWarnings: [expect.stringContaining('(7%)')] }],
  [
    'an exemption by the owner',
    sale(),
    { commType: '7', taxCat: 0, taxVal: 0, total: 1000 },
    { rowOverrides: { 'S|u1|1': { commType: '7' } } },
  ],
  [
    'the next month in Cairo',
    sale({ dateIssued: '2026-03-31T22:30:00Z' }),
    { docDate: '01.04.2026', cairoYm: '2026-04', rowWarnings: [expect.stringContaining('(2026-04)')] },
  ],
  [
    'the same in its quarter',
    sale({ dateIssued: '2026-06-30T22:30:00Z' }),
    { rowWarnings: [] },
    { periodKey: '2026-Q3' },
  ],
  ['a typed address', purchase(), { address: 'المنصورة' }, { addrOverrides: { [SUPPLIER]: 'المنصورة' } }],
  [
    'a purchase without a number, where none is left out',
    purchase({ counterpartyRin: '' }),
    { rowErrors: ['الرقم الضريبي للمورد ناقص أو ليس 9 أرقام'] },
    { autoExcludeInvalidPurchases: false },
  ],
])('%s', (_, doc, row, options) => expect(firstRow(doc, options)).toMatchObject(row));

describe('purchases that the return cannot deduct', () => {
  // What the owner types for a supplier whose number was missing. With it the purchase returns to
  // the sheet, although the ledger still calls it not deductible.
  const custRegNo = { custRegNo: SUPPLIER, excluded: false };
  // An empty reason means that the purchase stays. `vatDeductible: false` alone does not remove a
  // row: one with a short number, whose lost zero can be restored, stays, and so does one without
  // tax. The e-receipt carries the owner's own number, which does not count as the supplier's.
  test.each<[string, Partial<LedgerDocument>, string, SapSheetOptions?]>([
    ['no number', { counterpartyRin: '' }, 'بدون رقم تسجيل'],
    ['a national id', { counterpartyRin: '', counterpartyNationalId: '29010112345678' }, 'بالرقم القومي'],
    ['so chosen by the owner', { source: 'manual', vatDeductible: false }, 'غير قابلة للخصم'],
    [
      'an e-receipt',
      { source: 'eta_receipt', vatDeductible: false, counterpartyRin: OWN_RIN },
      'بدون رقم تسجيل',
    ],
    [
      'a number typed since',
      { counterpartyRin: '', vatDeductible: false },
      '',
      { rowOverrides: { 'P|u1|3': custRegNo } },
    ],
    ['only a short number', { counterpartyRin: '12345678', vatDeductible: false }, ''],
    ['no tax at all', { vatAmount: 0, vatDeductible: false }, ''],
  ])('%s', (_, fields, reason, options) => {
    const { sales, purchases, excludedPurchases } = sheetsOf([purchase(fields)], options);
    expect(sales.rows).toEqual([]);
    expect(purchases.rows).toHaveLength(reason ? 0 : 1);
    // Every string includes the empty one, so for a purchase that stays the test relies on the
    // list itself being empty.
    expect(excludedPurchases.map((left) => left.reason.includes(reason))).toEqual(reason ? [true] : []);
  });
});

describe('earlier documents', () => {
  // Documents that only serve as a source of knowledge. They carry a name and an address, and each
  // case adds the number.
  const known = (fields: Partial<LedgerDocument>) =>
    toExporterDoc(sale({ counterpartyName: 'شركة الأمانة', receiverAddr: 'أسيوط', ...fields }), {
      ownRin: OWN_RIN,
    });
  // Another spelling of the same name. `normalizePartyLookupKey` folds the hamza and the final
  // letters and drops the full stop, so both spellings give one key.
  const unknown = sale({ uuid: 'u9', counterpartyName: 'شركه الامانه.' });

  test('tell a number and an address', () => {
    // `allDocs` feeds the lookup without adding rows. The number found also changes the document
    // type: a buyer without one would get type 5.
    const { sales } = sheetsOf([unknown], { allDocs: [known({ counterpartyRin: BUYER })] });
    expect(sales.rows[0]).toMatchObject({ docTyp: '1', custRegNo: BUYER, address: 'أسيوط' });
    expect(sales.validation.info).toMatchObject([{ code: 'AUTO_RIN_RECOVERED' }]);
  });

  // Guessing wrongly would report the sale under another taxpayer, so two numbers for one name
  // cancel each other. A placeholder name gives an empty lookup key, since it may stand for any
  // number of buyers.
  test.each([
    [
      'two numbers for one name',
      [known({ counterpartyRin: BUYER }), known({ counterpartyRin: SUPPLIER })],
      unknown,
    ],
    [
      'a number for any buyer in cash',
      [known({ counterpartyRin: BUYER, counterpartyName: 'عميل نقدي (إيصال)' })],
      sale({ counterpartyName: 'عميل نقدي (إيصال)' }),
    ],
  ])('tell nothing by %s', (_, allDocs, doc) => {
    expect(sheetsOf([doc], { allDocs }).sales.rows[0]).toMatchObject({ docTyp: '5', custRegNo: '' });
  });
});

test('one row for each of the portal’s keys, and none that the owner left out', () => {
  // `F-1` and `7-1` come to the same number in the sheet, and the supplier is the same, so the
  // portal would see one key twice. The third purchase has a number of its own and is missing only
  // because the owner excluded it.
  const docs = [
    purchase(),
    purchase({ uuid: 'u2', internalId: '7-1' }),
    purchase({ uuid: 'u3', internalId: '9' }),
  ];
  const { purchases } = sheetsOf(docs, { rowOverrides: { 'P|u3|3': { excluded: true } } });
  expect(purchases.rows.map(({ uuid }) => uuid)).toEqual(['u1']);
  // A dropped purchase is only a warning and leaves the sheet ready, unlike a dropped sale further
  // down. The list has one entry, so the owner's own exclusion is not reported.
  expect(purchases.validation).toMatchObject({
    ready: true,
    warnings: [{ code: 'NUMBER_NOT_UNIQUE', rowId: 'P|u2|3' }],
  });
});

test('a sale that is exported in part keeps its tax, and only that part has the codes of exports', () => {
  // Each line is worth 1000, so `rate * 10` is its tax: 14 gives 140.
  const line = (rate: number, subType: string) => ({
    ...{ desc: '', taxType: 'T1', subType, rate, disc: 0 },
    ...{ sales: 1000, net: 1000, tax: rate * 10, total: 1000 + rate * 10 },
  });
  const sale = ledgerDocument({
    ...{ uuid: 'm', internalId: 'M-1', dateIssued: '2026-03-05', counterpartyRin: BUYER },
    ...{ netAmount: 2000, vatAmount: 140, lines: [line(14, 'V009'), line(0, 'V001')] as never },
  });
  const { rows, totals, validation } = sheetsOf([sale]).sales;
  // The exported part of a mixed sale gets document type 8, where a sale exported whole gets 7.
  // The local part keeps the ordinary codes and the full 140 of tax; none of it is spread over the
  // export.
  expect(rows).toMatchObject([
    { docTyp: '1', statType: '3', commType: '1', netAmount: 1000, taxCat: 14, taxVal: 140 },
    { docTyp: '8', statType: '4', commType: '2', netAmount: 1000, taxVal: 0 },
  ]);
  expect([totals.vat, validation.ready]).toEqual([140, true]);
});

// The long numbers differ only in their 28th character, while `sanitizeSapInvoiceNo` cuts at 25,
// so both sales end up with one number. The second case starts out with equal numbers.
test.each([
  ['longer than the portal takes them', (uuid: string) => `SHOP-CAIRO-2026-03-INVOICE-${uuid}`],
  ['the same in two branches', () => '105'],
])('of sales whose numbers are %s one is missing, and named with its tax', (_, numberOf) => {
  const docs = ['1', '2'].map((uuid) =>
    sale({ uuid, internalId: numberOf(uuid), counterpartyRin: BUYER, netAmount: 5000, vatAmount: 700 }),
  );
  const { rows, validation } = sheetsOf(docs).sales;
  expect(rows).toHaveLength(1);
  // The first sale keeps its row and the second is reported. This is an error, not a warning,
  // because the sheet would declare 700.00 less output tax than is due; the message names that
  // amount.
  expect(validation).toMatchObject({
    ready: false,
    errors: [{ code: 'NUMBER_NOT_UNIQUE', rowId: 'S|2|1', msg: expect.stringContaining('700.00') }],
  });
  // One document that the books hold twice is nothing to worry about.
  expect(sheetsOf([docs[0]!, docs[0]!]).sales.validation.ready).toBe(true);
});

// The taxed part is worked back from the tax: 36 / 0.14 = 257.14, and the remaining 102.86 of 360
// goes to an untaxed row with code 7. For 14.01 the same division gives 100.07, more than the net
// of 100, so there is a single taxed row and the odd cent stays in its tax.
test.each([
  ['a grocery’s e-receipt', 36, 360, ['1 257.14 14 36 293.14', '7 102.86 0 0 102.86']],
  ['one that is taxed whole', 14.01, 100, ['1 100 14 14.01 114.01']],
  ['one without tax', 0, 100, ['7 100 0 0 100']],
])('%s fills the rows of its rates', (_, vatAmount, netAmount, expected) => {
  const { rows, validation } = sheetsOf([sale({ source: 'eta_receipt', vatAmount, netAmount })]).sales;
  expect(
    rows.map(({ commType, taxCat, taxVal, total, ...row }) =>
      [commType, row.netAmount, taxCat, taxVal, total].join(' '),
    ),
  ).toEqual(expected);
  // Taken whole, 36 on 360 would be 10%. Splitting comes without a warning about that rate.
  expect(validation.warnings).toEqual([]);
});

test.each([
  [4, 1],
  [5, 0],
])('on day %i of a month late suppliers are named %i times', (day, times) => {
  // With no documents the reminder is the only possible note, and it appears even when the sheet
  // is empty. Day 4 still counts, day 5 does not.
  expect(sheetsOf([], { now: new Date(2026, 3, day) }).purchases.validation.info).toHaveLength(times);
});

test('files are made when they are read, and once', () => {
  // Spying on the prototype catches every encoder, wherever it is created. The spy still calls the
  // real method, so the files are genuine.
  const encode = vi.spyOn(TextEncoder.prototype, 'encode');
  const sheets = sheetsOf(VAT_MONTH);
  expect(encode).not.toHaveBeenCalled();
  // Reading the archive makes all four files. It holds the sales workbook uncompressed, so it must
  // be longer than that workbook.
  expect(sheets.bundleZip.length).toBeGreaterThan(sheets.sales.xlsx.length);
  const calls = encode.mock.calls.length;
  // `toBe` compares identity: a second read has to return the same bytes, not an equal copy made
  // anew.
  expect(sheets.bundleZip).toBe(sheets.bundleZip);
  expect(encode).toHaveBeenCalledTimes(calls);
  encode.mockRestore();
});
