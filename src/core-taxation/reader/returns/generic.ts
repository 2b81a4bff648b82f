/*
 * Summarises a return for which no special reader exists by guessing from field codes. Every
 * positive figure that passes the exclusions is sorted by its code into counts, taxes or bases,
 * and the largest of each group becomes the item count, the payable and the tax base. Figures are
 * compared, not added.
 */
import { r2 } from '../../../tax-engine/cents';
import { trimmed } from '../../../tax-engine/reading';
import type { SapGenericSummary } from '../../position/form-summaries';
import { parseSapNumber } from '../../position/values';
import { extractSapFormRows } from './form-rows';
import type { ReturnMeta } from './return-meta';

/** Fields that hold no figure of the return: persons, places, dates, rates and codes. */
const NO_FIGURES =
  /NAM|ADDR|ADR|STREET|NEIGHBOR|STATION|GOVERN|HOUSE|EMAIL|BAS_EM|PHO|MOBILE|TEL|FAX|NID|NATIONAL_ID|TAX_REG|BAS_REG|NIF|SIG|POSTAL|PER_KEY|DEC_PERIOD|YEAR|DATE|RATE|PCT|PERC|CODE|TYPE|OFFICE|ACT_|BRANCH|ZIP|SERIAL|(DAT|ID|NO)$/i;
/**
 * These three lists are tried in the order counts, taxes, bases, and the first match decides.
 */
const COUNTS =
  /EMP_CNT|NO_EMP|NUM_EMP|EMP_NUM|TOTAL_EMP|TRANS_CNT|NO_OF|NUM_OF|ROW_CNT|DOC_CNT|EMP_COUNT|COUNT/i;
const TAXES =
  /TAX_DUE|TOT_TAX|TOTAL_TAX|NET_TAX|DUE_TAX|PAY_TAX|WHT_TAX|SAL_TAX|WAGE_TAX|TOT_DED|DED_TAX|TAX_AMT|TAX_VAL|PAYABLE|A_\d+.*TAX/i;
const BASES =
  /TOT_SAL|TOTAL_SAL|TOT_WAGE|GROSS_SAL|TOT_VAL|TOT_AMT|TOTAL_AMT|NET_AMT|TOT_INC|TAX_BASE|BASE_AMT|TRANS_VAL|TOT_EARN|TOT_PAY|REMUN|GROSS_AMT|SAL_TOT/i;

/** Any other periodic return: the largest of its taxes, bases and counts. */
export function parseGenericTaxFormData(formData: unknown, meta: ReturnMeta = {}): SapGenericSummary | null {
  const rows = extractSapFormRows(formData);
  const [first] = rows;
  if (!first) return null;
  const largest = { count: 0, tax: 0, base: 0 };
  let numericFieldCount = 0;
  for (const [code, value] of rows.flatMap(({ fields }) => Object.entries(fields))) {
    const text = trimmed(value);
    const figure = parseSapNumber(text);
    // "2025" under a code such as A_7_NOTE is taken for a year, but under A_1_TOT_VAL it stays an
    // amount.
    const isYear = /^(19|20)\d{2}$/.test(text) && !TAXES.test(code) && !BASES.test(code);
    // Exclusions beat the group lists: A_6_TOTAL_TAX_RATE names a tax, yet is skipped as a rate.
    if (NO_FIGURES.test(code) || figure <= 0 || isYear) continue;
    // Counted before grouping, so it includes figures that fit no group; it can be above 0 while
    // `hasParsedFigures` is false.
    numericFieldCount++;
    const group = groupOf(code, figure);
    if (group) largest[group] = Math.max(largest[group], figure);
  }
  const { count, tax, base } = largest;
  return {
    kind: meta.category || 'generic',
    bundleId: meta.bundleId ?? '',
    formTypeId: meta.formTypeId ?? '',
    formId: (first.formId || meta.formId || '').toUpperCase() || meta.formTypeId || '',
    formName: meta.formName ?? '',
    periodId: meta.periodId ?? '',
    periodKey: meta.periodKey ?? '',
    periodLabelAr: meta.periodLabelAr ?? '',
    filingDate: meta.receiptDate ?? '',
    taxBase: r2(base),
    netPayable: r2(tax),
    itemCount: count,
    hasParsedFigures: base > 0 || tax > 0 || count > 0,
    numericFieldCount,
    fetchedAt: Date.now(),
  };
}

function groupOf(code: string, figure: number): 'count' | 'tax' | 'base' | null {
  // A fraction or a number above a million is no count, but its code may still fit a tax or a
  // base.
  if (COUNTS.test(code) && Number.isInteger(figure) && figure <= 1_000_000) return 'count';
  if (TAXES.test(code)) return 'tax';
  return BASES.test(code) ? 'base' : null;
}
