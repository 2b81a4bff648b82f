/*
 * Prepares a return's rows for showing by dropping fields, then whole rows. Personal fields are
 * recognised by their code alone, empty and zero ones by their trimmed value.
 */
import { trimmed } from '../../../tax-engine/reading';
import { extractSapFormRows, type SapFormRow } from './form-rows';

export type CleanFormRow = Omit<SapFormRow, 'tableForm'>;

/**
 * SIG is anchored at the end: A_SIG is dropped, while the signing date A_160_SIG_DAT stays.
 */
const PERSONAL =
  /NAM|ADDR|ADR|STREET|NEIGHBOR|STATION|GOVERN|HOUSE|EMAIL|BAS_EM|PHO|MOBILE|TEL|NID|NATIONAL_ID|TAX_REG|BAS_REG|NIF|SIG_NAM|SIG_NID|FI_NA|ACT_TAXPAYER|NAME_TAXPAYER|POSTAL|MAIN_|SIG$/i;
/**
 * Must match the whole value: "0.00" goes, "0.50" stays.
 */
const ZERO = /^(0+|0+[.,]0+|false)$/i;

/** A return's fields for showing: without persons, places and what is empty or zero. */
export function sanitizeSapFieldsForDisplay(formData: unknown): CleanFormRow[] {
  // Rows keep their `idx` from the form, so the numbers can have gaps once emptied rows are gone.
  return extractSapFormRows(formData)
    .map(({ idx, formId, fields }) => ({
      idx,
      formId,
      fields: Object.fromEntries(
        Object.entries(fields)
          .map(([code, value]): [string, string] => [code, trimmed(value)])
          .filter(([code, value]) => value !== '' && !ZERO.test(value) && !PERSONAL.test(code)),
      ),
    }))
    .filter(({ fields }) => Object.keys(fields).length > 0);
}
