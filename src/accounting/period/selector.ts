import { counted, DOCUMENTS } from '../../shared/arabic-count';
import {
  isMonthKey,
  monthLabel,
  monthsOfQuarter,
  quarterLabel,
  quarterOfDate,
} from '../../tax-engine/periods';
import type { Books } from '../books';
import type { TabId } from '../tabs';
import type { MonthOutline } from '../thread/outline';
import { type VatRecords, vatReturnsIn } from '../vat-returns';
import { quarterChoices, vatMonthChoices, yearChoices } from './choices';
import { type Periods, rangeOf, vatPeriodOf } from './periods';

/** The head's selector in the unit of the tab that shows, and how much the chosen period holds. */
export interface PeriodSelector {
  options: Option[];
  chosen: string;
  count: string;
}

interface Option {
  value: string;
  text: string;
}

/** What the selector reads of the books. */
type Known = Pick<Books, 'outline' | 'companies' | 'answered'> & {
  records: VatRecords & Pick<Books['records'], 'sapSnapshot'>;
};

interface Given {
  periods: Periods;
  books: Known;
  years: string[];
  now: Date;
}

export function periodSelector(tab: TabId, periods: Periods, books: Known, now = new Date()): PeriodSelector {
  const years = yearChoices(books.outline, books.records.sapSnapshot, now);
  return (OF_TABS[tab] ?? anyPeriod)({ periods, books, years, now });
}

const TRANSACTIONS = ['معاملة واحدة', 'معاملتان', 'معاملات', 'معاملة'] as const;
const COMPANIES = ['شركة واحدة', 'شركتان', 'شركات', 'شركة'] as const;

const OF_TABS: Partial<Record<TabId, (given: Given) => PeriodSelector>> = {
  vat10: vatReturns,
  wht41({ periods, books, years }) {
    const quarter = periods.whtQuarter;
    // The tab asks for the same: the two never count differently.
    const report = books.answered('form41', quarter);
    const inReturn = report && 'answer' in report ? ` · ${counted(report.answer.counted, TRANSACTIONS)}` : '';
    return { ...quarters('whtq', 'نموذج 41', years, quarter), count: quarter + inReturn };
  },
  annual({ periods, books, years, now }) {
    const year = periods.annualYear;
    const option = (key: string) => ({
      value: `annyear:${key}`,
      text: `السنة الضريبية: ${yearText(key, now)}`,
    });
    const documents = sum(books, 'documents', (month) => month.startsWith(year));
    return {
      ...offering(years.map(option), option(year)),
      count: `سنة ${year} · ${counted(documents, DOCUMENTS)}`,
    };
  },
  sap({ periods, books, years, now }) {
    const year = periods.sapYear;
    const isAll = year === 'all';
    const option = (key: string) => ({ value: `sapyear:${key}`, text: `موقف سنة ${yearText(key, now)}` });
    const all = { value: 'sapyear:all', text: 'كل السنوات المسحوبة من ساب' };
    const rows = (books.records.sapSnapshot?.periodMatrix ?? []).filter((row) => isAll || row.year === year);
    return {
      ...offering([all, ...years.map(option)], isAll ? all : option(year)),
      count: `${isAll ? 'كل السنوات' : `سنة ${year}`} · الفترات: ${rows.length}`,
    };
  },
  settings: () => ({ options: [], chosen: '', count: '' }),
  cpa: ({ books }) => ({ options: [], chosen: '', count: counted(books.companies.length, COMPANIES) }),
};

/** The returns that the company makes, and the one on show, whichever that is. */
function vatReturns({ periods, books, years, now }: Given): PeriodSelector {
  const period = vatPeriodOf(periods, books.records);
  const months =
    books.records.prefs.vatFrequency === 'quarterly'
      ? quarterChoices(years).flatMap((quarter) => monthsOfQuarter(quarter).toReversed())
      : vatMonthChoices(books.outline, periods.vatMonth, now);
  const returns = new Set(months.map(vatReturnsIn(books.records)));
  const offered = [...returns].map((key) => (key.includes('Q') ? vatQuarter : vatMonth)(key));
  const isQuarter = period.includes('Q');
  const documents = sum(books, 'valid', isQuarter ? inQuarter(period) : (key) => key === period);
  return {
    ...offering(offered, (isQuarter ? vatQuarter : vatMonth)(period)),
    count: `${period} · فواتير صالحة: ${documents}`,
  };
}

const vatQuarter = (key: string) => ({ value: `vatq:${key}`, text: `فترة الإقرار: ${quarterLabel(key)}` });
const vatMonth = (key: string) => ({ value: `vatm:${key}`, text: `شهر الإقرار: ${monthLabelWithKey(key)}` });

function anyPeriod({ periods, books, years, now }: Given): PeriodSelector {
  const thisYear = String(now.getFullYear());
  const { fromYm, toYm, label, isAll } = rangeOf(periods.period, books.outline, now);
  const within = (month: string) => month >= fromYm && month <= toYm;
  const documents = isAll ? books.outline.documents : sum(books, 'documents', within);
  const earlier = years.filter((year) => year !== thisYear);
  return {
    options: [
      { value: 'this_month', text: 'الشهر الحالي' },
      { value: 'prev_month', text: 'الشهر السابق' },
      { value: 'last_3m', text: 'آخر 3 شهور' },
      { value: 'this_quarter', text: 'الربع الحالي' },
      { value: 'this_year', text: `السنة الحالية (${thisYear})` },
      ...earlier.map((year) => ({ value: `year:${year}`, text: `سنة ${year}` })),
      { value: 'all', text: 'كل السنوات' },
      { value: 'custom', text: 'فترة مخصصة…' },
    ],
    chosen: periods.period.preset,
    count: `${counted(documents, DOCUMENTS)} · ${label}`,
  };
}

/** For example مارس 2026 (2026-03). */
function monthLabelWithKey(month: string): string {
  return isMonthKey(month) ? `${monthLabel(month)} (${month})` : month;
}

function yearText(year: string, now: Date): string {
  return year === String(now.getFullYear()) ? `${year} (الحالية)` : year;
}

function quarters(unit: string, name: string, years: readonly string[], chosen: string) {
  const option = (key: string) => ({ value: `${unit}:${key}`, text: `${name}: ${quarterLabel(key)}` });
  return offering(quarterChoices(years).map(option), option(chosen));
}

/** A choice that is not offered comes last. */
function offering(options: Option[], chosen: Option) {
  const isOffered = options.some(({ value }) => value === chosen.value);
  return { options: isOffered ? options : [...options, chosen], chosen: chosen.value };
}

const inQuarter = (quarter: string) => (month: string) => quarterOfDate(month) === quarter;

function sum(
  { outline }: Known,
  count: keyof Omit<MonthOutline, 'key'>,
  within: (month: string) => boolean,
): number {
  return outline.months.reduce((total, month) => total + (within(month.key) ? month[count] : 0), 0);
}
