import { fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { UPLOAD_FIELDS } from '../texts';

/** One field of the invoice beside the column that holds it. */
export interface MappingRow {
  field: string;
  label: string;
  required: boolean;
  /** The chosen column; empty for none. */
  header: string;
  /** Its first value. */
  sample: string;
  done: boolean;
  need: boolean;
  note: string;
}

/** The fields that a file is asked for, and which of them still need a column. */
export function mappingView(
  preview: unknown,
  fields: Readonly<Partial<Record<string, string>>>,
  vatDefault: boolean,
): { rows: MappingRow[]; missing: string[] } {
  const { columns, fields: asked } = fieldsOf(preview);
  const samples = new Map(
    listOf(columns)
      .map(fieldsOf)
      .map(({ header, sample }) => [header, asText(listOf(sample)[0])]),
  );
  const rows = UPLOAD_FIELDS.filter(({ field }) => Object.hasOwn(fieldsOf(asked), field)).map(
    ({ field, label, note = '' }) => {
      const header = fields[field] ?? '';
      const required = field === 'vat' || fieldsOf(fieldsOf(asked)[field]).required === true;
      const done = header !== '' || (field === 'vat' && vatDefault);
      const sample = samples.get(header) ?? '';
      return {
        field,
        label,
        required,
        header,
        // Enough to see that it is the right column; a person's number is nobody else's business.
        sample: field === 'buyer_tax_id' && sample.length > 3 ? `***${sample.slice(-3)}` : sample,
        done,
        need: required && !done,
        note,
      };
    },
  );
  return { rows, missing: rows.filter(({ need }) => need).map(({ field }) => field) };
}

/** What became of a file, in numbers. */
export function reportStats(summary: unknown) {
  const { invoices, rows, ready, needs_item_map, blocked } = fieldsOf(summary);
  const count = (value: unknown) => Number(value) || 0;
  return {
    invoices: count(invoices),
    rows: count(rows),
    ready: count(ready),
    needs: count(needs_item_map),
    blocked: count(blocked),
  };
}
