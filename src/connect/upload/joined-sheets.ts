import type { Sheet } from '../reader/xlsx';
import { isPriceWithTax } from './columns/amount-columns';
import { autoDetectUploadFields, OFFERED_FIELDS } from './columns/fields';
import { type Table, tableFrom, tableIn } from './columns/header-rows';
import { headerWords } from './columns/header-words';
import { titlesNoSales } from './columns/row-state';

/** All that a file has in tables of one kind, such as a sheet for each month. */
interface JoinedSheets extends Table {
  read: string[];
  /** Sheets with other columns, returns or purchases. */
  leftOut: string[];
}

interface NamedTable extends Table {
  name: string;
  /** Which of its headers names which field, alike for all spellings. */
  fields: ReadonlyMap<string, string>;
}

/** The sheets of a file, or why there are none to read. */
export function joinSheets(
  sheets: readonly Sheet[],
  fileName: string,
): JoinedSheets | 'EMPTY_FILE' | 'NO_SALES_IN_FILE' {
  const filled = sheets.filter(({ rows }) => rows.length > 0);
  const [first, ...others] = filled;
  if (!first) return 'EMPTY_FILE';
  const tables = filled.flatMap(({ name, rows }) => {
    const table = tableIn(rows);
    return table ? [{ name, ...table, fields: fieldsOf(table.headers) }] : [];
  });
  const names = filled.map(({ name }) => name);
  if (tables.length === 0) return { ...tableFrom(first.rows), read: [first.name], leftOut: names.slice(1) };
  const sales = tables.filter(
    ({ name, titles }) => ![name, ...titles, others.length > 0 ? '' : fileName].some(titlesNoSales),
  );
  if (sales.length === 0) return 'NO_SALES_IN_FILE';
  // A list of the invoices often stands before the sheet of what they sell.
  const main = sales.reduce((best, table) => (table.fields.size > best.fields.size ? table : best));
  const alike = sales.filter((table) => table === main || isAlike(table, main));
  const read = alike.map(({ name }) => name);
  const leftOut = names.filter((name) => !read.includes(name));
  return { ...(alike.length > 1 ? joined(alike) : main), read, leftOut };
}

function fieldsOf(headers: readonly string[]): ReadonlyMap<string, string> {
  // A price with its tax is for the owner to choose, and makes a table one of sales all the same.
  const found = { unit_price: headers.find(isPriceWithTax), ...autoDetectUploadFields(headers) };
  return new Map(
    Object.entries(found).flatMap(([field, header]) => (header ? [[field, nameKey(header)]] : [])),
  );
}

const nameKey = (header: string) => headerWords(header).join(' ');

/** Months may differ in a column for remarks or discounts, but not in what every invoice has. */
function isAlike(table: NamedTable, main: NamedTable): boolean {
  const isSame = (field: string) => table.fields.get(field) === main.fields.get(field);
  const isMissing = (field: string) => !(table.fields.has(field) && main.fields.has(field));
  const hasAllOf = (one: NamedTable, other: NamedTable) => {
    const names = one.headers.map(nameKey);
    return other.headers.every((header) => header === '' || names.includes(nameKey(header)));
  };
  return (
    (hasAllOf(table, main) && hasAllOf(main, table)) ||
    (main.fields.has('invoice_no') &&
      main.fields.has('unit_price') &&
      Object.entries(OFFERED_FIELDS).every(
        ([field, { required }]) => isSame(field) || (!required && isMissing(field)),
      ))
  );
}

/** One table with the columns of all; the order in which a sheet has them doesn't matter. */
function joined(tables: readonly NamedTable[]): Table {
  const headers: string[] = [];
  const columns = new Map<string, number>();
  const rows = tables.flatMap(({ name: sheet, headers: own, rows }) => {
    const places = own.map((header, column) => {
      const before = own.slice(0, column).filter((other) => nameKey(other) === nameKey(header)).length;
      const key = `${nameKey(header)}\n${header ? before : column}`;
      const place = columns.get(key) ?? headers.push(header) - 1;
      columns.set(key, place);
      return place;
    });
    return rows.map((row) => {
      const placed: string[] = [];
      for (const [column, place] of places.entries()) placed[place] = row.cells[column] ?? '';
      return {
        ...row,
        sheet,
        cells: placed,
        joined: row.joined && new Set([...row.joined].map((column) => places[column]!)),
        daysInFigures: row.daysInFigures && new Set([...row.daysInFigures].map((column) => places[column]!)),
        shown: row.shown && new Map([...row.shown].map(([column, text]) => [places[column]!, text])),
      };
    });
  });
  return {
    headers,
    rows: rows.map((row) => ({ ...row, cells: headers.map((_, column) => row.cells[column] ?? '') })),
  };
}
