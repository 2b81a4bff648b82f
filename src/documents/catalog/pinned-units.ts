import type { UnitOption } from './records';

/** The units most used, first in every list. */
export const ETA_UNITS: readonly UnitOption[] = [
  { code: 'EA', label: 'قطعة / خدمة (EA)' },
  { code: 'C62', label: 'وحدة نشاط (C62)' },
  { code: 'MON', label: 'شهر (MON)' },
  { code: 'ANN', label: 'سنة (ANN)' },
  { code: 'DAY', label: 'يوم (DAY)' },
  { code: 'HUR', label: 'ساعة (HUR)' },
  { code: 'KGM', label: 'كيلوجرام (KGM)' },
  { code: 'TNE', label: 'طن (TNE)' },
  { code: 'LTR', label: 'لتر (LTR)' },
  { code: 'M', label: 'متر (M)' },
  { code: 'MTK', label: 'متر مربع (MTK)' },
  { code: 'MTQ', label: 'متر مكعب (MTQ)' },
  { code: 'BOX', label: 'علبة / كرتونة (BOX)' },
  { code: 'CT', label: 'كرتونة شحن (CT)' },
  { code: 'SET', label: 'طقم (SET)' },
  { code: 'IE', label: 'فرد (IE)' },
];
