/*
 * Turns the entries of a withholding report into a sheet of fifteen columns, returned as a matrix
 * and as files, with a verdict on its completeness. buildForm41Export skips excluded entries, lets
 * rowOf normalise the others and then checks the normalised row, so the messages speak of what the
 * sheet shows. Errors make the validation not ready while warnings don't, and the files are built
 * in both cases. The titles, the key order in rowOf and AMOUNT_COLUMNS must agree on the position
 * of each column.
 */
import { digitsOf } from '../../shared/typed-figure';
import { percentOf, r2 } from '../../tax-engine/cents';
import {
  WHT_ROUNDING,
  WHT_THRESHOLD,
  type WhtForm41Report,
  type WhtIncludedEntry,
} from '../../tax-engine/withholding/wht-form41';
import { formatSapDate, type SapDateFormat } from '../upload-sheets/dates';
import { sanitizeSapText } from '../upload-sheets/texts';
import { type SheetFiles, withFiles } from '../workbook/sheet-files';

export const FORM41_HEADERS_AR = [
  'مسلسل',
  'رقم التسجيل الضريبي',
  'الرقم القومي',
  'رقم الملف الضريبي',
  'المأمورية المختصة',
  'اسم الممول / المورد',
  'العنوان',
  'تاريخ التعامل',
  'كود طبيعة التعامل',
  'طبيعة التعامل',
  'القيمة الإجمالية للتعامل',
  'نوع الخصم (1=خصم / 2=مردودات)',
  'القيمة الصافية للتعامل',
  'نسبة الخصم %',
  'المحصل تحت حساب الضريبة',
] as const;

/**
 * Positions count from zero: serial, gross, net, rate and tax withheld. The identifiers stay out
 * because a number such as 012345678 would lose its leading zero.
 */
const AMOUNT_COLUMNS = [0, 10, 12, 13, 14];

/** The quarter's withholding sheet. */
export interface Form41Export extends SheetFiles {
  quarterKey: string;
  matrix: (string | number)[][];
  validation: { ready: boolean; errors: string[]; warnings: string[] };
}

export function buildForm41Export(
  report: Partial<Pick<WhtForm41Report, 'quarterKey' | 'entries'>>,
  options: { dateFormat?: SapDateFormat; quarterKey?: string } = {},
): Form41Export {
  // The report's own quarter wins over the option. With neither, the key stays empty and only the
  // sheet name falls back to Q.
  const quarterKey = report.quarterKey || options.quarterKey || '';
  const matrix: Form41Export['matrix'] = [[...FORM41_HEADERS_AR]];
  const errors: string[] = [];
  const warnings: string[] = [];
  (report.entries ?? []).forEach((entry, index) => {
    if (entry.excluded) return;
    // The serial comes from the position in the report, excluded entries included: if the second
    // of three is excluded, the rows are numbered 1 and 3.
    const row = rowOf(entry, index + 1, options.dateFormat ?? 'DD/MM/YYYY');
    // Object.values yields the cells in the order in which rowOf writes its keys, so reordering
    // those keys moves columns.
    matrix.push(Object.values(row));
    const label = `صف #${row.serial} (${entry.name || SUPPLIER}): `;
    // One usable number is enough. rowOf has already blanked a number of the wrong length, so
    // eight digits count as none.
    if (!row.rin && !row.nationalId)
      errors.push(`${label}يتطلب رقم تسجيل ضريبي 9 أرقام أو رقم قومي 14 رقماً.`);
    if (row.net <= WHT_THRESHOLD)
      warnings.push(`${label}قيمة التعامل (${row.net} ج.م) لا تتجاوز الحد القانوني 300 ج.م (مادة 59).`);
    // Takes the entry's unrounded rate, as a mean of two rates may have many decimals: 137.77 on
    // 10001 is about 1.3776%, and 1.38% would give 138.01 and a false warning. The outer rounding
    // removes floating-point residue before the comparison.
    if (r2(Math.abs(percentOf(row.net, entry.rate) - row.withheld)) > WHT_ROUNDING)
      warnings.push(`${label}فرق حسابي بين الصافي×النسبة والمبلغ المخصوم.`);
  });
  return withFiles(
    { name: `نموذج-41-${quarterKey || 'Q'}`, rows: matrix, numericCols: AMOUNT_COLUMNS },
    { quarterKey, matrix, validation: { ready: errors.length === 0, errors, warnings } },
  );
}

const SUPPLIER = 'مورد';

/** Which of the two numbers that the portal knows people by this is; undefined for any other. */
export function numberKind(number: string): 'rin' | 'nationalId' | undefined {
  const { length } = digitsOf(number);
  if (length === 9) return 'rin';
  return length === 14 ? 'nationalId' : undefined;
}

/** The cells of an entry in the order of the columns; returns keep positive amounts. */
function rowOf(entry: WhtIncludedEntry, serial: number, dateFormat: SapDateFormat) {
  // A number counts only in its own field: fourteen digits entered as rin give an empty cell and
  // are not moved to nationalId.
  const numberOf = (kind: 'rin' | 'nationalId') =>
    numberKind(entry[kind]) === kind ? digitsOf(entry[kind]) : '';
  const net = Math.abs(r2(entry.netAmount));
  // With the signs gone, deductType alone marks a return. A gross amount of zero is replaced by
  // the net.
  return {
    serial,
    rin: numberOf('rin'),
    nationalId: numberOf('nationalId'),
    fileNo: sanitizeSapText(entry.fileNo, 25),
    taxOffice: sanitizeSapText(entry.taxOffice, 40),
    name: sanitizeSapText(entry.name || SUPPLIER, 80),
    address: sanitizeSapText(entry.address, 55),
    date: formatSapDate(entry.date, dateFormat),
    natureCode: String(entry.natureCode),
    nature: sanitizeSapText(entry.natureLabel, 60),
    gross: Math.abs(r2(entry.grossAmount)) || net,
    deductType: String(entry.deductType || '1'),
    net,
    rate: r2(entry.rate),
    withheld: Math.abs(r2(entry.wht)),
  };
}
