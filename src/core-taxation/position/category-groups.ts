import type { SapCalibration } from './calibration';

/** The families of taxes as their cards name them, in the order of the cards. */
const TITLES: Readonly<Record<string, string>> = {
  vat10: 'ضريبة القيمة المضافة',
  annual: 'ضريبة الدخل السنوية',
  wht41: 'الخصم تحت حساب الضريبة',
  payroll: 'ضريبة المرتبات وكسب العمل',
  stamp: 'ضريبة الدمغة',
  advance: 'الدفعات المقدمة تحت حساب الضريبة',
  dev_fee: 'رسم تنمية الموارد المالية',
};

/** Of a family outside the list the portal's own description is the title. */
export function titleOfGroup(group: string, description: string): string {
  return TITLES[group] ?? (description || 'وعاء ضريبي آخر');
}

export function hasOwnTitle(group: string): boolean {
  return Object.hasOwn(TITLES, group);
}

export function orderOfGroup(group: string): number {
  return Object.keys(TITLES).indexOf(group) + 1 || 20;
}

export function subtitleOfGroup(group: string, calibration: SapCalibration): string {
  const subtitles: Record<string, string> = {
    vat10:
      calibration.vatFrequency === 'quarterly' ? 'نموذج 10 — ربع سنوي (قانون 6/2025)' : 'نموذج 10 — شهري',
    annual: annualSubtitle(calibration),
    wht41: 'نموذج 41 — ربع سنوي',
    payroll: 'السداد الشهري + نموذج 4 و6',
    stamp: 'إقرارات الدمغة الدورية',
    advance: 'نظام الدفعات المقدمة',
    dev_fee: 'إقرارات رسم التنمية',
  };
  return subtitles[group] ?? 'إقرارات دورية مسجلة';
}

function annualSubtitle(calibration: SapCalibration): string {
  const { entityType, entitySource, profitMethod, grossProfitRatePct } = calibration;
  if (entitySource === 'default') return 'الإقرار السنوي';
  if (entityType === 'natural_105') return 'نموذج 105 — شخص طبيعي (حسابات منتظمة)';
  if (entityType === 'corp_102') return 'نموذج 102 — شركة (تقديري)';
  if (entityType === 'corp_106') return 'نموذج 106 — شركة أموال (حسابات منتظمة)';
  if (profitMethod === 'gross_margin_307' && grossProfitRatePct > 0)
    return `نموذج 101 — شخص طبيعي (نسبة ربح ${grossProfitRatePct}%)`;
  return profitMethod === 'prof_10pct_510' ? 'نموذج 101 — مهن حرة (خصم 10%)' : 'نموذج 101 — شخص طبيعي';
}
