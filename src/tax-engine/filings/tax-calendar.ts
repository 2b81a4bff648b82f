import { resolveEntityRegime } from '../annual/entity-regimes';
import { monthsOfQuarter, quarterOfDate, timeOr, utcDate } from '../periods';
import { compareText } from '../reading';
import {
  annualReturnDue,
  form41Due,
  monthlyVatDue,
  nextMonthDue,
  nextQuarterDue,
  nextYearDue,
  quarterlyVatDue,
  salarySettlementDue,
  salaryTaxDue,
} from './due-dates';
import type { FilingForm } from './filing-records';

export interface TaxDeadline {
  id: 'vat10' | 'wht41' | 'sal4' | 'sal6' | 'inc106';
  title: string;
  due: string;
  freq: 'شهري' | 'ربع سنوي' | 'سنوي';
  note: string;
}

export interface TaxCalendarOptions {
  hasEmployees?: boolean;
  vatFrequency?: string;
  /** The VAT return that declares a month, for a company that has changed its rhythm. */
  vatReturnOf?(month: string): string;
  entityType?: string;
  /** Whether the company owes a return of the period at all; it does unless this says no. */
  isOwed?(form: FilingForm, periodKey: string): boolean;
}

/** The next deadline of each kind of return: the first that is today or later. */
export function upcomingTaxDeadlines(now?: Date, options: TaxCalendarOptions = {}): TaxDeadline[] {
  const today = utcDate(timeOr(now));
  const regime = resolveEntityRegime(options.entityType);
  const person = regime.personType === 'natural';
  const isOwed = (form: FilingForm, { period }: { period: string }) =>
    options.isOwed?.(form, period) !== false;
  const isQuarterly = options.vatFrequency === 'quarterly';
  const vatReturnOf =
    options.vatReturnOf ?? ((month: string) => (isQuarterly ? quarterOfDate(month) : month));
  const [vat] = [nextMonthDue(monthlyVatDue, today), nextQuarterDue(quarterlyVatDue, today)]
    .filter(
      ({ period }) => vatReturnOf(period.includes('Q') ? monthsOfQuarter(period)[0] : period) === period,
    )
    .sort((a, b) => compareText(a.due, b.due));
  const [form41, salaryTax] = [nextQuarterDue(form41Due, today), nextQuarterDue(salaryTaxDue, today)];

  const salaries: TaxDeadline[] = [
    {
      id: 'sal4',
      title: `إقرار كسب العمل والمرتبات (نموذج 4 — ${salaryTax.period.slice(5)})`,
      due: salaryTax.due,
      freq: 'ربع سنوي',
      note: 'أو تسوية سنوية للمسجلين بقانون 6 لسنة 2025',
    },
    {
      id: 'sal6',
      title: 'التسوية السنوية للمرتبات (نموذج 6) + استمارة 2 تأمينات',
      due: nextYearDue(salarySettlementDue, today).due,
      freq: 'سنوي',
      note: 'خلال شهر يناير من كل عام',
    },
  ];
  const withholding: TaxDeadline = {
    id: 'wht41',
    title: `إقرار الخصم تحت حساب الضريبة (نموذج 41 — ${form41.period.slice(5)})`,
    due: form41.due,
    freq: 'ربع سنوي',
    note: '1% توريدات ومقاولات · 3% خدمات · 5% مهن حرة وإيجار',
  };
  return [
    ...(vat && isOwed('vat10', vat) ? [vat.period.includes('Q') ? quarterlyVat(vat) : monthlyVat(vat)] : []),
    ...(isOwed('wht41', form41) ? [withholding] : []),
    ...(options.hasEmployees === true ? salaries : []),
    {
      id: 'inc106',
      title: `الإقرار الضريبي السنوي للدخل (${person ? '101/105 أفراد' : '102/106 شركات'})`,
      due: nextYearDue((year) => annualReturnDue(year, regime), today).due,
      freq: 'سنوي',
      note: 'آخر مارس للأفراد (101/105) وآخر أبريل للشركات (102/106)',
    },
  ];
}

function monthlyVat({ due }: { due: string }): TaxDeadline {
  return {
    id: 'vat10',
    title: 'إقرار ضريبة القيمة المضافة (نموذج 10)',
    due,
    freq: 'شهري',
    note: 'عن الشهر السابق (حتى لو صفري)',
  };
}

function quarterlyVat({ period, due }: { period: string; due: string }): TaxDeadline {
  return {
    id: 'vat10',
    title: `إقرار القيمة المضافة الربع سنوي (قانون 6/2025 — ${period.slice(5)})`,
    due,
    freq: 'ربع سنوي',
    note: 'مع أحقية رد الرصيد الدائن بعد 3 شهور',
  };
}
