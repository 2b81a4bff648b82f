/*
 * Builds each of the four exports and checks the cells that arrive in the finished files, not just
 * the values passed in. sheetsIn collects the cells of all sheets of a workbook by sheet name,
 * while readSheet and parseCsvText read the files back for comparison. The payroll and annual
 * tests run the real tax calculations first, so their expected amounts also change when the rates
 * behind them do.
 */
import { describe, expect, test } from 'vitest';
import { VAT_MONTH } from '../../../tests/fakes/vat-month';
import { readSheet } from '../../../tests/world/core-taxation/sheet-checker';
import { parseCsvText } from '../../connect/reader/csv';
import { computeAnnualFinancials } from '../../tax-engine/annual/annual-financials';
import { computePartyStatements } from '../../tax-engine/books/party-statements';
import { computeTrialBalance } from '../../tax-engine/books/trial-balance';
import { summarizePayroll } from '../../tax-engine/payroll';
import type { WhtIncludedEntry, WhtReportEntry } from '../../tax-engine/withholding/wht-form41';
import { buildAnnualPackageWorkbook } from './annual-package';
import { buildForm41Export } from './form41';
import { buildPayrollForm4Export } from './payroll-sheet';
import { buildSapAuditWorkbook } from './portal-audit';

/** The rows of every sheet, by the sheet's name. */
function sheetsIn(workbook: Uint8Array): Record<string, (string | undefined)[][]> {
  // Reads the bytes as plain text, which works only while the parts of the workbook are stored
  // uncompressed.
  const xml = Buffer.from(workbook).toString();
  const names = [...xml.matchAll(/<sheet name="([^"]*)"/g)].map(([, name]) => name!);
  // Text and number cells are both captured as strings, which is why amounts are expected as
  // '1000'. Names and sheets are paired by their order in the file.
  const rows = [...xml.matchAll(/<sheetData>(.*?)<\/sheetData>/gs)].map(([, data]) =>
    [...data!.matchAll(/<row .*?<\/row>/gs)].map(([row]) =>
      [...row.matchAll(/<[tv](?: [^>]*)?>(.*?)<\/[tv]>/gs)].map(([, cell]) => cell),
    ),
  );
  return Object.fromEntries(names.map((name, index) => [name, rows[index]!]));
}

describe('the withholding sheet', () => {
  // The defaults agree with each other, as 3% of 1000 is 30, so a case gets messages only for the
  // fields it overrides. The comma and quotes in the name exercise the cleaning of text.
  const entry = (fields: Partial<WhtIncludedEntry>) =>
    ({
      ...{ rin: '012-345-678', nationalId: '', name: 'مورد, "أول"', date: '2026-03-15', natureCode: '2' },
      ...{ deductType: '1', grossAmount: 0, netAmount: 1000, rate: 3, wht: 30, excluded: false },
      ...fields,
    }) as WhtReportEntry;

  test('numbers entries as the report does, and is the same in both files', () => {
    // The excluded entry sits in the middle to show that serial 2 is skipped, not reused. In the
    // third, a dash gives no digits and the negative amounts come out as 500 and 15.
    const entries = [
      entry({}),
      { excluded: true } as WhtReportEntry,
      entry({ rin: '—', nationalId: '02901011234567', deductType: '2', netAmount: -500, wht: -15 }),
    ];
    const { matrix, csv, xlsx, validation } = buildForm41Export({ quarterKey: '2026-Q1', entries });
    // The gross amounts of 0 show as 1000 and 500, taken from the net.
    expect(matrix.slice(1)).toMatchObject([
      [1, '012345678', '', '', '', 'مورد - أول', '', '15/03/2026', '2', '', 1000, '1', 1000, 3, 30],
      [3, '', '02901011234567', '', '', 'مورد - أول', '', '15/03/2026', '2', '', 500, '2', 500, 3, 15],
    ]);
    expect(readSheet(xlsx)).toEqual(matrix);
    // The slice drops the one character that precedes the first title. CSV holds only text, so the
    // matrix is turned into strings before comparing.
    expect(parseCsvText(csv.slice(1))).toEqual(matrix.map((row) => row.map(String)));
    expect(validation.ready).toBe(true);
  });

  // Each pair lies on either side of a limit: 300 warns and 300.01 does not; against a computed
  // 30, a tax of 30.06 warns and 30.05 does not. The last case passes only with the unrounded mean
  // rate.
  test.each([
    ['an entry without a usable id', { rin: '12345678' }, ['يتطلب رقم تسجيل'], []],
    ['one at the legal limit', { netAmount: 300, wht: 9 }, [], ['(300 ج.م)']],
    ['one above it', { netAmount: 300.01, wht: 9 }, [], []],
    ['another tax than the rate gives', { wht: 30.06 }, [], ['فرق حسابي']],
    ['one that rounding explains', { wht: 30.05 }, [], []],
    ['the mean of two rates', { netAmount: 10_001, wht: 137.77, rate: 13_777 / 10_001 }, [], []],
  ])('%s', (_, fields, errors, warnings) => {
    const { validation } = buildForm41Export({ entries: [entry(fields)] });
    // Compares whole lists, so an empty expectation also proves that no other message appeared.
    expect(validation.errors).toEqual(errors.map((text) => expect.stringContaining(text)));
    expect(validation.warnings).toEqual(warnings.map((text) => expect.stringContaining(text)));
  });
});

