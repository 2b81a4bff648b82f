import { contentOf, type FileInvoice } from './invoices';
import type { RowProblem } from './messages';

/** A sheet of all sales beside those of the months has each invoice again; one that differs there is held. */
export function eachOnce(invoices: readonly FileInvoice[]): FileInvoice[] {
  const found = new Map<string, FileInvoice>();
  for (const invoice of invoices) {
    const { number, sheet, rows, problems } = invoice;
    // Rows without a number are held already.
    const key = number || JSON.stringify([sheet]);
    const first = found.get(key);
    if (!first) found.set(key, invoice);
    else if (textOf(first) === textOf(invoice))
      found.set(key, first.problems.length > 0 ? first : { ...first, problems });
    else {
      const differs: RowProblem = { row: rows[0]!, sheet, code: 'INVOICE_DIFFERS_ON_SHEETS' };
      found.set(key, { ...first, isCalledOff: false, problems: [...first.problems, differs] });
    }
  }
  return [...found.values()];
}

/** Whatever the order of its lines. */
function textOf(invoice: FileInvoice): string {
  const { lines, ...head } = contentOf(invoice);
  const texts = lines.map((line) => JSON.stringify(line)).sort((a, b) => (a < b ? -1 : 1));
  return JSON.stringify([head, invoice.isCalledOff, texts]);
}
