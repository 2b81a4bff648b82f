import { isMonthKey, monthLabel, quarterOfDate } from '../../tax-engine/periods';
import type { Books } from '../books';
import type { TabId } from '../tabs';
import type { MonthOutline } from '../thread/outline';
import { quarterChoices, vatMonthChoices, yearChoices } from './choices';
import { type Periods, rangeOf } from './periods';

/** The head's selector in the unit of the tab that shows, and how much that period holds. */
export interface PeriodSelector {
  options: { value: string; text: string }[];
  chosen: string;
  count: string;
}

const QUARTERS = ['الربع الأول', 'الربع الثاني', 'الربع الثالث', 'الربع الرابع'];

/** For example الربع الأول 2026. */
export function quarterLabel(quarter: string): string {
  return `${QUARTERS[Number(quarter.at(-1)) - 1] ?? quarter.slice(5)} ${quarter.slice(0, 4)}`;
}

/** For example مارس 2026 (2026-03). */
export function monthLabelWithKey(month: string): string {
  return isMonthKey(month) ? `${monthLabel(month)} (${month})` : month;
}

/** What the selector reads of the books. */
type Known = Pick<Books, 'outline' | 'companies'> & {
  records: Pick<Books['records'], 'prefs' | 'sapSnapshot' | 'whtEntries'>;
};

export function periodSelector(tab: TabId, periods: Periods, books: Known, now = new Date()): PeriodSelector {
  const { outline, records } = books;
  const years = yearChoices(outline, records.sapSnapshot, now);
  const thisYear = String(now.getFullYear());
  const yearText = (year: string) => (year === thisYear ? `${year} (الحالية)` : year);
  const sum = (count: keyof Omit<MonthOutline, 'key'>, within: (month: string) => boolean) =>
    outline.months.reduce((total, month) => total + (within(month.key) ? month[count] : 0), 0);
  const inQuarter = (quarter: string) => (month: string) => quarterOfDate(month) === quarter;
  const quarters = (unit: string, name: string, chosen: string) =>
    offering(
      quarterChoices(years).map((key) => ({
        value: `${unit}:${key}`,
        text: `${name}: ${quarterLabel(key)}`,
      })),
      { value: `${unit}:${chosen}`, text: `${name}: ${chosen}` },
    );

  if (tab === 'settings') return { options: [], chosen: '', count: '' };
  if (tab === 'cpa') return { options: [], chosen: '', count: `${books.companies.length} شركة` };
  if (tab === 'annual') {
    const year = periods.annualYear;
    return {
      ...offering(
        years.map((key) => ({ value: `annyear:${key}`, text: `السنة الضريبية: ${yearText(key)}` })),
        { value: `annyear:${year}`, text: `السنة الضريبية: ${yearText(year)}` },
      ),
      count: `سنة ${year} · ${sum('documents', (month) => month.startsWith(year))} مستند`,
    };
  }
  if (tab === 'vat10' && records.prefs.vatFrequency === 'quarterly') {
    const quarter = periods.vatQuarter;
    return {
      ...quarters('vatq', 'فترة الإقرار', quarter),
      count: `${quarter} · ${sum('valid', inQuarter(quarter))} فاتورة صالحة`,
    };
  }
  if (tab === 'vat10') {
    const month = periods.vatMonth;
    return {
      options: vatMonthChoices(outline, month, now).map((key) => ({
        value: `vatm:${key}`,
        text: `شهر الإقرار: ${monthLabelWithKey(key)}`,
      })),
      chosen: `vatm:${month}`,
      count: `${month} · ${sum('valid', (key) => key === month)} فاتورة صالحة`,
    };
  }
  if (tab === 'wht41') {
    const quarter = periods.whtQuarter;
    const entries = sum('withheld', inQuarter(quarter)) + records.whtEntries.length;
    return { ...quarters('whtq', 'نموذج 41', quarter), count: `${quarter} · ${entries} معاملة` };
  }
  if (tab === 'sap') {
    const year = periods.sapYear;
    const rows = (records.sapSnapshot?.periodMatrix ?? []).filter(
      (row) => year === 'all' || row.year === year,
    );
    return {
      ...offering(
        [
          { value: 'sapyear:all', text: 'كل السنوات المسحوبة من ساب' },
          ...years.map((key) => ({ value: `sapyear:${key}`, text: `موقف سنة ${yearText(key)}` })),
        ],
        { value: `sapyear:${year}`, text: `موقف سنة ${year}` },
      ),
      count: `${year === 'all' ? 'كل السنوات' : `سنة ${year}`} · ${rows.length} إقرار/فترة`,
    };
  }
  const { fromYm, toYm, label, isAll } = rangeOf(periods.period, outline, now);
  const documents = isAll ? outline.documents : sum('documents', (month) => month >= fromYm && month <= toYm);
  const options = [
    { value: 'this_month', text: 'الشهر الحالي' },
    { value: 'prev_month', text: 'الشهر السابق' },
    { value: 'last_3m', text: 'آخر 3 شهور' },
    { value: 'this_quarter', text: 'الربع الحالي' },
    { value: 'this_year', text: `السنة الحالية (${thisYear})` },
    ...years
      .filter((year) => year !== thisYear)
      .map((year) => ({ value: `year:${year}`, text: `سنة ${year}` })),
    { value: 'all', text: 'كل السنوات' },
    { value: 'custom', text: 'فترة مخصصة…' },
  ];
  return { options, chosen: periods.period.preset, count: `${documents} مستند · ${label}` };
}

/** A choice that is not offered comes last. */
function offering(options: PeriodSelector['options'], chosen: PeriodSelector['options'][number]) {
  const known = options.some(({ value }) => value === chosen.value);
  return { options: known ? options : [...options, chosen], chosen: chosen.value };
}
