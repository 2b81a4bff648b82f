/** The forms of a noun: one and two have words of their own, three to ten take the plural, more the singular. */
export type CountedNoun = readonly [one: string, two: string, few: string, many: string];

export const RECEIPTS: CountedNoun = ['إيصال واحد', 'إيصالين', 'إيصالات', 'إيصال'];
export const ITEMS: CountedNoun = ['صنف واحد', 'صنفين', 'أصناف', 'صنف'];
export const INVOICES: CountedNoun = ['فاتورة واحدة', 'فاتورتين', 'فواتير', 'فاتورة'];
export const CODES: CountedNoun = ['كود واحد', 'كودين', 'أكواد', 'كود'];
export const ORDERS: CountedNoun = ['طلب واحد', 'طلبين', 'طلبات', 'طلب'];
export const BUYERS: CountedNoun = ['عميل واحد', 'عميلين', 'عملاء', 'عميل'];
export const ROWS: CountedNoun = ['صف واحد', 'صفين', 'صفوف', 'صف'];
export const FIELDS: CountedNoun = ['حقل واحد', 'حقلين', 'حقول', 'حقل'];
export const MINUTES: CountedNoun = ['دقيقة', 'دقيقتين', 'دقايق', 'دقيقة'];

/** Formal, as the books speak; a preposition before it changes the form for two. */
export const DAYS: CountedNoun = ['يوم واحد', 'يومان', 'أيام', 'يوماً'];
export const DAYS_AFTER: CountedNoun = ['يوم واحد', 'يومين', 'أيام', 'يوماً'];
export const DOCUMENTS: CountedNoun = ['مستند واحد', 'مستندان', 'مستندات', 'مستنداً'];
export const PAYMENTS: CountedNoun = ['دفعة واحدة', 'دفعتان', 'دفعات', 'دفعة'];
export const SECONDS: CountedNoun = ['ثانية واحدة', 'ثانيتين', 'ثوانٍ', 'ثانية'];
export const PERIODS: CountedNoun = ['فترة واحدة', 'فترتين', 'فترات', 'فترة'];
export const LATE_RETURNS: CountedNoun = [
  'إقرار متأخر',
  'إقراران متأخران',
  'إقرارات متأخرة',
  'إقراراً متأخراً',
];
export const OPEN_RETURNS: CountedNoun = [
  'إقرار مفتوح',
  'إقراران مفتوحان',
  'إقرارات مفتوحة',
  'إقراراً مفتوحاً',
];

export function counted(count: number, [one, two, few, many]: CountedNoun): string {
  if (count === 1) return one;
  if (count === 2) return two;
  const last = count % 100;
  return `${count.toLocaleString('en-US')} ${last >= 3 && last <= 10 ? few : many}`;
}
