import type { NumberedRow } from '../../reader/csv';
import { fieldNamed } from './fields';
import { says } from './words';

/** The rows without lines such as "العميل: شركة النور", which name the buyer of those below them. */
export function withBuyersAbove(rows: readonly NumberedRow[]): NumberedRow[] {
  let buyer: NumberedRow['buyer'];
  const others: NumberedRow[] = [];
  for (const row of rows) {
    const said = buyerIn(row.cells, buyer);
    if (said) buyer = said;
    else others.push(buyer ? { ...row, buyer } : row);
  }
  return others;
}

/** Null for a row that says something else; the line below a buyer's name may have his number. */
function buyerIn(cells: readonly string[], above: NumberedRow['buyer']): NumberedRow['buyer'] | null {
  let filled = 0;
  for (const cell of cells) if (cell && ++filled > MOST_PARTS) return null;
  const parts = cells
    .flatMap((cell) => cell.split(BETWEEN))
    .map((part) => part.trim())
    .filter(Boolean);
  const [label = '', value = '', next = '', number = ''] = parts;
  const isPair = parts.length === 2;
  if (isPair && above && says(label, 'buyer_tax_id') && /\d/.test(value))
    return { ...above, buyer_tax_id: value };
  const isBuyer = fieldNamed(label) === 'buyer_name' && says(label, 'buyer_name') && /\p{L}/u.test(value);
  if (!isBuyer || !(isPair || (parts.length === MOST_PARTS && says(next, 'buyer_tax_id')))) return null;
  // A report that was made for all of them says so in the same place.
  return says(value, 'everybody') ? {} : { buyer_name: value, ...(number && { buyer_tax_id: number }) };
}

/** A name and a number, each with its label. */
const MOST_PARTS = 4;
const BETWEEN = /\s*:\s*|\s{2,}/;
