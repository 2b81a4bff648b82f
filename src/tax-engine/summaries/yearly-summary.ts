import type { LedgerDocument } from '../ledger-document';
import { enumerateMonths, isMonthKey } from '../periods';
import { recordsOf, trimmed } from '../reading';
import { applyDocToBucket, emptyPeriodBucket, type PeriodBucket } from './period-bucket';

export interface MonthlyYearlySummary {
  year: string;
  /** Newest first. */
  availableYears: string[];
  /** The newest month with a valid document; empty when there is none. */
  latestActiveMonth: string;
  allYearsTotals: PeriodBucket;
  yearlyRows: PeriodBucket[];
  months: PeriodBucket[];
  yearTotals: PeriodBucket;
}

/** The years that documents are dated in, newest first. */
export function yearsOf(docs: readonly LedgerDocument[]): string[] {
  const years = new Set<string>();
  for (const { year } of docs) if (/^\d{4}$/.test(year)) years.add(year);
  return [...years].sort((a, b) => Number(b) - Number(a));
}

export function computeMonthlyYearlySummary(
  docs: readonly LedgerDocument[],
  chosenYear?: string | number,
): MonthlyYearlySummary {
  const all = recordsOf(docs);
  const availableYears = yearsOf(all);
  const asked = trimmed(chosenYear);
  const year = (asked !== 'all' && asked) || availableYears[0] || String(new Date().getFullYear());

  const allYearsTotals = emptyPeriodBucket('all', 'إجمالي كل السنين');
  const yearTotals = emptyPeriodBucket(year, `إجمالي ${year}`);
  const yearly = new Map(availableYears.map((key) => [key, emptyPeriodBucket(key, key)]));
  const months = new Map(
    enumerateMonths(`${year}-01`, `${year}-12`).map(({ key, label }) => [key, emptyPeriodBucket(key, label)]),
  );
  let latestActiveMonth = '';
  for (const doc of all) {
    const ofYear = doc.year === year;
    const buckets = [
      allYearsTotals,
      yearly.get(doc.year),
      ofYear && yearTotals,
      ofYear && months.get(doc.monthKey),
    ];
    for (const bucket of buckets) if (bucket) applyDocToBucket(bucket, doc);
    if (doc.status === 'valid' && isMonthKey(doc.monthKey) && doc.monthKey > latestActiveMonth)
      latestActiveMonth = doc.monthKey;
  }
  return {
    year,
    availableYears,
    latestActiveMonth,
    allYearsTotals,
    yearlyRows: [...yearly.values()],
    months: [...months.values()],
    yearTotals,
  };
}
