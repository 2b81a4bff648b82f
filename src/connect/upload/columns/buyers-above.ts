import type { NumberedRow } from '../../reader/csv';
import { fieldNamed } from './fields';
import { says } from './words';

/** The rows without lines such as "العميل: شركة النور", which name the buyer of those below them. */
export function withBuyersAbove(rows: readonly NumberedRow[]): NumberedRow[] {
  let buyer: NumberedRow['buyer'];
  return rows.flatMap((row) => {
    const said = buyerIn(row.cells, buyer);
    if (said) buyer = said;
    else return [buyer ? { ...row, buyer } : row];
    return [];
  });
}

/** Null for a row that says something else; the line below a buyer's name may have his number. */
function buyerIn(cells: readonly string[], above: NumberedRow['buyer']): NumberedRow['buyer'] | null {
  const filled = cells.filter(Boolean);
  if (filled.length > MOST_PARTS) return null;
  const parts = filled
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
