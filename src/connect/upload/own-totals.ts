import type { RowFault } from '../../queue/problem-texts';
import { isForeignMoney } from '../reader/foreign-money';
import { amountMeaning } from './columns/amount-columns';
import { NO_RESULT } from './columns/cells';
import { areDates } from './columns/dates';
import { isOwed, type TotalMeaning, totalMeanings } from './columns/total-columns';
import { says, type Words } from './columns/words';
import type { RowProblem, UploadMapping } from './messages';
import { type ReadInvoice, readInvoice, type SoldRow, type Sum } from './read-invoice';

/** How the amounts of a file were taken. */
export interface PriceReading {
  withTax: boolean;
  /** The file or its owner says so; else only its other columns can tell. */
  isSure: boolean;
}

/** What the other columns of a file say of the way in which its prices were taken. */
export interface Evidence {
  /** By its figures or headers, and else only by its owner. */
  isClear: boolean;
  /** By figures that come to nothing in the other way. */
  isProven: boolean;
}

/** What they say of an invoice. */
interface Compared {
  fault: RowProblem | null;
  /** Its total stands beside the only row with a number, and is that of all of them. */
  isWhole: boolean;
}

/** A column that no field takes, and what it is the total of. */
interface OwnTotal {
  column: number;
  sum: Sum;
  /** What a total of its name mostly is. */
  usual: Sum;
  /** Its header or place also tells prices before tax from those with it. */
  isClear: boolean;
  isPaid?: boolean;
  /** One figure for the whole invoice, and not one for each of its rows. */
  isOfInvoice: boolean;
}

/** A column of what changes an invoice beside its rows. */
interface Extra {
  column: number;
  code: 'CHARGE_LEFT_OUT' | 'DISCOUNT_LEFT_OUT';
}

/** The columns that no field takes, as far as they say something of an invoice. */
interface OwnColumns {
  headers: readonly string[];
  totals: readonly OwnTotal[];
  extras: readonly Extra[];
  /** Where it was sold. */
  tills: readonly number[];
}

/**
 * Compares what was read with the columns that no field takes. One that comes to the same of all invoices is a total,
 * whatever it is called; one that comes to nothing is another matter, unless its header speaks of what is to be paid.
 */
export function compareTotals(
  invoices: readonly (readonly SoldRow[])[],
  headers: readonly string[],
  mapping: UploadMapping,
  { withTax, isSure }: PriceReading,
): Evidence & { compared: Compared[] } {
  const taken = Object.values(mapping.fields);
  const open = [...headers.keys()].filter((column) => !taken.includes(headers[column]));
  const named = (kind: Words) => open.filter((column) => says(headers[column]!, kind));
  const keptBack = [named('withheld'), named('paid')];
  const read = invoices.map((sold) => readInvoice(sold, withTax, keptBack));
  const meaningOf = totalMeanings(open, headers, mapping, isSure);
  const found = open.flatMap((column) => totalIn(column, headers[column]!, read, meaningOf(column)) ?? []);
  const inPounds = found.filter(({ column }) => !isForeignMoney(headers[column]!));
  const totals = inPounds.length > 0 ? inPounds : found;

  // The prices as they stand may be before tax or with it: only another figure tells.
  const asGiven: readonly Sum[] = ['listed', withTax ? 'gross' : 'net'];
  const isProven = totals.some(({ column, sum }) =>
    read.some((one) => one.isTaxed && one.comesTo(column, [sum]) && !one.comesTo(column, asGiven)),
  );
  // Where such a total is that of the prices, they hold the tax if they are whole piastres without it.
  const isRound =
    withTax && invoices.flat().every(({ line }) => Number(line.price.toFixed(2)) === line.price);
  const isClear = isSure || isProven || totals.some((total) => total.isClear || (total.isPaid && isRound));

  const own = { headers, totals, extras: extrasIn(open, headers, mapping), tills: named('till') };
  const compared = read.map((invoice) => ({
    fault: faultOf(invoice, own, isClear),
    isWhole: totals.some(({ column }) => standsForAll(column, invoice)),
  }));
  return { compared, isClear, isProven };
}

