import { digitsOf, westernDigits } from '../../shared/typed-figure';
import { amountMeaning } from './columns/amount-columns';
import { countryIn, holdsBuyerNumber } from './columns/cells';
import { areDates, cairoDay, dateReader, exchanged, mayBeExchanged } from './columns/dates';
import { type FileRow, ITEM, NUMBER } from './file-row';
import { fileRows } from './file-rows';
import { type FileLine, linesOf } from './lines';
import type { RowProblem, UploadMapping } from './messages';
import { compareTotals, type Evidence, type PriceReading } from './own-totals';
import type { ParsedFile } from './parsed-file';
import type { SoldRow } from './read-invoice';
import { withoutTotals } from './total-rows';

/** Each text is empty when the file has none. */
interface InvoiceHead {
  /** ISO 8601. */
  date: string;
  buyerName: string;
  buyerTaxId: string;
  buyerAddress: string;
  country: string;
}

/** An invoice as the rows of a file tell it; the owner's own item codes stand as they are. */
export interface FileInvoice extends InvoiceHead {
  /** Empty for a row that names none. */
  number: string;
  /** As the file stores it; earlier versions took the invoice in under this one. */
  storedNumber: string;
  /** Where the file has several. */
  sheet?: string;
  rows: number[];
  lines: FileLine[];
  problems: RowProblem[];
  /** The file says so of the whole invoice. */
  isCalledOff: boolean;
}

type GivenFile = Pick<ParsedFile, 'headers' | 'dataRows' | 'is1904'>;
type DayReader = (row: FileRow) => string | null;
type TaxTypeOf = (externalCode: string) => string;

/**
 * The invoices of a file. Where neither header nor owner tells whether its prices hold their tax, they don't,
 * unless its other columns agree with that better.
 */
export function invoicesOf(file: GivenFile, mapping: UploadMapping, taxTypeOf: TaxTypeOf): FileInvoice[] {
  const { unit_price, price } = mapping.fields;
  const said = amountMeaning(unit_price ?? price ?? '', false).tax ?? mapping.price_tax;
  const read = (withTax: boolean) =>
    readInvoices(file, mapping, taxTypeOf, { withTax, isSure: Boolean(said) });
  const asGiven = read(said === 'with');
  const faults = ({ invoices }: Reading) => invoices.flatMap(({ problems }) => problems).length;
  if (said || (asGiven.isProven && faults(asGiven) === 0)) return asGiven.invoices;
  // Read wholly anew: each way finds other faults, which the rows keep, and other columns to be totals.
  const others = read(true);
  const isBetter = faults(others) < faults(asGiven) || (others.isProven && !asGiven.isProven);
  return (others.isClear && isBetter ? others : asGiven).invoices;
}

interface Reading extends Evidence {
  invoices: FileInvoice[];
}

/** Gathers the rows into invoices, in the order in which each number first comes. */
function readInvoices(
  { headers, dataRows, is1904 }: GivenFile,
  mapping: UploadMapping,
  taxTypeOf: TaxTypeOf,
  { withTax, isSure }: PriceReading,
): Reading {
  const given = fileRows(headers, dataRows, mapping.fields);
  const sheets = [...new Set(given.map(({ sheet }) => sheet))];
  // Each has sums of its own.
  const rows = sheets.flatMap((name) => withoutTotals(given.filter(({ sheet }) => sheet === name)));
  const { lines, vatInPounds } = linesOf(rows, mapping, taxTypeOf, withTax);
  const prices = { withTax, isSure: isSure || vatInPounds };
  const readDay = dayReader(rows, is1904);
  const together = soldTogether(rows, lines);
  const { compared, isClear, isProven } = compareTotals(together, headers, mapping, prices);
  const invoices = together.map((sold, index) => {
    const { fault, isWhole } = compared[index]!;
    for (const { row } of sold)
      if (!row.number && !row.isJoined(...NUMBER) && (fault || !isWhole))
        row.fault(NUMBER, 'INVOICE_NO_MISSING');
    const invoice = invoiceOf(sold, readDay);
    const isSound = invoice.problems.length === 0 && !invoice.isCalledOff;
    return fault && isSound ? { ...invoice, problems: [fault] } : invoice;
  });
  return { invoices, isClear, isProven: isProven || vatInPounds };
}

/** How to read the dates of all rows; none that a program may have turned round. */
function dayReader(rows: readonly FileRow[], is1904?: boolean): DayReader {
  const read = dateReader(
    rows.map((row) => row.text('date')),
    is1904,
  );
  const days = rows.flatMap((row) => {
    const date = read(row.text('date'));
    return date ? [{ day: cairoDay(date), isInFigures: row.isDayInFigures }] : [];
  });
  if (!mayBeExchanged(days)) return (row) => read(row.text('date'));
  return (row) => {
    const date = read(row.text('date'));
    const day = date && cairoDay(date);
    return day && row.isDayInFigures && exchanged(day) !== day ? null : date;
  };
}

