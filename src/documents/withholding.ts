import { type Choice, choicesOf } from '../shared/choice';
import type { LineSpec } from './line';
import { isWithholding, WITHHOLDING_TAX } from './line-taxes';

/** What the buyer may withhold, by its rate in percent; forms offer no other. */
const SUBTYPES = { 1: 'W001', 3: 'W004', 5: 'W016' } as const;

export type WithholdingRate = keyof typeof SUBTYPES;

export function isWithholdingRate(rate: number): rate is WithholdingRate {
  return Object.hasOwn(SUBTYPES, rate);
}

/** None for a rate that the law doesn't know. */
export function withholdingSubtype(rate: number): string | undefined {
  return isWithholdingRate(rate) ? SUBTYPES[rate] : undefined;
}

/** The choices of a form, each in its own words. */
export function withholdingChoices(texts: Readonly<Record<0 | WithholdingRate, string>>): readonly Choice[] {
  return choicesOf(Object.entries(texts));
}

/** All lines with the same withholding. */
export function withWithholding(lines: readonly LineSpec[], rate: number): LineSpec[] {
  return lines.map((line) => withheldLine(line, rate));
}

/** A rate that the law doesn't know adds none. */
export function withheldLine(line: LineSpec, rate: number): LineSpec {
  const subType = withholdingSubtype(rate);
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
