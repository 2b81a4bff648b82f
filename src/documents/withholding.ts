import type { LineSpec } from './line';
import { isWithholding, WITHHOLDING_TAX } from './line-taxes';

/** What the buyer may withhold, by its rate in percent. */
export const WITHHOLDING_SUBTYPES: Readonly<Record<number, string>> = { 1: 'W001', 3: 'W004', 5: 'W016' };

/** All lines with the same withholding. */
export function withWithholding(lines: readonly LineSpec[], rate: number): LineSpec[] {
  return lines.map((line) => withheldLine(line, rate));
}

/** A rate that the law doesn't know adds none. */
export function withheldLine(line: LineSpec, rate: number): LineSpec {
  const subType = WITHHOLDING_SUBTYPES[rate];
  return {
    ...line,
    taxes: [
      ...(line.taxes ?? []).filter((tax) => tax && !isWithholding(tax)),
      ...(subType ? [{ taxType: WITHHOLDING_TAX, subType, rate }] : []),
    ],
  };
}

/** The rate that stands for an invoice: that of its first line. */
export function withholdingRate([first]: readonly LineSpec[]): number {
  return Number((first?.taxes ?? []).find((tax) => tax && isWithholding(tax))?.rate ?? 0);
}