test('the payroll sheet holds the tax of a month, a quarter and a year', () => {
  // The empty name brings out the fallback word, and '00-12' shows that leading zeros survive when
  // the dash is dropped.
  const employee = {
    id: '1',
    name: '',
    nationalId: '02901011234567',
    insuranceNo: '00-12',
    grossMonthly: 9000,
  };
  // The summary can hold several rows for one employee, so the one that runs to the end of 2026 is
  // picked.
  const ofYear = summarizePayroll([employee]).rows.find(({ lastMonth }) => lastMonth === '2026-12')!;
  const tax = { ...ofYear, firstMonth: '', salaryTaxMonthly: 100.004 };
  // Three rows go in: one starting after the year, one without a first month, and one starting in
  // February. The first must vanish, which leaves two lines under the titles.
  const { csv, xlsx } = buildPayrollForm4Export(
    { rows: [{ ...tax, firstMonth: '2027-01' }, tax, { ...tax, firstMonth: '2026-02' }] },
    { quarter: '2026-Q1', year: '2026' },
  );
  const [, cells, later] = readSheet(xlsx) as unknown[][];
  // Starting in February leaves two months of the quarter, so the tax is 2 × 100.004, rounded to
  // 200.01. The shares are 11% and 18.75% of 9000.
  expect(later!.slice(4, 12)).toEqual([2, 9000, 9000, 990, 1687.5, 100, 200.01, 4559.5]);
  expect(cells!.slice(0, 6)).toEqual(['EMP-1', '02901011234567', '0012', 'موظف', 3, 9000]);
  // Three months of 100.004 round to 300.01. The 4974 for the year comes from settling the salary,
  // not from twelve times the monthly tax.
  expect(cells!.slice(9, 12)).toEqual([100, 300.01, 4974]);
  expect(parseCsvText(csv.slice(1))[1]).toEqual(cells!.map(String));
});

test.each([
  ['2026', ['أجر الاشتراك التأميني', 'حصة الموظف تأمينات (11%)', 'حصة الشركة تأمينات (18.75%)']],
  ['2027', ['أجر الاشتراك التأميني', 'حصة الموظف تأمينات (11.5%)', 'حصة الشركة تأمينات (19.25%)']],
  [
    '2029',
    ['أجر الاشتراك التأميني (بحدود 2027)', 'حصة الموظف تأمينات (11.5%)', 'حصة الشركة تأمينات (19.25%)'],
  ],
])('the payroll sheet of %s names the insurance that it was worked out with', (year, titles) => {
  // An empty payroll is enough, because the titles depend only on the year.
  const { csv } = buildPayrollForm4Export({}, { quarter: `${year}-Q4`, year });
  expect(parseCsvText(csv.slice(1))[0]!.slice(6, 9)).toEqual(titles);
});

