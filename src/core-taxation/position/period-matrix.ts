/*
 * Lays out the periods of each kind of return and tells for each whether it was filed, begun or is
 * missing. Returns are grouped by filing key, and their months are gathered so that returns of
 * different lengths can cover each other. Each tax type then runs through its range of periods; a
 * period without a usable return is dropped if nothing is owed for it. The rows that remain give
 * the counts and the list of unfiled periods.
 */
import { groupBy } from '../../shared/group-by';
import { compareText } from '../../tax-engine/reading';
import type { SapBundle } from './bundles';
import { detectEntityTypeFromAnnualMeta } from './entity-type';
import { isInterrupted, type SapTaxLiability } from './liabilities';
import {
  computeEgyptianDueDate,
  daysDiffFromToday,
  enumeratePeriodsBetween,
  formatPeriodLabelAr,
  type Granularity,
  monthsOfPeriod,
} from './periods';
import { isAsked, isPeriodicReturn, rangeOfType, type SapTaxType, taxTypesOf } from './tax-types';
import { type Urgency, urgencyBy } from './urgency';

/** One period of one kind of return, filed or not. */
export interface SapPeriodRow {
  filingKey: string;
  category: string;
  quorvaKeyPrefix: string;
  formTypeId: string;
  formName: string;
  shortLabelAr: string;
  granularity: Granularity;
  periodKey: string;
  periodLabelAr: string;
  year: string;
  state: 'filed' | 'draft' | 'in_progress' | 'open' | 'overdue';
  urgency: Urgency;
  dueDate: string;
  daysLeft: number | null;
  /**
   * Empty without a return. A rejected return keeps its id here, by which the obligations
   * recognise it.
   */
  bundleId: string;
  receiptDate: string;
  /**
   * Counts the filed returns of the period; more than one means that it was amended.
   */
  filedVersions: number;
  liabilityEnded: boolean;
  statusText: string;
}

export interface Matrix {
  types: SapTaxType[];
  /** Newest period first. */
  rows: SapPeriodRow[];
  /** The rows that still ask for a return, in the order in which they were found. */
  unfiled: SapPeriodRow[];
}

/** Every period of every return, with those that no return was filed for. */
export function periodMatrixFrom(
  bundles: readonly SapBundle[],
  liabilities: readonly SapTaxLiability[],
  listed: readonly (Period & { isClosed: boolean })[],
  now: Date,
): Matrix {
  const returns = bundles.filter(isPeriodicReturn);
  const versions = groupBy(returns, ({ filingKey }) => filingKey);
  // Counted in months so that lengths can be compared: a quarterly return covers its three months,
  // and a quarter is covered once each of its months is. Drafts cover too; rejected returns don't.
  const covered = new Set(returns.filter((bundle) => !lacksReturn(bundle)).flatMap(monthsOwed));
  // The portal may ask for no return any more although it shows none.
  const closed = new Set(listed.filter(({ isClosed }) => isClosed).flatMap(monthsOwed));
  // Of a quarter that it asks for no month is owed by itself.
  const inQuarter = new Set(
    listed.filter((one) => !one.isClosed && monthsOfPeriod(one.periodKey).length > 1).flatMap(monthsOwed),
  );
  const types = taxTypesOf(bundles, liabilities);
  const rowsOf = (type: SapTaxType) => {
    const registrations = liabilities.filter(({ group }) => group === type.liabilityGroup);
    const [first, last] = rangeOfType(type, types, liabilities.length > 0, now);
    return enumeratePeriodsBetween(type.granularity, first, last).flatMap((periodKey) => {
      const found = versions.get(`${type.quorvaKeyPrefix}:${periodKey}`) ?? [];
      // A closed obligation settles a month only if the period has no return at all, since a
      // rejected one makes it due again. A quarter that the portal asks for takes the place of its
      // months for monthly types only, so the quarter's own row remains.
      const isMet = (month: string) =>
        covered.has(month) ||
        (found.length === 0 && closed.has(month)) ||
        (type.granularity === 'monthly' && inQuarter.has(month));
      // One reason suffices: the type is no longer asked for, the period falls in a gap between
      // registrations, or each of its months is met. With January and February met but not March,
      // the quarter is still owed.
      const owesNothing =
        !isAsked(type, now) ||
        isInterrupted(registrations, periodKey) ||
        monthsOwed({ ...type, periodKey }).every(isMet);
      // A return that wasn't rejected keeps its row even where nothing is owed, so filed history
      // stays visible.
      return lacksReturn(standing(found)) && owesNothing ? [] : [rowFrom(type, periodKey, found, now)];
    });
  };

  const found = types.map((type) => ({ type, rows: rowsOf(type) }));
  const all = found.flatMap(({ rows }) => rows);
  // `toSorted` copies, which leaves `all` in the order of types and periods for `unfiled`.
  return {
    types: found.map(({ type, rows }) => ({ ...type, ...countsOf(rows) })),
    rows: all.toSorted(
      (a, b) => compareText(b.periodKey, a.periodKey) || compareText(a.category, b.category),
    ),
    unfiled: all.filter(({ state }) => state !== 'filed'),
  };
}

