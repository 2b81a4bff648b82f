import type { Shown } from './styles';

/** A cell as the worksheet stores it. */
export interface StoredCell {
  column: number;
  /** "s" for one of the shared texts, "b" for true or false, and so on; empty for a number. */
  type: string;
  style: number;
  value: string;
  /** The text of a cell that carries its own, all runs joined. */
  inline: string;
  /** Null for a cell that is none. */
  formula: string | null;
}

export type CellText = (cell: StoredCell) => string;

export function storedText(shared: readonly string[]): CellText {
  return ({ type, value, inline }) => inline || (type === 's' ? (shared[Number(value)] ?? '') : value);
}

/** What the owner sees in the cell. */
export function shownText(shared: readonly string[], styles: readonly Shown[], is1904: boolean): CellText {
  const stored = storedText(shared);
  return (cell) => {
    const { type, style, value, formula } = cell;
    if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE';
    if (type !== '' && type !== 'n') return stored(cell);
    // A program that doesn't calculate saves formulas without their results: the cell is not empty.
    if (formula !== null && value === '') return `=${formula}`;
    const shown = (value !== '' && styles[style]) || 'number';
    if (typeof shown === 'object') return `${value} ${shown.money}`;
    if (shown === 'percent') return `${Number((Number(value) * 100).toPrecision(12))}%`;
    return shown === 'date' ? dayOf(Number(value) + (is1904 ? DAYS_TO_1904 : 0)) : stored(cell);
  };
}

const DAY_MS = 86_400_000;
/** Day 0 of spreadsheets. Those of old Macintosh computers count from 1904. */
const DAY_0 = Date.UTC(1899, 11, 30);
export const DAYS_TO_1904 = 1462;

/** "2026-12-02", with the time of day where the cell has one. */
export function dayOf(days: number): string {
  const time = DAY_0 + Math.round(days * 86_400) * 1000;
  if (!(Math.abs(time) < 8e15)) return String(days);
  const text = new Date(time).toISOString();
  return time % DAY_MS === 0 ? text.slice(0, 10) : text.slice(0, 19).replace('T', ' ');
}
