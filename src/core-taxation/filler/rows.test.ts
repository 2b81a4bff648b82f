/*
 * Checks the filler's rules on plain data, without a browser: what may be pressed, which rows a
 * document turns into, how its number is typed, and how wanted rows are matched with those already
 * in a table. Most cases run through planRows and compare its entries as short strings. One test
 * takes a whole month down two paths, the draft and the upload sheets, and demands the same rows
 * of both.
 */
import { expect, test } from 'vitest';
import { OWN_RIN, VAT_MONTH } from '../../../tests/fakes/vat-month';
import { toExporterDoc } from '../../exports/document/from-ledger';
import { buildSapDraft } from '../../exports/upload-sheets/draft';
import { buildSapUploadSheets } from '../../exports/upload-sheets/upload-sheets';
import { doublesOf, pairRows } from './pair-rows';
import { planRows } from './plan-rows';
import { rowEntry } from './row-entry';
import { assertSafeAction } from './safe-action';

// Each target sits in an array of its own, so an object reaches the test whole. The cases cover
// plain text, doubled or surrounding spaces, an id without text, and a title found only on the
// rendered element.
test.each<[unknown]>([
  ['تقديم الإقرار'],
  ['Submit'],
  ['press F5 now'],
  ['مركز  الرسائل'],
  [{ getId: () => '__xmlview2--idFormSubmit', getText: () => '' }],
  [{ id: '__button27', textContent: ' تقديم ' }],
  [{ getText: () => '', getDomRef: () => ({ title: 'Submit return' }) }],
])('nothing that submits is pressed: %o', (target) => {
  expect(() => assertSafeAction(target)).toThrow('BLOCKED_UNSAFE_ACTION');
});

// Guards against a check that is too strict: an empty label and the id ending in Save must pass.
test('what the filler has to press is allowed', () => {
  for (const label of [
    '',
    'حفظ المسودة',
    'اضافة مستند',
    'التحقق',
    'المبيعات',
    { id: '__xmlview2--idFormSave' },
  ])
    expect(assertSafeAction(label)).toBe(true);
});

const line = (net: number, rate: number, fields = {}) => ({ net, rate, taxType: 'T1', ...fields });
/**
 * Has the same net as the taxed line beside it, yet must add no row and change no amount.
 */
const withheld = { net: 100, rate: 1, taxType: 'T4' };

// An expected row reads as key, net, tax and total, the key being document type, number and
// commodity. A sale keeps N-1 as its number, while a purchase is left with the digit 1.
test.each([
  ['taxed', 'sales', [line(100, 14)], ['5|N-1|1 100 14 114']],
  [
    'taxed in part',
    'sales',
    [line(100, 14), line(50, 0), withheld],
    ['5|N-1|1 100 14 114', '5|N-1|7 50 0 50'],
  ],
  ['bought, taxed in part', 'purchases', [line(100, 14), line(50, 0)], ['1|1|3 100 14 114', '1|1|7 50 0 50']],
  ['free of tax', 'sales', [line(50, 0)], ['5|N-1|7 150 0 150']],
  ['exported', 'sales', [line(70, 0, { subType: 'V001' }), line(30, 14)], ['7|N-1|2 70 0 70']],
  ['bought abroad', 'purchases', [line(70, 0, { subType: 'V001' })], ['1|1|7 70 0 70']],
] as const)('a document that is %s fills its rows', (_name, mode, lines, expected) => {
  // Only the single line at 14 percent gets a document tax of 14 and a net of 100; the others get
  // 0 and 150. The 14 in a document taxed in part must therefore come from its line, 100 at 14
  // percent.
  const tax = lines.length === 1 && lines[0]?.rate === 14 ? 14 : 0;
  const net = lines.length === 1 && lines[0]?.rate === 14 ? 100 : 150;
  const { entries } = planRows(mode, [{ internalId: 'N-1', net, taxAmount: tax, netAmount: net, lines }], {});
  expect(
    entries.map(({ key, canonicalRow: row }) => `${key} ${row.netAmount} ${row.taxAmount} ${row.total}`),
  ).toEqual(expected);
});

