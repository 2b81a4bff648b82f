import { isMonthKey, shiftYmFrom } from '../../tax-engine/periods';
import { compareText } from '../../tax-engine/reading';
import type { SapSnapshot } from '../sap-snapshot';
import type { Outline } from '../thread/outline';

const VAT_MONTHS = 24;

const newestFirst = (keys: Iterable<string>) => [...new Set(keys)].sort((a, b) => compareText(b, a));

/** This year and the last, and every one that documents or the core-taxation portal know. */
export function yearChoices({ months }: Outline, snapshot: SapSnapshot | null, now = new Date()): string[] {
  const { periodMatrix = [], obligations = [], paymentLedger } = snapshot ?? {};
  const { byAccountYear = [], actualPayments = [] } = paymentLedger ?? {};
  const year = now.getFullYear();
  return newestFirst(
    [
      String(year),
      String(year - 1),
      ...months.map(({ key }) => key.slice(0, 4)),
      ...[...periodMatrix, ...byAccountYear, ...actualPayments].map((row) => row.year),
      ...obligations.map((row) => row.year || (row.periodKey ?? '').slice(0, 4)),
    ].filter((key) => /^\d{4}$/.test(key)),
  );
}

export function vatMonthChoices({ months }: Outline, chosen: string, now = new Date()): string[] {
  const recent = Array.from({ length: VAT_MONTHS }, (_, back) => shiftYmFrom(now, -back));
  return newestFirst([...recent, ...months.map(({ key }) => key), chosen].filter(isMonthKey));
}

export function quarterChoices(years: readonly string[]): string[] {
  return years.flatMap((year) => [4, 3, 2, 1].map((quarter) => `${year}-Q${quarter}`));
}
