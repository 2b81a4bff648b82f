import type { NumberedRow } from '../reader/csv';
import { isBuyerNumber } from './columns/cells';
import { fieldNamed, fieldSpokenOf } from './columns/fields';
import type { Columns } from './file-row';

/** What a row says of its buyer in a line above it, or in a second column for numbers: persons often have their own. */
export function buyersElsewhere(
  columns: Columns,
  mapped: ReadonlySet<number>,
): (row: NumberedRow) => NumberedRow['buyer'] {
  const [nameIn, numberIn] = [columns.of(['buyer_name']), columns.of(['buyer_tax_id'])];
  const isForNumbers = (header: string) => (fieldNamed(header) ?? fieldSpokenOf(header)) === 'buyer_tax_id';
  const others = [...columns.headers.keys()].filter(
    (column) => numberIn >= 0 && !mapped.has(column) && isForNumbers(columns.headers[column]!),
  );
  return ({ cells, buyer }) => {
    if (cells[numberIn]) return undefined;
    const number = others.find((column) => isBuyerNumber(cells[column] ?? ''));
    if (number !== undefined) return { buyer_tax_id: cells[number] };
    return cells[nameIn] ? undefined : buyer;
  };
}
