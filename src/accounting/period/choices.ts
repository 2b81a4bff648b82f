import type { SapSnapshot } from '../../core-taxation/position/snapshot';
import { isMonthKey, shiftYmFrom } from '../../tax-engine/periods';
import { compareText } from '../../tax-engine/reading';
import type { Outline } from '../thread/outline';

const VAT_MONTHS = 24;

const newestFirst = (keys: Iterable<string>) => [...new Set(keys)].sort((a, b) => compareText(b, a));

/** This year and the last, and every one that documents or the core-taxation portal know. */
export function yearChoices({ months }: Outline, snapshot: SapSnapshot | null, now = new Date()): string[] {
  const year = now.getFullYear();
  return newestFirst(
    [
      String(year),
      String(year - 1),
      ...months.map(({ key }) => key.slice(0, 4)),
      ...(snapshot ? portalYears(snapshot) : []),
    ].filter((key) => /^\d{4}$/.test(key)),
  );
}

function portalYears({ periodMatrix, obligations, paymentLedger }: SapSnapshot): string[] {
  const { byAccountYear, actualPayments } = paymentLedger;
  return [
    ...[...periodMatrix, ...byAccountYear, ...actualPayments].map(({ year }) => year),
    ...obligations.map(({ periodKey }) => periodKey.slice(0, 4)),
  ];
}

export function vatMonthChoices({ months }: Outline, chosen: string, now = new Date()): string[] {
  const recent = Array.from({ length: VAT_MONTHS }, (_, back) => shiftYmFrom(now, -back));
  return newestFirst([...recent, ...months.map(({ key }) => key), chosen].filter(isMonthKey));
}

export function quarterChoices(years: readonly string[]): string[] {
  return years.flatMap((year) => [4, 3, 2, 1].map((quarter) => `${year}-Q${quarter}`));
}
