import { digitsOf } from '../../shared/typed-figure';
import { countryIn } from './cells';
import { cairoDay, dateReader } from './dates';
import { type FileRow, fileRows } from './file-row';
import { type FileLine, linesOf } from './lines';
import type { RowProblem, UploadMapping } from './messages';
import type { ParsedFile } from './parsed-file';
import { withoutTotals } from './total-rows';

/** An invoice as the rows of a file tell it; the owner's own item codes stand as they are. */
export interface FileInvoice {
  /** Empty for a row that names none. */
  number: string;
  rows: number[];
  /** ISO 8601; empty when the file has none. */
  date: string;
  buyerName: string;
  buyerTaxId: string;
  /** Empty when the file has none. */
  country: string;
  lines: FileLine[];
  problems: RowProblem[];
}

/** Gathers the rows into invoices, in the order in which each number first comes. */
export function invoicesOf(
  { headers, dataRows, is1904 }: Pick<ParsedFile, 'headers' | 'dataRows' | 'is1904'>,
  mapping: UploadMapping,
  taxTypeOf: (externalCode: string) => string,
): FileInvoice[] {
  const rows = withoutTotals([...fileRows(headers, dataRows, mapping.fields)]);
  const lines = linesOf(rows, mapping, taxTypeOf);
  const readDate = dateReader(
    rows.map((row) => row.text('date')),
    is1904,
  );
  const invoices = new Map<string, FileInvoice>();
  let above: FileInvoice | undefined;
  for (const [index, row] of rows.entries()) {
    const number = row.text('invoice_no', 'invoice_number');
    if (!number) row.fault(['invoice_no', 'invoice_number'], 'INVOICE_NO_MISSING');
    // A row without a number may belong to the invoice above it, which then isn't whole without it.
    const invoice = (number ? invoices.get(number) : above) ?? newInvoice(number);
    invoices.set(invoice.number, invoice);
    above = invoice;
    invoice.rows.push(row.row);
    invoice.lines.push(lines[index]!);
    readHead(invoice, row, readDate);
    invoice.problems.push(...row.problems);
  }
  return [...invoices.values()];
}

function newInvoice(number: string): FileInvoice {
  return { number, rows: [], date: '', buyerName: '', buyerTaxId: '', country: '', lines: [], problems: [] };
}

/** What a row says of the buyer and the day; many sheets say it in an invoice's first row alone. */
function readHead(invoice: FileInvoice, row: FileRow, readDate: (cell: string) => string | null): void {
  const orEmpty = (reader: (text: string) => string | null) => (text: string) => (text ? reader(text) : '');
  const date = row.read(['date'], orEmpty(readDate), '', 'DATE_INVALID');
  const country = row.read(['buyer_country'], orEmpty(countryIn), '', 'BUYER_COUNTRY_MISSING');
  const buyerName = row.text('buyer_name');
  const buyerTaxId = row.read(['buyer_tax_id'], wholeId, '', 'BUYER_TAX_ID_INVALID');
  const isSameId = buyerTaxId !== '' && idKey(buyerTaxId) === idKey(invoice.buyerTaxId);
  const differs = (held: string, given: string, key: (text: string) => string) =>
    held !== '' && given !== '' && key(held) !== key(given);
  if (differs(invoice.buyerTaxId, buyerTaxId, idKey)) row.fault(['buyer_tax_id'], MISMATCH);
  else if (!isSameId && differs(invoice.buyerName, buyerName, nameKey)) row.fault(['buyer_name'], MISMATCH);
  if (differs(invoice.date, date, cairoDay)) row.fault(['date'], MISMATCH);
  if (differs(invoice.country, country, String)) row.fault(['buyer_country'], MISMATCH);
  invoice.date ||= date;
  invoice.country ||= country;
  invoice.buyerName ||= buyerName;
  invoice.buyerTaxId ||= buyerTaxId;
}

const MISMATCH = 'INVOICE_HEADER_MISMATCH';

/** A number that was saved as a figure has a fraction, or has lost its last digits: "2.90010E+13". */
function wholeId(text: string): string | null {
  return /^[\d.,]+E[+-]?\d+$/i.test(text) ? null : text.replace(/^(\d+)\.0+$/, '$1');
}

function nameKey(name: string): string {
  return name.toLowerCase().replace(/\s+/g, ' ');
}

function idKey(id: string): string {
  return digitsOf(id) || nameKey(id);
}
