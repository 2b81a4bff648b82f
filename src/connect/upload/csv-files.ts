import { fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { problemText } from '../problem-texts';

/** The files that the upload tab hands out. Spreadsheets know by the first character that they are UTF-8. */
function csv(rows: readonly (readonly unknown[])[]): string {
  return `\ufeff${rows.map((row) => `${row.map(cell).join(',')}\r\n`).join('')}`;
}

function cell(value: unknown): string {
  const text = asText(value);
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

/** An example of two invoices, with the headers that every reader of uploads knows. */
export function templateCsv(): string {
  return csv(
    [
      'Invoice No,Date,Customer,Tax ID,SKU,Item,Qty,Price,VAT,Currency,Country',
      'INV-1001,2026-12-02,Al Reem Foods,123456782,SUN-OIL-1L,Sun oil 1L,24,62.50,14,EGP,EG',
      'INV-1001,2026-12-02,Al Reem Foods,123456782,RICE-5KG,Rice 5kg,10,180.00,14,EGP,EG',
      'INV-1002,2026-12-03,Nile Trading Co.,987654326,SUN-OIL-1L,Sun oil 1L,6,62.50,14,EGP,EG',
    ].map((line) => line.split(',')),
  );
}

/** The rows to mend, one line each. */
export function problemsCsv(invoices: unknown): string {
  const rows = listOf(invoices)
    .map(fieldsOf)
    .flatMap(({ number, row_problems }) =>
      listOf(row_problems)
        .map(fieldsOf)
        .map(({ row, column, code }) => [number, row, column, code, problemText(code)]),
    );
  return csv([['invoice', 'row', 'column', 'code', 'message'], ...rows]);
}
