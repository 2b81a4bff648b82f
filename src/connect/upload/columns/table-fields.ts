import { digitsOf } from '../../../shared/typed-figure';
import type { NumberedRow } from '../../reader/csv';
import { isBuyerNumber } from './cells';
import { autoDetectUploadFields, type UploadField } from './fields';
import { type Column, holdsOther, MOSTLY, quantityIn } from './quantity-column';
import { says } from './words';

/** Which column holds which field, and what only the owner can tell. */
interface TableFields {
  /** From a field to its header. */
  fields: Partial<Record<string, string>>;
  /** Fields that one of the unknown columns may hold. */
  unclear: UploadField[];
}

/** Enough rows to know a column by. */
const LOOKED_AT = 500;

/**
 * What the headers don't tell, the cells may: without its column of numbers a sheet's companies would become
 * private persons, and without that of quantities each line would sell one piece.
 */
export function fieldsOfTable(headers: readonly string[], rows: readonly NumberedRow[]): TableFields {
  const columns = headers.flatMap((header, column): Column[] => {
    const cells = rows.slice(0, LOOKED_AT).map((row) => (row.cells[column] ?? '').trim());
    // Headers may stand again on each page.
    return header ? [{ header, cells: cells.map((cell) => (cell === header ? '' : cell)) }] : [];
  });
  const numbers = columns.filter(areBuyerNumbers);
  const others = autoDetectUploadFields(
    headers.filter((header) => !numbers.some((column) => column.header === header)),
  );
  const buyers = columns.find(({ header }) => header === others.buyer_name);
  const ids = numbers.find(({ cells }) =>
    isOneForEach(buyers?.cells ?? cells.map((_, row) => `${row}`), cells.map(digitsOf)),
  );
  const fields = ids ? { ...others, buyer_tax_id: ids.header } : autoDetectUploadFields(headers);

  const unclear: UploadField[] = [];
  const columnOf = (field: UploadField) => columns.find(({ header }) => header === fields[field]);
  const free = columns.filter(
    (column) => !Object.values(fields).includes(column.header) && !numbers.includes(column),
  );
  for (const [field, header] of [
    ['buyer_name', fields.buyer_name ?? buyerNameIn(free, ids, columnOf)],
    ['qty', fields.qty ?? quantityIn(free, columns, columnOf('unit_price'))],
  ] as const)
    if (header === null) unclear.push(field);
    else if (header) fields[field] = header;
  return { fields, unclear };
}

function areBuyerNumbers({ header, cells }: Column): boolean {
  if (says(header, 'contact', 'order', 'seller', 'ware', 'invoice_no', 'date')) return false;
  const filled = cells.map((cell) => cell.replace(/\.0+$/, '')).filter(Boolean);
  const digits = [...new Set(filled.map(digitsOf))];
  // Numbers that are counted up begin alike.
  const areCounted = digits.length > 1 && new Set(digits.map((text) => text.slice(0, 5))).size === 1;
  // One that was mistyped is to be held, and not to hide the others.
  const sound = filled.filter(isBuyerNumber).length;
  return sound > 0 && sound >= filled.length * MOSTLY && !areCounted;
}

/** One that all have is the seller's. */
function isOneForEach(keys: readonly string[], values: readonly string[]): boolean {
  const known = new Map<string, string>();
  for (const [row, key] of keys.entries()) {
    const value = values[row];
    if (!key || !value) continue;
    if ((known.get(key) ?? value) !== value) return false;
    known.set(key, value);
  }
  return known.size === 1 || new Set(known.values()).size > 1;
}

/** The header of the buyers' names; null where it can't be told from others, and undefined for none. */
function buyerNameIn(
  free: readonly Column[],
  ids: Column | undefined,
  columnOf: (field: UploadField) => Column | undefined,
): string | null | undefined {
  const names = free.filter((column) => {
    const filled = column.cells.filter(Boolean);
    const inLetters = filled.filter((cell) => /\p{L}{2}/u.test(cell)).length;
    const areNames = inLetters > filled.length * MOSTLY && new Set(filled).size > 1;
    const invoices = columnOf('invoice_no') ?? column;
    return areNames && !holdsOther(column) && isOneForEach(invoices.cells, column.cells);
  });
  const numbers = ids?.cells.map(digitsOf) ?? [];
  const likely = names.filter(({ header, cells }) =>
    ids
      ? isOneForEach(numbers, cells) && isOneForEach(cells, numbers)
      : // It may else be that of the items.
        says(header, 'name') && columnOf('item_name') !== undefined,
  );
  return likely.length === 1 ? likely[0]!.header : names.length > 0 ? null : undefined;
}
