/*
 * Checks a finished upload row and returns messages in Arabic, leaving the row itself unchanged.
 * errorsOf looks for empty mandatory fields and leaves the registration number to missingNumber,
 * while warningsOf compares the period, the apparent tax rate and the tax amount. An empty list
 * means that nothing was found.
 */
import { r2 } from '../../tax-engine/cents';
import { COMPANY_INVOICE, CUSTOMS_PERMIT } from './codes';
import { isRegistration } from './party-memory';
import { inTargetPeriod } from './period';
import type { SapUploadRow } from './row';

type CheckedRow = Omit<SapUploadRow, 'rowErrors' | 'rowWarnings'>;

/** What makes the portal refuse the sheet. Only the text about the address holds the word "العنوان". */
export function errorsOf(row: CheckedRow, hasNationalId: boolean): string[] {
  const errors = [
    !row.invNum && 'رقم الفاتورة فارغ',
    !row.address && 'العنوان الإلزامي فارغ (مطلوب في ساب بحد 55 حرف)',
    !row.docDate && 'تاريخ الفاتورة فارغ',
    !isRegistration(row.custRegNo) && missingNumber(row, hasNationalId),
  ];
  // A field that is present leaves false, and a number that isn't required leaves an empty string;
  // neither may appear as a message.
  return errors.filter((text) => text !== false && text !== '') as string[];
}

/**
 * A sale needs the number only as a company invoice, a purchase unless it is a customs permit. The
 * national ID changes the wording for a purchase but doesn't lift the error.
 */
function missingNumber({ direction, docTyp }: CheckedRow, hasNationalId: boolean): string {
  if (direction === 'sale')
    return docTyp === COMPANY_INVOICE
      ? 'نوع المستند 1 (شركة) يتطلب رقم تسجيل ضريبي 9 أرقام أو تغييره إلى 5 (مستهلك نهائي)'
      : '';
  if (docTyp === CUSTOMS_PERMIT) return '';
  return hasNationalId
    ? 'فاتورة مشتريات بالرقم القومي (B2C) — غير صالحة لخصم المدخلات في نموذج 10'
    : 'الرقم الضريبي للمورد ناقص أو ليس 9 أرقام';
}

/** What the accountant should look at; the portal takes the row. */
export function warningsOf(row: CheckedRow, period: string): string[] {
  const { cairoYm, netAmount, taxVal, taxCat } = row;
  const warnings: string[] = [];
  if (!inTargetPeriod(cairoYm, period))
    warnings.push(`تاريخ الفاتورة بتوقيت القاهرة (${cairoYm}) يقع خارج الفترة المختارة (${period})`);
  const rateWarning = row.isMixedSplit ? '' : unusualRate(netAmount, taxVal);
  if (rateWarning) warnings.push(rateWarning);
  const computed = r2((netAmount * taxCat) / 100);
  // At 14%, a net of 1000 gives 140, so a tax of 140.25 passes and 140.26 warns.
  if (taxCat > 0 && r2(Math.abs(computed - taxVal)) > 0.25)
    warnings.push(`فرق طفيف بين الضريبة المحسوبة (${computed}) وضريبة المستند (${taxVal})`);
  return warnings;
}

function unusualRate(net: number, tax: number): string {
  if (!(net > 0 && tax > 0)) return '';
  const rate = (tax / net) * 100;
  if (rate > 14.6) return `النسبة الظاهرية (${r2(rate)}%) أعلى من 14% — تحقق من فصل ضريبة T4 أو الجدول`;
  // Half a point either side of 5, 8 and 10 passes, as do 13 to 14.6 and anything up to 0.5. A tax
  // of 70 on 1000 is 7% and gets the warning.
  const isKnown = [5, 8, 10].some((known) => Math.abs(rate - known) <= 0.5);
  return rate > 0.5 && rate < 13 && !isKnown
    ? `النسبة الظاهرية (${r2(rate)}%) غير قياسية — يُحتمل وجود بنود مختلطة 14%+0% تحتاج تقسيم`
    : '';
}
