import type { Choice } from '../shared/choice';

/** What invoices mostly count in. */
export const UNITS: readonly Choice[] = [
  { value: 'EA', text: 'قطعة (EA)' },
  { value: 'KGM', text: 'كيلو (KGM)' },
  { value: 'GRM', text: 'جرام (GRM)' },
  { value: 'LTR', text: 'لتر (LTR)' },
  { value: 'M', text: 'متر (M)' },
  { value: 'MTK', text: 'متر مربع (MTK)' },
  { value: 'SET', text: 'طقم (SET)' },
  { value: 'HUR', text: 'ساعة (HUR)' },
  { value: 'DAY', text: 'يوم (DAY)' },
  { value: 'MON', text: 'شهر (MON)' },
];

/** Tax type and subtype. */
export const TAXES: readonly Choice[] = [{ value: 'T1|V009', text: 'ق.م.ض (T1) 14%' }];