/** The rows of each invoice; one without a number may belong to the invoice above it, which isn't whole without it. */
function soldTogether(rows: readonly FileRow[], lines: readonly FileLine[]): SoldRow[][] {
  const groups = new Map<string, SoldRow[]>();
  const isByItem = isListByItem(rows);
  let above = '';
  for (const [index, row] of rows.entries()) {
    const isNewSheet = row.sheet !== rows[index - 1]?.sheet;
    above = row.number || (isNewSheet ? '' : above);
    // People type the letters of a number in both sizes, and its digits in both scripts.
    const key = JSON.stringify([row.sheet, westernDigits(above).toUpperCase()]);
    const group = groups.get(key) ?? [];
    groups.set(key, group);
    const before = rows[index - 1];
    const isApart = group.length > 0 && group.at(-1)!.row !== before && !isByItem;
    // Named buyers tell invoices apart themselves.
    const isAnyone = before?.text('buyer_name') === row.text('buyer_name');
    group.push({ row, line: lines[index]!, isApart: isApart && isAnyone });
  }
  return [...groups.values()];
}

/** Has the rows of each item together, and those of an invoice apart. */
function isListByItem(rows: readonly FileRow[]): boolean {
  const items = rows.map((row) => row.text(...ITEM[0]));
  const begun = items.filter((item, index) => item !== items[index - 1]).length;
  return begun === new Set(items).size && begun <= (items.length * 2) / 3;
}

/** What makes it this invoice. Older installations have it in their marks of what they took in. */
export function contentOf({ number, date, buyerName, buyerTaxId, country, lines }: FileInvoice) {
  return { number, date, buyerName, buyerTaxId, country, lines };
}

function invoiceOf(sold: readonly SoldRow[], readDay: DayReader): FileInvoice {
  const rows = sold.map(({ row }) => row);
  const isCalledOff = isWholeCalledOff(rows);
  const head = { date: '', buyerName: '', buyerTaxId: '', buyerAddress: '', country: '' };
  for (const row of rows) {
    readHead(head, row, readDay);
    if (row.calledOffIn !== null && !isCalledOff)
      row.faultIn(row.calledOffIn, NO_SALE, row.cells[row.calledOffIn]);
  }
  return {
    number: rows[0]!.number,
    storedNumber: rows[0]!.storedNumber,
    sheet: rows[0]!.sheet,
    rows: rows.map(({ row }) => row),
    ...head,
    lines: sold.map(({ line }) => line),
    problems: rows.flatMap(problemsOf),
    isCalledOff,
  };
}

/** A payment has neither quantity nor price: that it is no sale says it all. */
function problemsOf({ problems }: FileRow): RowProblem[] {
  const isNoSale = problems.filter(({ code }) => code === NO_SALE);
  return isNoSale.length > 0 ? isNoSale : problems;
}

/** Of an invoice that says it in its first row alone, as it does its date, the others are called off, too. */
function isWholeCalledOff(rows: readonly FileRow[]): boolean {
  const column = rows[0]?.calledOffIn ?? null;
  const goesOn = (row: FileRow) => row.cells[column!] === '' && row.text('date') === '';
  return column !== null && rows.every((row) => row.calledOffIn === column || goesOn(row));
}

/** What a row says of the buyer and the day; many sheets say it in an invoice's first row alone. */
function readHead(head: InvoiceHead, row: FileRow, readDay: DayReader): void {
  const orEmpty = (reader: (text: string) => string | null) => (text: string) => (text ? reader(text) : '');
  const dateFault = (text: string) => (areDates([text]) ? 'DATE_UNCLEAR' : 'DATE_INVALID');
  const dayOf = (text: string) => (text ? readDay(row) : '');
  const date = row.read(['date'], dayOf, '', dateFault);
  const country = row.read(['buyer_country'], orEmpty(countryIn), '', 'BUYER_COUNTRY_MISSING');
  const buyerName = row.text('buyer_name');
  const buyerTaxId = row.read(['buyer_tax_id'], wholeId, '', 'BUYER_TAX_ID_INVALID');
  const isSameId = buyerTaxId !== '' && idKey(buyerTaxId) === idKey(head.buyerTaxId);
  const differs = (held: string, given: string, key: (text: string) => string) =>
    held !== '' && given !== '' && key(held) !== key(given);
  if (`${buyerTaxId}${head.buyerTaxId}` === '' && holdsBuyerNumber(buyerName))
    row.fault(['buyer_name'], 'BUYER_TAX_ID_IN_NAME');
  if (differs(head.buyerTaxId, buyerTaxId, idKey)) row.fault(['buyer_tax_id'], MISMATCH);
  else if (!isSameId && differs(head.buyerName, buyerName, nameKey)) row.fault(['buyer_name'], MISMATCH);
  if (differs(head.date, date, cairoDay)) row.fault(['date'], NUMBER_REPEATS);
  if (differs(head.country, country, String)) row.fault(['buyer_country'], MISMATCH);
  head.date ||= date;
  head.country ||= country;
  head.buyerName ||= buyerName;
  head.buyerTaxId ||= buyerTaxId;
  head.buyerAddress ||= row.text('buyer_address');
}

const NO_SALE = 'ROW_IS_NO_SALE';
const MISMATCH = 'INVOICE_HEADER_MISMATCH';
const NUMBER_REPEATS = 'NUMBER_REPEATS';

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