/**
 * How far a return has got. A filed one outranks a newer draft, and a rejected one stands only if
 * the period has nothing better.
 */
const RANKS = { filed: 4, in_progress: 3, draft: 2, rejected: 1 };

type Period = Pick<SapPeriodRow, 'quorvaKeyPrefix' | 'periodKey'>;

function monthsOwed({ quorvaKeyPrefix, periodKey }: Period) {
  return monthsOfPeriod(periodKey).map((month) => `${quorvaKeyPrefix}:${month}`);
}

/** Of a period's returns the one that tells its state; of two alike the newer one, which comes first. */
function standing(versions: readonly SapBundle[]): SapBundle | undefined {
  // `>=` keeps the earlier entry on a tie, so the bundles must arrive newest first.
  return versions.reduce<SapBundle | undefined>(
    (held, next) => (held && RANKS[held.statusState] >= RANKS[next.statusState] ? held : next),
    undefined,
  );
}

function lacksReturn(bundle: SapBundle | undefined): boolean {
  return !bundle || bundle.statusState === 'rejected';
}

function rowFrom(
  type: SapTaxType,
  periodKey: string,
  versions: readonly SapBundle[],
  now: Date,
): SapPeriodRow {
  const bundle = standing(versions);
  const entityType = detectEntityTypeFromAnnualMeta(type.formTypeId, type.formName);
  const dueDate = computeEgyptianDueDate(type.category, periodKey, entityType) ?? '';
  const daysLeft = daysDiffFromToday(dueDate, now);
  // The due day itself, with 0 days left, isn't late yet, and a period without a date can't be.
  const isOverdue = daysLeft !== null && daysLeft < 0;
  const missingState = isOverdue ? 'overdue' : 'open';
  const state = !bundle || bundle.statusState === 'rejected' ? missingState : bundle.statusState;
  const filedVersions = versions.filter(({ isFiled }) => isFiled).length;
  const missing = isOverdue ? 'إقرار فترة سارية غير مقدَّم (متأخر)' : 'فترة سارية مفتوحة للتقديم';
  // With two filed versions the status text gets the suffix for 2; a single one gets none.
  const amended = filedVersions > 1 ? ` (${filedVersions} نسخ/معدّل)` : '';
  return {
    filingKey: `${type.quorvaKeyPrefix}:${periodKey}`,
    category: type.category,
    quorvaKeyPrefix: type.quorvaKeyPrefix,
    formTypeId: type.formTypeId,
    formName: type.formName,
    shortLabelAr: type.shortLabelAr,
    granularity: type.granularity,
    periodKey,
    periodLabelAr: formatPeriodLabelAr(periodKey, type.granularity),
    year: periodKey.slice(0, 4),
    state,
    urgency: urgencyOf(state, daysLeft),
    dueDate,
    daysLeft,
    bundleId: bundle?.bundleId ?? '',
    receiptDate: bundle?.receiptDate ?? '',
    filedVersions,
    liabilityEnded: type.liabilityEnded,
    statusText: bundle ? bundle.statusLabelAr + amended : missing,
  };
}

/**
 * A return in progress is `soon` whatever its date. A draft goes by its date, so its urgency can
 * be `overdue` while its state stays `draft`. Nothing unfiled is left at `upcoming`.
 */
function urgencyOf(state: SapPeriodRow['state'], daysLeft: number | null): Urgency {
  if (state === 'filed') return 'filed';
  const urgency = state === 'in_progress' ? 'soon' : urgencyBy(daysLeft);
  return urgency === 'upcoming' ? 'soon' : urgency;
}

/**
 * Open means everything not filed, so the overdue rows are among the open ones: of 12 rows with 9
 * filed, 3 are open and at most 3 overdue. Lateness is read from the urgency rather than the
 * state, which takes in late drafts.
 */
function countsOf(rows: readonly SapPeriodRow[]) {
  const filedCount = rows.filter(({ state }) => state === 'filed').length;
  return {
    filedCount,
    openCount: rows.length - filedCount,
    overdueCount: rows.filter(({ urgency }) => urgency === 'overdue').length,
  };
}
