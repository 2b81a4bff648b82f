import type { NumberedRow } from '../reader/csv';
import { isForeignMoney } from '../reader/foreign-money';
import { figureIn, NO_RESULT } from './columns/cells';
import { stateReader } from './columns/row-state';
import { says } from './columns/words';
import { type Columns, type FileRow, ITEM } from './file-row';

/** Notes what the cells of a row say of it: called off, no sale, in other money, or without a result. */
export function cellJudge(
  columns: Columns,
  rows: readonly NumberedRow[],
  mapped: ReadonlySet<number>,
): (row: FileRow) => void {
  const items = ITEM.map((names) => columns.of(names));
  const readers = columns.headers.map((header, column) => {
    const isMapped = mapped.has(column);
    const cells = () => rows.map((row) => row.cells[column] ?? '');
    // Also where no field takes it, as of two columns for it.
    const mayNameMoney = !isMapped && says(header, 'currency', 'remark');
    return {
      isMapped,
      stateOf: items.includes(column) ? () => null : stateReader(header, cells, isMapped),
      isForeign: says(header, 'exchange') ? isForeignRate : mayNameMoney ? isForeignMoney : () => false,
    };
  });
  return (row) => {
    for (let column = 0; column < readers.length; column++) {
      const cell = row.cells[column];
      if (!cell) continue;
      const { isMapped, stateOf, isForeign } = readers[column]!;
      const state = stateOf(cell);
      if (state === 'calledOff') row.calledOffIn ??= column;
      if (isMapped && NO_RESULT.test(cell)) row.faultIn(column, 'CELL_WITHOUT_RESULT');
      else if (state === 'noSale') row.faultIn(column, 'ROW_IS_NO_SALE', cell);
      else if (isForeign(cell)) row.faultIn(column, 'CURRENCY_NOT_EGP');
    }
  };
}

/** Pounds are changed for as many pounds. */
function isForeignRate(cell: string): boolean {
  return ![null, 0, 1].includes(figureIn(cell));
}
