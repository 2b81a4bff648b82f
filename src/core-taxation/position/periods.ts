import { fieldsOf } from '../../shared/records';
import { resolveEntityRegime } from '../../tax-engine/annual/entity-regimes';
import {
  annualReturnDue,
  endOfNextMonth,
  form41Due,
  monthlyVatDue,
  quarterlyVatDue,
  salarySettlementDue,
  salaryTaxDue,
} from '../../tax-engine/filings/due-dates';
import {
  dayInMonth,
  isMonthKey,
  monthLabel,
  quarterLabel,
  quarterOfDate,
  shiftYmStr,
  utcDate,
  ymPad,
} from '../../tax-engine/periods';
import { trimmed } from '../../tax-engine/reading';
import { parseSapDate } from './values';

/** The portal names one period in many ways; here each has one key, which is also that of the books' filings. */

export type Granularity = 'monthly' | 'quarterly' | 'annual' | 'one_time';

export interface SapPeriod {
  rawPeriodId: string;
  granularity: Granularity;
  /** 2025-03, 2025-Q1, 2025, or the portal's own id of what happens only once. */
  canonicalKey: string;
  year: string;
  labelAr: string;
  startDate: string | null;
  endDate: string | null;
  rawDesc: string;
}

export function parseSapPeriod(periodId?: unknown, period?: unknown): SapPeriod {
  const { PeriodID, StartDate, EndDate, Description } = fieldsOf(period);
  const rawPeriodId = (trimmed(periodId) || trimmed(PeriodID)).toUpperCase();
  const startDate = parseSapDate(StartDate);
  const endDate = parseSapDate(EndDate);
  const rawDesc = trimmed(Description);
  const known = { rawPeriodId, startDate, endDate, rawDesc };

  const [granularity, canonicalKey] = keyOfId(rawPeriodId) ??
    keyOfDates(startDate, endDate) ?? ['one_time', rawPeriodId];
  if (granularity !== 'one_time')
    return {
      ...known,
      granularity,
      canonicalKey,
      year: /^\d+/.exec(canonicalKey)![0],
      labelAr: formatPeriodLabelAr(canonicalKey, granularity),
    };
  const ownName = rawPeriodId.startsWith('#') ? '' : rawPeriodId;
  return {
    ...known,
    granularity,
    canonicalKey,
    year: startDate?.slice(0, 4) ?? '',
    labelAr: rawDesc || ownName || 'شهادة / إجراء لمرة واحدة',
  };
}

type Keyed = [Granularity, string];

function keyOfId(id: string): Keyed | null {
  const [, years, quarter] = /^(\d{2,4})-?Q([1-4])$/.exec(id) ?? [];
  if (years) return ['quarterly', `${years.length === 2 ? `20${years}` : years}-Q${quarter}`];
  const [, monthFirst, shortYear] = /^(0[1-9]|1[0-2])(\d{2})$/.exec(id) ?? [];
  if (shortYear) return ['monthly', `20${shortYear}-${monthFirst}`];
  const [, year, month] = /^(20\d{2})-?(0[1-9]|1[0-2])$/.exec(id) ?? [];
  if (month) return ['monthly', `${year}-${month}`];
  return /^(19|20)\d{2}$/.test(id) ? ['annual', id] : null;
}

const DAY_MS = 86_400_000;

function keyOfDates(start: string | null, end: string | null): Keyed | null {
  if (!start || !end) return null;
  const days = Math.round((Date.parse(end) - Date.parse(start)) / DAY_MS) + 1;
  const lasts = (least: number, most: number) => days >= least && days <= most;
  if (lasts(27, 32)) return ['monthly', dateToPeriodKey(start, 'monthly')];
  if (lasts(85, 95)) return ['quarterly', dateToPeriodKey(start, 'quarterly')];
  if (lasts(355, 370)) return ['annual', dateToPeriodKey(start, 'annual')];
  return null;
}

