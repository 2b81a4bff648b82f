import { isMonthKey, monthsOfQuarter, quarterOfDate } from '../periods';
import { compareText } from '../reading';

export type VatRhythm = 'monthly' | 'quarterly';

/** How often a company declares its VAT. */
export interface VatRhythms {
  vatFrequency: VatRhythm;
  /** What held before, each by the month with which another one began. */
  earlierVatFrequencies?: Readonly<Record<string, VatRhythm>>;
}

const OTHER = { monthly: 'quarterly', quarterly: 'monthly' } as const;

/** The months with which another rhythm began, the latest last. */
function changesOf({ earlierVatFrequencies = {} }: Partial<VatRhythms>): [string, VatRhythm][] {
  return Object.entries(earlierVatFrequencies)
    .filter(([month]) => isMonthKey(month))
    .sort(([a], [b]) => compareText(a, b));
}

/** Since when the present rhythm holds; empty where there was no other. */
export function rhythmStart(rhythms: Partial<VatRhythms>): string {
  return changesOf(rhythms).at(-1)?.[0] ?? '';
}

export function rhythmIn(month: string, rhythms: VatRhythms): VatRhythm {
  return changesOf(rhythms).find(([until]) => month < until)?.[1] ?? rhythms.vatFrequency;
}

/**
 * The rhythms once another one holds from a month on, or the present one from another month; empty for always. A quarter
 * is declared either whole or by the month, so it begins with the month's quarter.
 */
export function withRhythm(rhythms: VatRhythms, rhythm: VatRhythm, month: string): Required<VatRhythms> {
  const from = month && monthsOfQuarter(quarterOfDate(month))[0];
  const changes = changesOf(rhythms);
  // The same rhythm again only begins with another month.
  const before =
    rhythm === rhythms.vatFrequency ? (changes.pop()?.[1] ?? OTHER[rhythm]) : rhythms.vatFrequency;
  const earlier = changes.filter(([until]) => until < from);
  const isChange = from !== '' && (changes[earlier.length]?.[1] ?? before) !== rhythm;
  return {
    vatFrequency: rhythm,
    earlierVatFrequencies: Object.fromEntries(isChange ? [...earlier, [from, OTHER[rhythm]]] : earlier),
  };
}

/**
 * The return that declares a month: its own, or its quarter's. Where a quarter's first month was declared by itself, the
 * others are, too, whatever is set: earlier versions didn't keep what had held before.
 */
export function vatReturnOf(
  month: string,
  rhythms: VatRhythms,
  isFiled: (periodKey: string) => boolean,
): string {
  const quarter = quarterOfDate(month);
  if (!quarter) return month;
  const months = monthsOfQuarter(quarter);
  const isByMonth = isFiled(months[0]) && !isFiled(quarter) && !months.every(isFiled);
  return rhythmIn(months[0], rhythms) === 'quarterly' && !isByMonth ? quarter : month;
}
