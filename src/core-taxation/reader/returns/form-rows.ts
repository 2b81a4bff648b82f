import { type Fields, isFields, listOf } from '../../../shared/records';
import { r2 } from '../../../tax-engine/cents';
import { trimmed } from '../../../tax-engine/reading';
import { parseSapNumber } from '../../position/values';

/** One row of a filed return's form, its values by the portal's field codes. */
export interface SapFormRow {
  idx: string;
  formId: string;
  tableForm: string;
  fields: Fields;
}

/** Reads the form's data in any of the portal's three layouts; nothing for what is none of them. */
export function extractSapFormRows(formData: unknown): SapFormRow[] {
  const parsed = typeof formData === 'string' ? parse(formData) : formData;
  if (isFields(parsed)) return [{ idx: '1', formId: trimmed(parsed.FORMID), tableForm: '', fields: parsed }];

  const rows: SapFormRow[] = [];
  for (const [index, entry] of listOf(parsed).entries()) {
    if (!isFields(entry)) continue;
    if (Array.isArray(entry.DATA))
      rows.push({
        idx: trimmed(entry.FIELDINDEX || index + 1),
        formId: trimmed(entry.FORMID),
        tableForm: trimmed(entry.TABLEFORM),
        fields: Object.fromEntries(entry.DATA.filter(isFields).flatMap(fieldOf)),
      });
    else if (fieldOf(entry).length > 0) {
      rows[0] ??= { idx: '1', formId: '', tableForm: '', fields: {} };
      Object.assign(rows[0].fields, Object.fromEntries(fieldOf(entry)));
    }
  }
  return rows;
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

function fieldOf(entry: Fields): [string, string][] {
  const name = trimmed(entry.FIELDNAME) || trimmed(entry.FieldName);
  return name ? [[name, trimmed(entry.FIELDVALUE)]] : [];
}

/** The first field that was filled in: "0.00" is, 0 isn't. */
export function firstFilled(...values: unknown[]): unknown {
  return values.find((value) => value !== undefined && value !== null && value !== '' && value !== 0);
}

/** The amount in the first of the fields that was filled in. */
export function amount(...values: unknown[]): number {
  return r2(parseSapNumber(firstFilled(...values)));
}