test('a second row of one key stays out, and is known for another document unless it is the same', () => {
  const row = {
    DocTyp: 1,
    CommTyp: 3,
    InvoiceNo: '77',
    supplierName: 'أ',
    taxId: '200000001',
    netAmount: 10,
  };
  // All three share the key 1|77|3, which doesn't include the supplier. The first is entered; the
  // copy has the same identity, while the third differs in its tax number.
  const { entries, skipped } = planRows('purchases', [row, { ...row }, { ...row, taxId: '200000002' }], {});
  expect(entries).toHaveLength(1);
  expect(skipped.map(({ isAnother }) => isAnother)).toEqual([false, true]);
});

// The 30 letters show the limit of 25 in sales. Purchases keep leading zeros, and a number without
// digits stays as it is.
test.each([
  ['sales', 'A'.repeat(30), 'A'.repeat(25)],
  ['sales', 'SQ4-INV-EG-2025-123', '123'],
  ['purchases', 'INV-2024-00123', '00123'],
  ['purchases', 'ABC', 'ABC'],
] as const)('in %s the number %s is typed as %s', (mode, number, typed) => {
  expect(rowEntry(mode, { InvoiceNo: number }).canonicalRow.InvoiceNo).toBe(typed);
});

test('a month is entered as its upload sheets hold it, customs permits without a number of the sender among it', () => {
  const docs = VAT_MONTH.filter(({ vatDeductible, direction }) => vatDeductible || direction === 'sale').map(
    (doc) => toExporterDoc(doc, { ownRin: OWN_RIN }),
  );
  // Both paths get the same options. A sale left without an address would be reported as an issue
  // below.
  const options = { autoFillMissingAddress: true };
  const { salesRows, purchaseRows } = buildSapDraft(docs, OWN_RIN, options);
  const sheets = buildSapUploadSheets(docs, OWN_RIN, options);
  for (const [mode, rows] of [
    ['sales', salesRows],
    ['purchases', purchaseRows],
  ] as const) {
    const { entries, issues } = planRows(mode, rows, {});
    expect(issues).toEqual([]);
    // Joined into text, typed strings and the sheets' values compare alike. Order and count matter
    // too, so a row skipped as a duplicate would fail here.
    const typed = entries.map(({ combos, inputs }) => {
      const { invoiceNumber, regNo, unitPrice, netAmount, taxAmount } = Object.fromEntries(inputs);
      const codes = [combos.docTyp, combos.statTyp, combos.commTyp];
      return [...codes, invoiceNumber, regNo, unitPrice, netAmount, taxAmount].join(' ');
    });
    expect(typed).toEqual(
      sheets[mode].rows.map((row) =>
        [
          ...[row.docTyp, row.statType, row.commType, row.invNum, row.custRegNo],
          ...[row.unitPrice, row.netAmount, row.taxVal],
        ].join(' '),
      ),
    );
  }
});

test('a sale is found under its own type first, then under any other, and once more it is a double', () => {
  const row = (DocTyp: string, net: number) => ({ DocTyp, INVNUM: '7', CommTyp: '1', NET_AMM: net });
  const [toCompany, toConsumer, creditNote] = [row('1', 100), row('5', 100), row('3', 100)];
  const found = (wanted: object[], table: object[]) =>
    pairRows(wanted as never, table as never).pairs.map(({ standing }) => standing);
  expect(found([toCompany], [creditNote, toConsumer])).toEqual([toConsumer]);
  // Exact keys are matched for all wanted rows before looser ones. In a single pass the first row
  // would take the consumer's sale and leave the second without its own.
  expect(found([toCompany, toConsumer], [toConsumer])).toEqual([undefined, toConsumer]);
  expect(doublesOf([toCompany], [toCompany, creditNote, toConsumer])).toEqual([toConsumer]);
  // The same number with a net of 200 instead of 100, under another type, is no double.
  expect(doublesOf([toCompany], [toCompany, row('5', 200)])).toEqual([]);
});
