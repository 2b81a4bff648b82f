/*
 * Checks the readers of filed returns through their public functions, on small forms built in
 * place. The helpers turn plain records of field codes into the JSON text the readers accept, and
 * the expectations are partial matches, so fields such as the fetch time need no fixed value.
 */
import { expect, test } from 'vitest';
import { parseAnnualFormData } from './annual';
import { sanitizeSapFieldsForDisplay } from './display-fields';
import { extractSapFormRows } from './form-rows';
import { parseGenericTaxFormData } from './generic';
import { parseVat10FormData } from './vat10';

/**
 * Each record becomes one row whose DATA lists name and value pairs, the first of the accepted
 * layouts.
 */
const row = (fields: Record<string, string>) => ({
  DATA: Object.entries(fields).map(([FIELDNAME, FIELDVALUE]) => ({ FIELDNAME, FIELDVALUE })),
});
const form = (...rows: Record<string, string>[]) => JSON.stringify(rows.map(row));

// All three layouts must end as the same row, with " 1 " trimmed to "1".
test.each([
  ['rows', form({ A: ' 1 ' })],
  ['a flat list', JSON.stringify([{ FieldName: 'A', FIELDVALUE: '1' }])],
  ['one object', '{"A":"1"}'],
])('reads a form that comes as %s', (_name, text) => {
  expect(extractSapFormRows(text)).toMatchObject([{ idx: '1', fields: { A: '1' } }]);
});

// With a blank balance it is worked out: 1000 - 400 - 100 = 500 to pay. A stated "950.51-" wins
// over that and is negative, so nothing is payable and 950.51 is carried forward.
test.each([
  ['', [500, 500, 0]],
  ['950.51-', [-950.51, 0, 950.51]],
])(
  'a VAT return whose balance reads "%s"',
  (A_051_TSUM1_CDB, [netBalance, netPayable, creditCarryForward]) => {
    const fields = { A_047_TSUM1_VAT: '1000', A_048_TSUM1_PUR: '400', A_050_TSUM1_PRE_CR_BAL: '100-' };
    expect(parseVat10FormData(form({ ...fields, A_051_TSUM1_CDB }))).toMatchObject({
      priorCredit: 100,
      netBalance,
      netPayable,
      creditCarryForward,
    });
  },
);

// Both total labels match, with and without the article; the later row's 1,000.00 must beat the
// earlier 1. The export row is found by its own label and gives 300.
test('the sales of a VAT return stand in its last total row, those for export beside it', () => {
  const sales = (label: string, value: string) => ({ A_018_SAL_TAXRAT: label, A_024_SAL_TOTVAL: value });
  const text = form(
    sales('14%', '700'),
    sales('إجمالي', '1'),
    sales('صادرات بسعر صفر', '300'),
    sales('الإجمالي', '1,000.00'),
  );
  expect(parseVat10FormData(text)).toMatchObject({ salesTotal: 1000, salesExports: 300, salesExempt: 0 });
});

/**
 * Builds a row with a single item of one schedule. The cast is needed because the three shapes
 * have different keys.
 */
const item = (table: '5A' | '6A' | '3', number: number, value: number) =>
  ({
    '5A': { A_565_T101_5A_ITEM_E: `${number}`, A_566_T101_5A_DEC_Y_E: `${value}` },
    '6A': { A_571_T1016A_ITEM_E: `${number}`, A_572_T1016A_DEC_Y_E: `${value}` },
    '3': { A_550_ITEM_06_E: `${number}`, A_552_T101_3_DEC_YR_E: `${value}` },
  })[table] as unknown as Record<string, string>;

// The solidarity contribution in the first case is derived: 500,000 × 0.0025 = 1250. In "nothing
// left to pay", the stated 0 must not be replaced by the 900 due. In the last case "100-" is a
// credit of 100, and 900 - 100 = 800.
test.each<[string, Record<string, string>[], object]>([
  [
    'a deemed gross margin',
    [item('5A', 306, 500_000), item('5A', 307, 12)],
    {
      profitMethod: 'gross_margin_307',
      grossProfitRatePct: 12,
      grossRevenue: 500_000,
      solidarityContribution: 1250,
      detectedEntityType: 'natural_101',
    },
  ],
  ['a profession', [item('6A', 509, 90_000)], { profitMethod: 'prof_10pct_510', grossProfitRatePct: 90 }],
  [
    'sales less purchases',
    [item('5A', 301, 200_000), item('5A', 320, 50_000)],
    { profitMethod: 'sales_minus_purchases_301', grossProfitRatePct: 25, netProfit: 50_000 },
  ],
  ['nothing left to pay', [item('3', 113, 900), item('3', 122, 0)], { taxDue: 900, netPayable: 0 }],
  [
    'an earlier credit with a minus behind it',
    [item('3', 113, 900), { ...item('3', 114, 0), A_552_T101_3_DEC_YR_E: '100-' }],
    { priorCredit: 100, netPayable: 800 },
  ],
])('Form 101 with %s', (_name, rows, figures) => {
  // The items alone must lead to Form 101's reader; the type id given here fits the entity type
  // expected in the first case.
  expect(parseAnnualFormData(form(...rows), { formTypeId: 'PTF1' })).toMatchObject(figures);
});

test("a company's annual return is read by parts of its fields' names", () => {
  // The first row's profit is blank, so the second row's 10 must be found: the figures may stand
  // in different rows.
  const text = form(
    { A_1_TOT_REV: '100', A_2_NET_PROFIT: '' },
    { A_2_NET_PROFIT: '10', A_3_TAX_DUE: '2.25' },
  );
  const meta = { formTypeId: 'CTF6', formName: 'نموذج 106', periodKey: '2024' };
  expect(parseAnnualFormData(text, meta)).toMatchObject({
    year: '2024',
    formCode: '106',
    grossRevenue: 100,
    netProfit: 10,
    netPayable: 2.25,
  });
});

test('of any other return the largest figures count, none that is a year, a date or a name', () => {
  // For the base, 3,000 beats 2025, which counts as an amount because of its code. Two million is
  // too large for a count, so 14 remains. The rate of 99999 and the year in the note are left out.
  const text = form({
    A_1_TOT_VAL: '2025',
    A_2_TOT_VAL: '3,000',
    A_3_WHT_TAX: '30.5',
    A_4_ROW_CNT: '14',
    A_5_EMP_COUNT: '2000000',
    A_6_TOTAL_TAX_RATE: '99999',
    A_7_NOTE: '2025',
  });
  expect(parseGenericTaxFormData(text, { category: 'wht41' })).toMatchObject({
    kind: 'wht41',
    taxBase: 3000,
    netPayable: 30.5,
    itemCount: 14,
  });
});

test('shows no personal data and nothing that is empty', () => {
  // The name and signature go by their codes, "0.00" by its value; the signing date stays.
  const text = form({ A_TAXPAYER_NAME: 'منى', A_160_SIG_DAT: '20260106', A_SIG: 'x', B: '0.00', C: '7' });
  expect(sanitizeSapFieldsForDisplay(text)[0]?.fields).toEqual({ A_160_SIG_DAT: '20260106', C: '7' });
});