function totalIn(
  column: number,
  header: string,
  read: readonly ReadInvoice[],
  { sums, isClear, isPaid }: TotalMeaning,
): OwnTotal | null {
  const told = read.filter((invoice) => invoice.cellsIn(column).length > 0);
  const matches = sums.map((sum) => told.filter((invoice) => invoice.comesTo(column, [sum])).length);
  const most = Math.max(...matches);
  // What was paid is mostly the total, too, and rightly another amount where it isn't.
  const isSame = most === told.length || (most > 1 && most > told.length / 2 && !says(header, 'notOwed'));
  const filled = told.filter((invoice) => invoice.toldBy(column)[0] !== 0);
  const isAlike = isSame && filled.length >= read.length * NEARLY_ALL && !says(header, 'price', 'ofPiece');
  if (filled.length === 0 || !(isOwed(header) || isAlike)) return null;
  // "Due date" speaks of what is owed, too.
  const isRead = told.some((invoice) => invoice.toldBy(column).length > 0);
  if (!isRead && areDates(told.flatMap((invoice) => invoice.cellsIn(column)))) return null;
  return {
    column,
    sum: sums[matches.lastIndexOf(most)]!,
    usual: sums.at(-1)!,
    isClear,
    isPaid,
    isOfInvoice: says(header, 'ofInvoice') || read.some((invoice) => invoice.totalsIn(column) === 'whole'),
  };
}

const NEARLY_ALL = 0.9;

function faultOf(
  invoice: ReadInvoice,
  { headers, totals, extras, tills }: OwnColumns,
  isClear: boolean,
): RowProblem | null {
  const { row, sheet } = invoice.sold[0]!.row;
  const fault = (column: number, code: RowFault, more = {}): RowProblem => ({
    row,
    sheet,
    column: headers[column],
    code,
    ...more,
  });
  const till = tills.find((column) => new Set(invoice.cellsIn(column)).size > 1);
  if (till !== undefined) return fault(till, 'NUMBER_REPEATS');
  const given = totals.filter(({ column }) => invoice.cellsIn(column).length > 0);
  for (const { column, sum, usual, isOfInvoice } of given) {
    const cells = invoice.cellsIn(column);
    if (cells.some((cell) => NO_RESULT.test(cell))) return fault(column, 'CELL_WITHOUT_RESULT');
    if ([headers[column]!, ...cells].some(isForeignMoney)) return fault(column, 'CURRENCY_NOT_EGP');
    if (!invoice.comesTo(column, [sum])) {
      const read = Number(invoice.sums[usual].toFixed(2));
      const [in_file] = [...invoice.toldBy(column)].sort((a, b) => Math.abs(a - read) - Math.abs(b - read));
      return fault(column, 'TOTALS_DO_NOT_ADD_UP', { in_file, read });
    }
    if (isOfInvoice && invoice.totalsIn(column) === 'parts') return fault(column, 'NUMBER_REPEATS');
  }
  const isOne = given.some(({ column }) => invoice.totalsIn(column) === 'whole');
  const apart = invoice.sold.find(({ isApart }) => isApart);
  if (apart && !isOne) return { row: apart.row.row, sheet, code: 'NUMBER_REPEATS' };

  // What stands before the last total that is all of what was read is in it, or rightly isn't.
  const whole = given.findLast(({ column }) => invoice.comesTo(column, ['gross']))?.column ?? -1;
  const leftOut = extras.find((extra) => extra.column > whole && isLeftOut(extra, headers, invoice));
  if (leftOut) return fault(leftOut.column, leftOut.code);
  return given[0] && !isClear && invoice.isTaxed ? fault(given[0].column, 'PRICE_TAX_UNCLEAR') : null;
}

function extrasIn(open: readonly number[], headers: readonly string[], { fields }: UploadMapping): Extra[] {
  const isDiscounted = amountMeaning(fields.unit_price ?? fields.price ?? '', false).afterDiscount;
  return open.flatMap((column): Extra[] => {
    const header = headers[column]!;
    if (says(header, 'charge')) return [{ column, code: 'CHARGE_LEFT_OUT' }];
    const isDiscount = says(header, 'discount') && !says(header, 'bound', 'withheld');
    return isDiscount && !isDiscounted ? [{ column, code: 'DISCOUNT_LEFT_OUT' }] : [];
  });
}

function isLeftOut({ column, code }: Extra, headers: readonly string[], invoice: ReadInvoice): boolean {
  const isKnown =
    code === 'DISCOUNT_LEFT_OUT' && invoice.isDiscountIn(column, amountMeaning(headers[column]!, false));
  return (invoice.toldBy(column)[0] ?? 0) > 0 && !isKnown;
}

function standsForAll(column: number, { sold }: ReadInvoice): boolean {
  const hasNumber = ({ row }: SoldRow) => row.number !== '';
  return hasNumber(sold[0]!) && sold.every((one) => hasNumber(one) === Boolean(one.row.cells[column]));
}
