import { isMonthKey, monthsOfQuarter, quarterOfDate, shiftYmFrom } from '../../tax-engine/periods';
import { type PeriodRange, resolvePeriodRange } from '../../tax-engine/summaries/period-range';
import type { ChosenPeriod } from '../records';
import type { Outline } from '../thread/outline';
import { type VatRecords, vatReturnsIn } from '../vat-returns';

/** What is on show: one period for all tabs, and what it means for those that think in a unit of their own. */
export interface Periods {
  period: ChosenPeriod;
  /** The last custom range, which the owner comes back to. */
  range: { fromYm: string; toYm: string };
  vatMonth: string;
  vatQuarter: string;
  /**
   * The VAT return that was asked for, or chosen on the VAT tab: a company may owe one in the rhythm that it had
   * before. It ends with the company on show, and with a change of its rhythm.
   */
  vatReturn: string;
  whtQuarter: string;
  annualYear: string;
  /** A year or `all`. */
  sapYear: string;
}

export const THIS_YEAR: ChosenPeriod = { preset: 'this_year', fromYm: '', toYm: '' };

export function rangeOf(period: ChosenPeriod, { months }: Outline, now?: Date): PeriodRange {
  return resolvePeriodRange(period, now, [...new Set(months.map(({ key }) => key.slice(0, 4)))]);
}

/** The month that a period shows where a single one is needed: none to come, if the present one is part of it. */
export function monthOnShow(period: ChosenPeriod, outline: Outline, now = new Date()): string {
  const { fromYm, monthKey } = rangeOf(period, outline, now);
  const present = shiftYmFrom(now, 0);
  return fromYm <= present && present < monthKey ? present : monthKey;
}

/** The month or quarter of the VAT return on show. */
export function vatPeriodOf({ vatReturn, vatMonth, vatQuarter }: Periods, records: VatRecords): string {
  const returnOf = vatReturnsIn(records);
  const isQuarterly =
    records.prefs.vatFrequency === 'quarterly' && returnOf(monthsOfQuarter(vatQuarter)[0]) === vatQuarter;
  return vatReturn || (isQuarterly ? vatQuarter : returnOf(vatMonth));
}

/** The months of a quarter's key; null for any other text. */
function quarterMonths(quarter: string): { fromYm: string; toYm: string } | null {
  if (!/^\d{4}-Q[1-4]$/.test(quarter)) return null;
  const [fromYm, , toYm] = monthsOfQuarter(quarter);
  return { fromYm, toYm };
}

/** What the tabs begin with when the page opens on a period. */
export function firstPeriods(period: ChosenPeriod, outline: Outline, now = new Date()): Periods {
  const range = rangeOf(period, outline, now);
  const thisQuarter = quarterOfDate(shiftYmFrom(now, 0)).slice(4);
  const quarter = range.quarterKey ?? singleQuarter(range) ?? `${range.year}${thisQuarter}`;
  const thisMonth = shiftYmFrom(now, 0);
  return {
    period,
    range: { fromYm: period.fromYm || thisMonth, toYm: period.toYm || thisMonth },
    vatMonth: range.monthKey,
    vatQuarter: quarter,
    vatReturn: '',
    whtQuarter: quarter,
    annualYear: range.year,
    sapYear: 'all',
  };
}

/** The tabs' own periods after another period was chosen: the newest of it that has documents. */
export function followPeriod(
  periods: Periods,
  period: ChosenPeriod,
  outline: Outline,
  now = new Date(),
): Periods {
  const range = rangeOf(period, outline, now);
  const newest = outline.months.find(({ key }) => key >= range.fromYm && key <= range.toYm)?.key;
  const isOneMonth = range.fromYm === range.toYm;
  const quarter = range.quarterKey ?? singleQuarter(range) ?? quarterOfDate(newest ?? range.monthKey);
  return {
    ...periods,
    period,
    vatMonth: isOneMonth ? range.monthKey : (newest ?? range.monthKey),
    vatQuarter: quarter,
    vatReturn: '',
    whtQuarter: quarter,
    annualYear: range.year,
  };
}

function singleQuarter({ preset, fromYm, toYm }: PeriodRange): string | undefined {
  const quarter = quarterOfDate(fromYm);
  return preset === 'custom' && quarter === quarterOfDate(toYm) ? quarter : undefined;
}

/**
 * After a choice in the selector, whose values carry the tab's unit. `month:2026-03` is the period of all tabs;
 * a return's own id, such as `vat10:2026-03`, is shown by its tab alone.
 */
export function choosePeriod(before: Periods, value: string, outline: Outline, now = new Date()): Periods {
  const [unit, key = ''] = value.split(':', 2) as [string, string?];
  const periods = { ...before, vatReturn: '' };
  if (unit === 'annyear') return { ...periods, annualYear: key, sapYear: key, period: yearPeriod(key, now) };
  if (unit === 'vatm')
    return { ...periods, vatMonth: key, vatReturn: key, ...customRange({ fromYm: key, toYm: key }) };
  if (unit === 'vatq' || unit === 'whtq') {
    const vatReturn = unit === 'vatq' ? key : '';
    const chosen = { ...periods, vatQuarter: key, vatReturn, whtQuarter: key };
    const months = quarterMonths(key);
    return months ? { ...chosen, sapYear: key.slice(0, 4), ...customRange(months) } : chosen;
  }
  if (unit === 'sapyear') {
    if (!key || key === 'all') return { ...periods, sapYear: 'all' };
    return { ...periods, sapYear: key, period: yearPeriod(key, now) };
  }
  if (unit === 'month') return chooseRange(periods, { fromYm: key, toYm: key }, outline, now);
  if (unit === 'vat10')
    return { ...periods, vatReturn: key, [key.includes('Q') ? 'vatQuarter' : 'vatMonth']: key };
  if (unit === 'wht41') return { ...periods, whtQuarter: key };
  if (unit === 'annual') return { ...periods, annualYear: key };
  if (value === 'custom') return chooseRange(periods, periods.range, outline, now);
  return followPeriod(periods, { ...THIS_YEAR, preset: value }, outline, now);
}

/** After a change of one of the custom range's months, which may be empty. */
export function chooseRange(
  periods: Periods,
  { fromYm, toYm }: Periods['range'],
  outline: Outline,
  now = new Date(),
): Periods {
  const first = isMonthKey(fromYm) ? fromYm : shiftYmFrom(now, 0);
  const chosen = customRange({ fromYm: first, toYm: isMonthKey(toYm) ? toYm : first });
  return { ...followPeriod(periods, chosen.period, outline, now), ...chosen };
}

function customRange(range: Periods['range']): Pick<Periods, 'period' | 'range'> {
  return { range, period: { preset: 'custom', ...range } };
}

function yearPeriod(year: string, now: Date): ChosenPeriod {
  return { ...THIS_YEAR, preset: year === String(now.getFullYear()) ? 'this_year' : `year:${year}` };
}
