/*
 * Turns the choice of a period into its first and last month, a label, and the year and month that
 * stand for it. The presets are tried one after another, and what none of them matches is treated
 * as all years. Months are YYYY-MM texts, both ends included, so that callers can compare them as
 * text. The present month comes from one moment, read once and passed on to the helpers.
 */
import { isMonthKey, monthLabel, quarterLabel, quarterOfDate, shiftYmFrom, timeOr } from '../periods';

/** A preset such as `this_year` or `year:2024`, or one with the months of a custom range. */
export type AccountingPeriod = string | { preset?: string; fromYm?: string; toYm?: string };

export interface PeriodRange {
  preset: string;
  fromYm: string;
  toYm: string;
  label: string;
  /** The year whose depreciation and yearly figures go with the period. */
  year: string;
  /** The month that stands for the period where a single one is needed. */
  monthKey: string;
  /**
   * Set for `this_quarter` only.
   */
  quarterKey?: string;
  isAll?: true;
}

/** The months of a period, by the device's clock. `availableYears` are those that "all" reaches over. */
export function resolvePeriodRange(
  period?: AccountingPeriod | null,
  now?: Date,
  availableYears: readonly string[] = [],
): PeriodRange {
  const given = typeof period === 'string' ? { preset: period } : period;
  // An empty preset counts as a missing one.
  const preset = given?.preset || 'this_year';
  const time = timeOr(now);
  const current = shiftYmFrom(time, 0);
  const year = current.slice(0, 4);

  if (preset === 'this_month') return oneMonth(preset, current);
  if (preset === 'prev_month') return oneMonth(preset, shiftYmFrom(time, -1));
  if (preset === 'last_3m') {
    // Two months back and the present one make three: in January 2025 the range begins with
    // 2024-11.
    const fromYm = shiftYmFrom(time, -2);
    const label = `آخر 3 شهور (${fromYm} ← ${current})`;
    return { preset, fromYm, toYm: current, label, year, monthKey: current };
  }
  if (preset === 'this_quarter') return thisQuarter(preset, time);
  if (preset === 'this_year')
    return { preset, ...wholeYears(year), label: `السنة الحالية (${year})`, year, monthKey: current };

  // Needs four digits: `year:23` doesn't match and ends with all years below.
  const [, chosen] = /^year:(\d{4})/.exec(preset) ?? [];
  if (chosen) {
    // A year other than the present one is represented by its December.
    const monthKey = chosen === year ? current : `${chosen}-12`;
    return { preset, ...wholeYears(chosen), label: `سنة ${chosen}`, year: chosen, monthKey };
  }
  if (preset === 'custom') return customRange(preset, given?.fromYm, given?.toYm, current);

  // The list may come in any order and is sorted as a copy: 2024 and 2022 give 2022-01 to 2024-12.
  // Without years the present one is taken.
  const years =
    availableYears.length > 0 ? [...availableYears].sort((a, b) => Number(a) - Number(b)) : [year];
  const latest = years.at(-1)!;
  const label = 'كل السنوات';
  return {
    preset: 'all',
    ...wholeYears(years[0]!, latest),
    label,
    year: latest,
    monthKey: current,
    isAll: true,
  };
}

function oneMonth(preset: string, month: string): PeriodRange {
  return {
    preset,
    fromYm: month,
    toYm: month,
    label: monthLabel(month),
    year: month.slice(0, 4),
    monthKey: month,
  };
}

function wholeYears(first: string, last = first) {
  return { fromYm: `${first}-01`, toYm: `${last}-12` };
}

function thisQuarter(preset: string, time: Date): PeriodRange {
  const monthKey = shiftYmFrom(time, 0);
  // Months of the quarter already gone, 0 to 2. In February it is 1, so the range runs from one
  // month back to one month ahead.
  const intoQuarter = time.getMonth() % 3;
  const quarterKey = quarterOfDate(monthKey);
  const year = monthKey.slice(0, 4);
  return {
    preset,
    fromYm: shiftYmFrom(time, -intoQuarter),
    toYm: shiftYmFrom(time, 2 - intoQuarter),
    label: quarterLabel(quarterKey),
    year,
    monthKey,
    quarterKey,
  };
}

function customRange(preset: string, from: unknown, to: unknown, current: string): PeriodRange {
  // A month that is missing or malformed becomes the present one; if both are, the range is that
  // single month.
  const [a, b] = [from, to].map((month) => (isMonthKey(month) ? month : current)) as [string, string];
  // Ends given in reverse are swapped, as callers rely on `fromYm` not being after `toYm`.
  const [fromYm, toYm] = a <= b ? [a, b] : [b, a];
  const label = fromYm === toYm ? monthLabel(toYm) : `${fromYm} ← ${toYm}`;
  return { preset, fromYm, toYm, label, year: toYm.slice(0, 4), monthKey: toYm };
}