test('the annual package holds the return and the books behind it', () => {
  const assets = [{ id: 'a', name: 'آلة', category: 'machinery', cost: 1000, purchaseDate: '2026-01-01' }];
  const annual = computeAnnualFinancials(VAT_MONTH, [], null, { year: 2026, assets });
  const balance = computeTrialBalance(VAT_MONTH, [], null, assets, [], { year: 2026 });
  const parties = computePartyStatements(VAT_MONTH, []);
  const workbook = buildAnnualPackageWorkbook(annual, balance, annual.depreciationSchedule, parties);
  // As an amount the year would show as 2026.00.
  expect(readSheet(workbook)[1]![1]).toBe('2026');
  // The sheets come back in workbook order, as object keys that are not integers keep the order of
  // insertion.
  const [form, accounts, depreciation, people] = Object.values(sheetsIn(workbook));
  expect(form).toHaveLength(17);
  expect(form![4]).toEqual(['صافي المبيعات', String(annual.netSales), '']);
  // Both total cells are compared with the debit total, so the check fails if debit and credit
  // differ.
  expect(accounts!.at(-1)).toEqual([
    '',
    'الإجمالي',
    'متوازن ✓',
    ...Array(2).fill(String(balance.totalDebit)),
    '0',
  ]);
  // The machine cost 1000 on the first day of the year: at 25% it loses 250, which leaves 750,
  // with no accelerated part.
  expect(depreciation![1]!.slice(3)).toEqual(['1000', '25', '0', '250', '750']);
  expect(people).toHaveLength(1 + parties.customers.length + parties.suppliers.length);
  expect(Object.values(sheetsIn(buildAnnualPackageWorkbook())).map((rows) => rows.length)).toEqual([
    1, 1, 1, 1,
  ]);
});

test('the audit of the core-taxation portal names states in words', () => {
  // Leaves out priorCredit, the totals and receiptDate, so the row must show zeros for the amounts
  // and fall back to the filing date.
  const filed = {
    periodKey: '2026-01',
    outputVat: 1400,
    inputVat: 600,
    netPayable: 800,
    filingDate: '2026-02-20',
  };
  const annual = { year: '2025', formCode: '106', profitMethod: 'gross_margin_307', grossProfitRatePct: 25 };
  const sheets = sheetsIn(
    buildSapAuditWorkbook({
      calibration: { annualHistory: [annual], vatHistory: [filed] },
      taxLiabilities: [{ description: 'ضريبة القيمة المضافة', startDate: '2020-01-01' }],
      periodMatrix: [{ formName: 'نموذج 10', state: 'in_progress' }, { state: 'filed' }],
      bundles: [{ isFiled: false, statusState: 'rejected' }],
      alerts: [{ severity: 'critical', message: 'مطلوب, الآن' }],
      contractAccounts: [{ contractAccountId: '0099', currentBalance: '12.5' }],
    }),
  );
  expect(Object.keys(sheets)).toHaveLength(7);
  expect(sheets['الأوعية-الضريبية']![1]).toEqual([
    'ضريبة القيمة المضافة',
    'ساري ومُفعّل',
    '2020-01-01',
    'مستمر',
  ]);
  // The annual return comes before the VAT return, whatever their dates.
  const [, yearly, monthly] = sheets['إقرارات-السنين-السابقة']!;
  expect(yearly!.slice(0, 4)).toEqual([
    'إقرار سنوي (دخل)',
    '2025',
    'نموذج 106',
    'نسبة مجمل ربح 25% (بند 307)',
  ]);
  expect(monthly!.slice(2)).toEqual([
    ...['VTF3', 'مخرجات 1400 − مدخلات 600 − دائن سابق 0', '0', '0', '800', '0', '2026-02-20', ''],
  ]);
  // The first period has a state that no word is listed for, so it must read as open.
  expect(sheets['مصفوفة-الفترات']!.slice(1).map((row) => row[3])).toEqual(['مفتوح', 'مغلق ومقدَّم ✓']);
  expect(sheets['سجل-نماذج-ساب']![1]![5]).toBe('مرفوض');
  expect(sheets['التنبيهات-والإخطارات']![1]!.slice(0, 5)).toEqual(['عاجل جداً', '', '', '', 'مطلوب - الآن']);
  // Without a description the account shows its identifier, still with the leading zeros, and a
  // balance stored as text is read as an amount.
  expect(sheets['الأرصدة-الضريبية']![1]).toEqual(['0099', '12.5', '0', '0', '0', 'EGP']);
  expect(sheets['المدفوعات-الفعلية']).toHaveLength(1);
});
