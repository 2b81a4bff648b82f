import { resolveEntityRegime } from '../annual/entity-regimes';
import { shiftYmStr, timeOr, utcDate } from '../periods';
import { annualReturnDue, monthlyVatDue, quarterDue, salarySettlementDue } from './due-dates';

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
  entityType?: string;
}

/** The next deadline of each kind of return: the first that is today or later. */
export function upcomingTaxDeadlines(now?: Date, options: TaxCalendarOptions = {}): TaxDeadline[] {
  const today = utcDate(timeOr(now));
  const year = Number(today.slice(0, 4));
  const firstOpen = (dates: string[]) => dates.find((date) => date >= today)!;

  const quarters = [`${year - 1}-Q4`, `${year}-Q1`, `${year}-Q2`, `${year}-Q3`, `${year}-Q4`];
  const quarterDate = firstOpen(quarters.map(quarterDue));
  const quarter = quarters.find((key) => quarterDue(key) === quarterDate)!.slice(5);
  const regime = resolveEntityRegime(options.entityType);
  const person = regime.personType === 'natural';

  const vat: TaxDeadline =
    options.vatFrequency === 'quarterly'
      ? {
          id: 'vat10',
          title: `إقرار القيمة المضافة الربع سنوي (قانون 6/2025 — ${quarter})`,
          due: quarterDate,
          freq: 'ربع سنوي',
          note: 'مع أحقية رد الرصيد الدائن بعد 3 شهور',
        }
      : {
          id: 'vat10',
          title: 'إقرار ضريبة القيمة المضافة (نموذج 10)',
          due: monthlyVatDue(shiftYmStr(today.slice(0, 7), -1)),
          freq: 'شهري',
          note: 'عن الشهر السابق (حتى لو صفري)',
        };
  const salaries: TaxDeadline[] = [
    {
      id: 'sal4',
      title: `إقرار كسب العمل والمرتبات (نموذج 4 — ${quarter})`,
      due: quarterDate,
      freq: 'ربع سنوي',
      note: 'أو تسوية سنوية للمسجلين بقانون 6 لسنة 2025',
    },
    {
      id: 'sal6',
      title: 'التسوية السنوية للمرتبات (نموذج 6) + استمارة 2 تأمينات',
      due: firstOpen([year - 1, year].map(salarySettlementDue)),
      freq: 'سنوي',
      note: 'خلال شهر يناير من كل عام',
    },
  ];
  return [
    vat,
    {
      id: 'wht41',
      title: `إقرار الخصم تحت حساب الضريبة (نموذج 41 — ${quarter})`,
      due: quarterDate,
      freq: 'ربع سنوي',
      note: '1% توريدات ومقاولات · 3% خدمات · 5% مهن حرة وإيجار',
    },
    ...(options.hasEmployees === true ? salaries : []),
    {
      id: 'inc106',
      title: `الإقرار الضريبي السنوي للدخل (${person ? '101/105 أفراد' : '102/106 شركات'})`,
      due: firstOpen([year - 1, year].map((y) => annualReturnDue(y, regime))),
      freq: 'سنوي',
      note: 'آخر مارس للأفراد (101/105) وآخر أبريل للشركات (102/106)',
    },
  ];
}
