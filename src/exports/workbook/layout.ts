import { asText } from '../../shared/text';
import { r2 } from '../../tax-engine/cents';

/** Only the first sheet is selected: programs open several as a group, and typing in one changes them all. */
export function rightToLeft(isFirst: boolean): string {
  const selected = isFirst ? ' tabSelected="1"' : '';
  return `<sheetViews><sheetView${selected} rightToLeft="1" workbookViewId="0"/></sheetViews>`;
}

/** In digits of the usual font. A longer text would push the columns after it out of sight. */
const WIDEST = 100;

/** Columns as wide as what stands in them: an amount that doesn't fit shows as "###". */
export function fittedColumns(rows: readonly (readonly unknown[])[]): string {
  const widths: number[] = [];
  for (const row of rows)
    row.forEach((value, column) => {
      widths[column] = Math.max(widths[column] ?? 0, shownLength(value));
    });
  if (widths.length === 0) return '';
  const columns = widths.map((length, column) => {
    // Bold titles take a tenth more, and no column touches the next.
    const width = Math.min(Math.ceil(length * 1.1) + 3, WIDEST);
    return `<col min="${column + 1}" max="${column + 1}" width="${width}" customWidth="1"/>`;
  });
  return `<cols>${columns.join('')}</cols>`;
}

function shownLength(value: unknown): number {
  return (typeof value === 'number' ? r2(value).toFixed(2) : asText(value)).length;
}
