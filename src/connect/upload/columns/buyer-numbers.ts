import { nationalIdIn } from '../../../documents/buyer';
import { digitsOf } from '../../../shared/typed-figure';
import type { NumberedRow } from '../../reader/csv';
import { autoDetectUploadFields } from './fields';
import { says } from './words';

/**
 * Which column holds which field. The buyers' numbers are known by their digits, whatever their column is called:
 * without them companies would become private persons.
 */
export function fieldsOfTable(
  headers: readonly string[],
  rows: readonly NumberedRow[],
): Partial<Record<string, string>> {
  const cellsOf = (header: string) => {
    const column = headers.indexOf(header);
    const cells = rows.map((row) => (row.cells[column] ?? '').trim().replace(/\.0+$/, ''));
    // Headers may stand again on each page.
    return cells.map((cell) => (cell === header ? '' : cell));
  };
  const numbers = headers.filter((header) => !namesOthers(header) && areBuyerNumbers(cellsOf(header)));
  const fields = autoDetectUploadFields(headers.filter((header) => !numbers.includes(header)));
  const names = fields.buyer_name ? cellsOf(fields.buyer_name) : [...rows.keys()].map(String);
  const found = fields.buyer_tax_id ?? numbers.find((header) => isOneForEach(names, cellsOf(header)));
  return found ? { ...fields, buyer_tax_id: found } : autoDetectUploadFields(headers);
}

function namesOthers(header: string): boolean {
  return says(header, 'contact', 'order', 'seller', 'ware', 'invoice_no', 'date');
}

function areBuyerNumbers(cells: readonly string[]): boolean {
  const filled = cells.filter(Boolean);
  const digits = [...new Set(filled.map(digitsOf))];
  // Numbers that are counted up begin alike.
  const areCounted = digits.length > 1 && new Set(digits.map((text) => text.slice(0, 5))).size === 1;
  // One that was mistyped is to be held, and not to hide the others.
  const sound = filled.filter(isBuyerNumber).length;
  return sound > 0 && sound >= filled.length * MOSTLY && !areCounted;
}

const MOSTLY = 0.8;

function isBuyerNumber(cell: string): boolean {
  return /^[\d٠-٩][\d٠-٩ /-]+$/.test(cell) && (digitsOf(cell).length === 9 || nationalIdIn(cell) !== '');
}

/** One number that all buyers have is the seller's. */
function isOneForEach(names: readonly string[], numbers: readonly string[]): boolean {
  const known = new Map<string, string>();
  for (const [row, name] of names.entries()) {
    const number = digitsOf(numbers[row]);
    if (!name || !number) continue;
    if ((known.get(name) ?? number) !== number) return false;
    known.set(name, number);
  }
  return known.size === 1 || new Set(known.values()).size > 1;
}
