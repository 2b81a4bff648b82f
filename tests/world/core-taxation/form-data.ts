/*
 * Turns the figures of a filed return into the field list that the portal delivers for it. Amounts
 * come in as whole piastres and leave as text in pounds, under field names that depend on the kind
 * of return. The table of forms decides which form the fields are filed under.
 */
import type { FiledReturn } from './tax-account';
import { vatBalance } from './three-years';

/** The forms that a kind of return is made of; the first with a description holds its figures. */
export const FORMS: Record<FiledReturn['type'], { FormID: string; FormDescription: string }[]> = {
  VTF1: [
    { FormID: 'VTF2', FormDescription: '' },
    { FormID: 'VTF3', FormDescription: 'نموذج 10' },
  ],
  WH03: [{ FormID: 'WH03', FormDescription: 'نموذج 41' }],
  PYM1: [{ FormID: 'PYM1', FormDescription: '' }],
  PYA6: [{ FormID: 'PYA6', FormDescription: '' }],
  CTF6: [{ FormID: 'CTF6', FormDescription: 'نموذج 106' }],
  PTF1: [{ FormID: 'PTF1', FormDescription: 'نموذج 101' }],
};

/** 1234.50, and a minus behind the number. */
function pounds(piastres: number): string {
  // The sign is taken off first and put behind: -123450 becomes "1234.50-", and 0 stays "0.00".
  return (Math.abs(piastres) / 100).toFixed(2) + (piastres < 0 ? '-' : '');
}

/** A return's own fields as the portal gives them: JSON in a text. */
export function formDataOf({ type, figures }: FiledReturn): string {
  // A return without figures, such as a draft, still gives valid JSON: an empty list.
  if (!figures) return '[]';
  const { base, tax, purchases = 0, inputTax = 0, priorCredit = 0 } = figures;
  // The fields of all kinds are worked out on each call, and only then is one kind picked; so the
  // optional figures need their default of 0 even where a kind has no use for them.
  const byType: Record<FiledReturn['type'], Record<string, string>> = {
    VTF1: {
      A_018_SAL_TAXRAT: 'الإجمالي',
      A_020_SAL_GOODS: pounds(base),
      A_024_SAL_TOTVAL: pounds(base),
      A_038_INP_TOTVAL: pounds(purchases),
      A_047_TSUM1_VAT: pounds(tax),
      A_048_TSUM1_PUR: pounds(inputTax),
      A_050_TSUM1_PRE_CR_BAL: pounds(-priorCredit),
      A_051_TSUM1_CDB: pounds(vatBalance(figures)),
    },
    WH03: { A_010_TOT_VAL: pounds(base), A_011_TOT_TAX: pounds(tax), A_012_ROW_CNT: '14' },
    PYM1: { A_010_TOT_SAL: pounds(base), A_011_SAL_TAX: pounds(tax), A_012_EMP_CNT: '6' },
    PYA6: { A_010_TOT_SAL: pounds(base), A_011_SAL_TAX: pounds(tax), A_012_EMP_CNT: '6' },
    PTF1: {},
    CTF6: { A_101_SL_AN_B: pounds(base), A_120_NET_PROFIT: pounds(base / 10), A_130_TAX_DUE: pounds(tax) },
  };
  const fields = { A_001_TAXPAYER_NAME: 'شركة الدلتا', ...byType[type] };
  const DATA = Object.entries(fields).map(([FIELDNAME, FIELDVALUE]) => ({ FIELDNAME, FIELDVALUE }));
  // VTF1 gives VTF3, as its first form has an empty description. PYM1 has no described form and
  // falls back to its own type.
  const FORMID = FORMS[type].find(({ FormDescription }) => FormDescription)?.FormID ?? type;
  return JSON.stringify([{ FIELDINDEX: '1', FORMID, TABLEFORM: '', DATA }]);
}
