import { countryIn, dateIn, figureIn, isPounds } from './cells';
import { type FileRow, fileRows } from './file-row';
import type { RowProblem, UploadMapping } from './messages';
import type { ParsedFile } from './parsed-file';
import { vatReader } from './vat-column';

/** An invoice as the rows of a file tell it; the owner's own item codes stand as they are. */
export interface FileInvoice {
  number: string;
  rows: number[];
  /** ISO 8601; empty when the file has none. */
  date: string;
  buyerName: string;
  buyerTaxId: string;
  country: string;
  lines: FileLine[];
  problems: RowProblem[];
}

export interface FileLine {
  description: string;
  externalCode: string;
  quantity: number;
  price: number;
  discount: number;
  /** Percent. */
  vatRate: number;
}

/**
 * Gathers the rows into invoices, in the order in which each number first comes. `taxTypeOf` tells which
 * tax the rates of an item are of.
 */
export function invoicesOf(
  { headers, dataRows }: Pick<ParsedFile, 'headers' | 'dataRows'>,
  { fields, vat_default }: UploadMapping,
  taxTypeOf: (externalCode: string) => string,
): FileInvoice[] {
  const rows = [...fileRows(headers, dataRows, fields)].map((row) => ({ row, line: lineOf(row) }));
  const taxedCell = ({ row, line }: (typeof rows)[number]) => ({
    cell: row.text('vat'),
    net: line.quantity * line.price - line.discount,
  });
  const readVat = vatReader(rows.map(taxedCell));
  const invoices = new Map<string, FileInvoice>();
  for (const read of rows) {
    const { row, line } = read;
    const isVat = taxTypeOf(line.externalCode) === 'T1';
    const vatRate = row.read(
      ['vat'],
      () => readVat(taxedCell(read), isVat),
      vat_default ? 14 : 0,
      'VAT_RATE_INVALID',
    );
    const number = row.text('invoice_no', 'invoice_number') || `ROW-${row.row}`;
    const invoice = invoices.get(number) ?? headOf(number, row);
    invoices.set(number, invoice);
    invoice.lines.push({ ...line, vatRate });
    invoice.rows.push(row.row);
    invoice.problems.push(...row.problems);
  }
  return [...invoices.values()];
}

/** The first row of an invoice decides what it says of the buyer and the day. */
function headOf(number: string, row: FileRow): FileInvoice {
  return {
    number,
    rows: [],
    date: row.read(['date'], dateIn, '', 'DATE_INVALID'),
    buyerName: row.text('buyer_name') || 'عميل',
    buyerTaxId: row.text('buyer_tax_id'),
    country: row.read(['buyer_country'], countryIn, 'EG', 'BUYER_COUNTRY_MISSING'),
    lines: [],
    problems: [],
  };
}

function lineOf(row: FileRow): Omit<FileLine, 'vatRate'> {
  const quantity = row.read(['qty'], above0, 1, 'BAD_QTY');
  const price = row.read(['unit_price', 'price'], from0, 0, 'BAD_PRICE');
  const upToSales = (text: string) => {
    const discount = from0(text);
    return discount !== null && discount <= quantity * price ? discount : null;
  };
  row.read(['currency'], (text) => isPounds(text) || null, true, 'CURRENCY_NOT_EGP');
  const externalCode = row.text('item_code', 'sku', 'item_name', 'item', 'description') || `ITEM-${row.row}`;
  return {
    description: row.text('item_name', 'item', 'description') || externalCode,
    externalCode,
    quantity,
    price,
    discount: row.read(['discount'], upToSales, 0, 'DISCOUNT_INVALID'),
  };
}

function above0(text: string): number | null {
  const figure = figureIn(text);
  return figure !== null && figure > 0 ? figure : null;
}

function from0(text: string): number | null {
  const figure = figureIn(text);
  return figure !== null && figure >= 0 ? figure : null;
}
