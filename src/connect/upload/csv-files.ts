import { buildCsvFromRows } from '../../shared/csv';
import { fieldsOf, listOf } from '../../shared/records';
import { faultText } from '../texts';

/** The files that the upload tab hands out; each line has its end. */
function csv(rows: readonly (readonly unknown[])[]): string {
  return `${buildCsvFromRows(rows)}\r\n`;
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
        .map((problem) => [
          number,
          problem.sheet,
          problem.row,
          problem.column,
          problem.code,
          faultText(problem),
        ]),
    );
  return csv([['invoice', 'sheet', 'row', 'column', 'code', 'message'], ...rows]);
}