export function formatPeriodLabelAr(key: string, granularity: Granularity): string {
  if (!key) return 'غير محدد';
  if (granularity === 'monthly' && isMonthKey(key)) return monthLabel(key);
  if (granularity === 'quarterly' && /^\d{4}-Q[1-4]$/.test(key)) return quarterLabel(key);
  return granularity === 'annual' && /^\d{4}$/.test(key) ? `سنة ${key}` : key;
}

/** The period that holds the day; empty when there is none. */
export function dateToPeriodKey(date: string, granularity: Granularity): string {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(date)) return '';
  if (granularity === 'monthly') return date.slice(0, 7);
  if (granularity === 'quarterly') return quarterOfDate(date);
  return granularity === 'annual' ? date.slice(0, 4) : '';
}

type DueRules = Readonly<Partial<Record<string, (key: string) => string>>>;

const MONTHLY_DUE: DueRules = {
  vat10: monthlyVatDue,
  payroll_m: (month) => dayInMonth(shiftYmStr(month, 1), 15),
};
const QUARTERLY_DUE: DueRules = { vat10: quarterlyVatDue, wht41: form41Due, payroll_q: salaryTaxDue };

/** When the return of a period has to be filed, the yearly one by who files it; null for what is no period. */
export function computeEgyptianDueDate(category: string, key: string, entityType = ''): string | null {
  if (isMonthKey(key)) return (MONTHLY_DUE[category] ?? endOfNextMonth)(key);
  if (/^\d{4}-Q[1-4]$/.test(key)) return QUARTERLY_DUE[category]?.(key) ?? endOfNextMonth(lastMonthOf(key));
  if (!/^\d{4}$/.test(key)) return null;
  return category === 'payroll_a'
    ? salarySettlementDue(Number(key))
    : annualReturnDue(Number(key), resolveEntityRegime(entityType));
}

/** How many months a period has, and how many periods back a list of them goes. */
const LENGTHS = {
  monthly: { months: 1, most: 120 },
  quarterly: { months: 3, most: 48 },
  annual: { months: 12, most: 15 },
  one_time: null,
};

/** The months of a period in ascending order; none of what is no period. */
export function monthsOfPeriod(key: string): string[] {
  if (isMonthKey(key)) return [key];
  const [, year, quarter] = /^(\d{4})(?:-Q([1-4]))?$/.exec(key) ?? [];
  if (!year) return [];
  const first = quarter ? Number(quarter) * 3 - 2 : 1;
  return Array.from({ length: quarter ? 3 : 12 }, (_, index) => ymPad(year, first + index));
}

/** Tells which of two periods ends later, also when one is a month and the other a quarter; empty for no period. */
export function lastMonthOf(key: string): string {
  return monthsOfPeriod(key).at(-1) ?? '';
}

/** Every period from the first to the last, ascending; of a list that is too long, the newest. */
export function enumeratePeriodsBetween(granularity: Granularity, first: string, last: string): string[] {
  const length = LENGTHS[granularity];
  const isOfLength = (key: string) => monthsOfPeriod(key).length === length?.months;
  if (!length || first > last || !isOfLength(first) || !isOfLength(last)) return [];
  const keys: string[] = [];
  for (let key = last; key >= first && keys.length < length.most; key = shiftPeriod(key, granularity, -1))
    keys.unshift(key);
  return keys;
}

export function shiftPeriod(key: string, granularity: Granularity, periods: number): string {
  const months = periods * (LENGTHS[granularity]?.months ?? 0);
  return dateToPeriodKey(`${shiftYmStr(lastMonthOf(key), months)}-01`, granularity);
}

/** The last period that is over. */
export function latestCompletedPeriodKey(granularity: Granularity, now?: Date): string {
  const present = dateToPeriodKey(utcDate(now), granularity);
  return present && shiftPeriod(present, granularity, -1);
}

/** Whole days from today to the date, negative when it has passed. */
export function daysDiffFromToday(date: string, now?: Date): number | null {
  const time = /^\d{4}-\d{2}-\d{2}$/.test(date) ? Date.parse(date) : Number.NaN;
  return Number.isNaN(time) ? null : Math.round((time - Date.parse(utcDate(now))) / DAY_MS);
}
