type Choice = readonly [value: string, label: string];

/** What invoices mostly count in. */
export const UNITS: readonly Choice[] = [
  ['EA', 'قطعة (EA)'],
  ['KGM', 'كيلو (KGM)'],
  ['GRM', 'جرام (GRM)'],
  ['LTR', 'لتر (LTR)'],
  ['M', 'متر (M)'],
  ['MTK', 'متر مربع (MTK)'],
  ['SET', 'طقم (SET)'],
  ['HUR', 'ساعة (HUR)'],
  ['DAY', 'يوم (DAY)'],
  ['MON', 'شهر (MON)'],
];

/** Tax type and subtype. */
export const TAXES: readonly Choice[] = [['T1|V009', 'ق.م.ض (T1) 14%']];

/** The choices, and one more for a value that was chosen elsewhere. */
export function choicesWith(choices: readonly Choice[], current: string): readonly Choice[] {
  const isKnown = !current || choices.some(([value]) => value === current);
  return isKnown ? choices : [...choices, [current, current.replace('|', ' · ')]];
}
