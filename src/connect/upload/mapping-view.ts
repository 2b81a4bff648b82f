import { fieldsOf, listOf, numberOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { UPLOAD_FIELDS } from '../texts';
import { amountMeaning } from './columns/amount-columns';

/** One field of the invoice beside the column that holds it. */
export interface MappingRow {
  field: string;
  label: string;
  required: boolean;
  /** The owner has to say so where the file has none. */
  mayLack: boolean;
  /** The chosen column; empty for none. */
  header: string;
  /** Its first value. */
  sample: string;
  done: boolean;
  need: boolean;
  note: string;
  /** How the amounts of the chosen column are taken, where its header says that they are special. */
  reading: string;
  /** The column's header leaves open whether its prices hold their tax. */
  asksPriceTax: boolean;
}

/** The fields that a file is asked for, and which of them still need a column. */
export function mappingView(
  preview: unknown,
  fields: Readonly<Partial<Record<string, string>>>,
  vatDefault: boolean,
): { rows: MappingRow[]; missing: string[] } {
  const { columns, fields: asked, by_header, untaxed } = fieldsOf(preview);
  const samples = new Map(
    listOf(columns)
      .map(fieldsOf)
      .map(({ header, sample }) => [header, asText(listOf(sample)[0])]),
  );
  const hasTax = untaxed !== true || Boolean(fields.vat);
  const rows = UPLOAD_FIELDS.filter(({ field }) => Object.hasOwn(fieldsOf(asked), field)).map(
    ({ field, label, note = '' }) => {
      const header = fields[field] ?? '';
      const { required: isAsked, may_lack } = fieldsOf(fieldsOf(asked)[field]);
      const required = field === 'vat' ? untaxed !== true || may_lack === true : isAsked === true;
      const done = header !== '' || (field === 'vat' && vatDefault);
      const sample = samples.get(header) ?? '';
      return {
        field,
        label,
        required,
        mayLack: may_lack === true,
        header,
        // Enough to see that it is the right column; a person's number is nobody else's business.
        sample: field === 'buyer_tax_id' && sample.length > 3 ? `***${sample.slice(-3)}` : sample,
        done,
        need: required && !done,
        note,
        reading: by_header === true ? readingText(field, header, samples.has(fields.qty)) : '',
        asksPriceTax:
          hasTax &&
          by_header === true &&
          field === 'unit_price' &&
          done &&
          amountMeaning(header, false).tax === null,
      };
    },
  );
  return { rows, missing: rows.filter(({ need }) => need).map(({ field }) => field) };
}

function readingText(field: string, header: string, hasQuantity: boolean): string {
  const { ofLine, tax, isRate, ofPiece, afterDiscount } = amountMeaning(header, hasQuantity);
  if (field === 'discount') return isRate ? 'هنحسبه نسبة مئوية من السعر' : ofPiece ? 'هنخصمه من كل وحدة' : '';
  if (field !== 'unit_price') return '';
  return [
    ofLine ? 'ده إجمالي السطر، هنقسمه على الكمية' : '',
    tax === 'with' ? 'السعر شامل الضريبة، هنفصلها منه' : '',
    afterDiscount ? 'الخصم متشال منه، مش هنخصمه تاني' : '',
  ]
    .filter(Boolean)
    .join(' · ');
}

/** What became of a file, in numbers. */
export function reportStats(summary: unknown) {
  const { invoices, rows, ready, needs_item_map, blocked, called_off } = fieldsOf(summary);
  const count = (value: unknown) => Number(value) || 0;
  return {
    invoices: count(invoices),
    rows: count(rows),
    ready: count(ready),
    needs: count(needs_item_map),
    blocked: count(blocked),
    calledOff: count(called_off),
  };
}

/**
 * What was read of a file, for its owner to compare with what he knows of it. Held invoices may have been read wrongly;
 * the account server tells neither days nor buyers.
 */
export function whatWasRead(invoices: unknown) {
  const read = listOf(invoices)
    .map(fieldsOf)
    .filter(({ status }) => status !== 'blocked' && status !== 'called_off');
  const days = read
    .map(({ day }) => asText(day))
    .filter(Boolean)
    .sort();
  const companies = read.map(({ buyer_tax_id }) => asText(buyer_tax_id)).filter((id) => id.length === 9);
  return {
    invoices: read.length,
    total: read.reduce((sum, { total }) => sum + (numberOf(total) ?? 0), 0),
    from: days[0] ?? '',
    to: days.at(-1) ?? '',
    companies: new Set(companies).size,
  };
}
