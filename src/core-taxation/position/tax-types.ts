import { compareText } from '../../tax-engine/reading';
import type { SapBundle } from './bundles';
import {
  heldLiabilities,
  isBooked,
  isRemembered,
  liabilityGroupForCategory,
  monthsAgo,
  type SapTaxLiability,
} from './liabilities';
import {
  dateToPeriodKey,
  type Granularity,
  lastMonthOf,
  latestCompletedPeriodKey,
  monthsOfPeriod,
  shiftPeriod,
} from './periods';

/** One kind of return that the company files. A monthly and a quarterly VAT return are two kinds. */
export interface SapTaxType {
  quorvaKeyPrefix: string;
  category: string;
  liabilityGroup: string;
  liabilityStart: string;
  liabilityEnd: string;
  liabilityActive: boolean;
  liabilityEnded: boolean;
  formTypeId: string;
  formName: string;
  shortLabelAr: string;
  granularity: Granularity;
  earliestKey: string;
  latestKey: string;
  filedCount: number;
  openCount: number;
  overdueCount: number;
}

/** The returns of a period that can be filed again. */
export function isPeriodicReturn({ isTaxReturn, periodKey, periodGranularity }: SapBundle): boolean {
  return isTaxReturn && periodKey !== '' && periodGranularity !== 'one_time';
}

/** In the order in which the returns name them; their counts are still to come. */
export function taxTypesOf(
  bundles: readonly SapBundle[],
  liabilities: readonly SapTaxLiability[],
): SapTaxType[] {
  const held = heldLiabilities(liabilities);
  const types = new Map<string, SapTaxType>();
  for (const bundle of bundles.filter(isPeriodicReturn)) {
    const { quorvaKeyPrefix, category, periodGranularity: granularity, periodKey } = bundle;
    const key = `${quorvaKeyPrefix}|${granularity}`;
    const known = types.get(key);
    if (known) {
      if (periodKey < known.earliestKey) known.earliestKey = periodKey;
      if (periodKey > known.latestKey) known.latestKey = periodKey;
      continue;
    }
    const liabilityGroup = liabilityGroupForCategory(category);
    const liability = held.get(liabilityGroup);
    types.set(key, {
      quorvaKeyPrefix,
      category,
      liabilityGroup,
      liabilityStart: liability?.startDate ?? '',
      liabilityEnd: liability?.endDate ?? '',
      liabilityActive: liability?.isActive ?? true,
      liabilityEnded: liability?.isEnded ?? false,
      formTypeId: bundle.formTypeId,
      formName: bundle.formName,
      shortLabelAr: bundle.shortLabelAr,
      granularity,
      earliestKey: periodKey,
      latestKey: periodKey,
      filedCount: 0,
      openCount: 0,
      overdueCount: 0,
    });
  }
  return [...types.values()];
}

/** Whose returns are due for as long as the tax is, also after the last one that the portal shows. */
const RUNS_ON = ['vat10', 'wht41', 'annual', 'payroll_m', 'payroll_q', 'payroll_a'];

/** Whether its returns are asked for: those of a tax that has ended only for a while. */
export function isAsked({ liabilityEnded, liabilityEnd, liabilityGroup }: SapTaxType, now: Date): boolean {
  return !liabilityEnded || isRemembered(liabilityGroup, liabilityEnd, now);
}

/**
 * The first and the last period in which a return of this type is looked for. A company that changes from
 * monthly to quarterly returns has two types of one tax: each runs up to where the next begins.
 */
export function rangeOfType(
  type: SapTaxType,
  types: readonly SapTaxType[],
  liabilitiesKnown: boolean,
  now: Date,
): [first: string, last: string] {
  const rhythms = types.filter(({ quorvaKeyPrefix }) => quorvaKeyPrefix === type.quorvaKeyPrefix);
  const newest = rhythms.reduce((held, next) => (endOf(next) > endOf(held) ? next : held));
  const older = rhythms
    .filter((rhythm) => endOf(rhythm) < startOf(type))
    .reduce<string>((end, rhythm) => later(end, lastMonthOf(runOn(rhythm, rhythms))), '');
  const first = older
    ? periodWith(shiftPeriod(older, 'monthly', 1), type.granularity)
    : firstAsked(type, now);
  if (type !== newest) return [first, runOn(type, rhythms)];

  const goesOn = liabilitiesKnown && isAsked(type, now) && RUNS_ON.includes(type.category);
  return [
    first,
    goesOn ? later(type.latestKey, latestCompletedPeriodKey(type.granularity, now)) : type.latestKey,
  ];
}

/** A new company's first returns may be missing, too; an older one's may never have been on this portal. */
function firstAsked(
  { earliestKey, granularity, liabilityGroup, liabilityStart }: SapTaxType,
  now: Date,
): string {
  const start = liabilityStart.slice(0, 7);
  if (!isBooked(liabilityGroup) || start < monthsAgo(24, now)) return earliestKey;
  const asked = periodWith(start, granularity);
  return asked < earliestKey ? asked : earliestKey;
}

/** The last period of an older rhythm: the one before the next rhythm's first return. */
function runOn(type: SapTaxType, rhythms: readonly SapTaxType[]): string {
  const [next] = rhythms
    .map(startOf)
    .filter((start) => start > endOf(type))
    .sort(compareText);
  if (!next) return type.latestKey;
  return later(type.latestKey, shiftPeriod(periodWith(next, type.granularity), type.granularity, -1));
}

function startOf({ earliestKey }: SapTaxType): string {
  return monthsOfPeriod(earliestKey)[0] ?? '';
}

function endOf({ latestKey }: SapTaxType): string {
  return lastMonthOf(latestKey);
}

function periodWith(month: string, granularity: Granularity): string {
  return dateToPeriodKey(`${month}-01`, granularity);
}

function later(a: string, b: string): string {
  return b > a ? b : a;
}
