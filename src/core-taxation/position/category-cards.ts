import { counted, LATE_RETURNS, OPEN_RETURNS } from '../../shared/arabic-count';
import { sumOf } from './accounts';
import { comparePeriods } from './calibration';
import { type CardFigures, figuresOfCard } from './card-figures';
import { hasOwnTitle, orderOfGroup, subtitleOfGroup, titleOfGroup } from './category-groups';
import { countsBefore, liabilityGroupForCategory, mapLiabilityGroup } from './liabilities';
import type { SapSnapshot } from './snapshot';
import { isPeriodicReturn } from './tax-types';

/** One tax of the company at a glance. */
export interface SapCategoryCard extends CardFigures {
  group: string;
  order: number;
  titleAr: string;
  subtitleAr: string;
  isActive: boolean;
  /** Over and done: an ended tax that still lacks returns is shown among the others. */
  isEnded: boolean;
  startDate: string;
  endDate: string;
  dateRangeAr: string;
  filedCount: number;
  openCount: number;
  overdueCount: number;
  latestPeriodKey: string;
  latestPeriodLabelAr: string;
  cashPaidTotal: number;
  cashPaymentsCount: number;
  balance: number;
  hasBalance: boolean;
  statusTone: 'bad' | 'wait' | 'muted' | 'ok';
  statusBadgeAr: string;
}

interface Gathered {
  group: string;
  titleAr: string;
  isActive: boolean;
  startDate: string;
  endDate: string;
  fromLiability: boolean;
  filedCount: number;
  openCount: number;
  overdueCount: number;
  latest: { periodKey: string; periodLabelAr: string; bundleId: string };
}

/** What needs attention comes first, what has ended last. */
export function buildTaxCategoryCards(snapshot: SapSnapshot): SapCategoryCard[] {
  return gather(snapshot)
    .map((gathered) => cardFrom(gathered, snapshot))
    .sort(
      (a, b) =>
        Number(a.isEnded) - Number(b.isEnded) ||
        Number(b.overdueCount > 0) - Number(a.overdueCount > 0) ||
        Number(b.openCount > 0) - Number(a.openCount > 0) ||
        a.order - b.order,
    );
}

function gather({ taxLiabilities, periodMatrix, obligations, bundles }: SapSnapshot): Gathered[] {
  const groups = new Map<string, Gathered>();
  const groupOf = (group: string, description: string) => {
    const known = groups.get(group) ?? emptyGroup(group, description);
    groups.set(group, known);
    return known;
  };
  const groupOfReturn = (entry: { category: string; shortLabelAr: string; formName: string }) =>
    groupOf(liabilityGroupForCategory(entry.category), entry.shortLabelAr || entry.formName);
  const noteLatest = (held: Gathered, latest: Gathered['latest']) => {
    if (!held.latest.periodKey || comparePeriods(latest.periodKey, held.latest.periodKey) > 0)
      held.latest = latest;
  };

  for (const liability of taxLiabilities) {
    const { group, description, contractObjectId, startDate, endDate, isActive } = liability;
    // What belongs to no known family stands for itself.
    const own = `co_${(contractObjectId || description || 'other').slice(0, 16)}`;
    const held = groupOf(group === 'other' ? own : group, description);
    if (!countsBefore(liability, held.fromLiability ? held : undefined)) continue;
    Object.assign(held, { fromLiability: true, isActive, startDate, endDate });
    if (!hasOwnTitle(held.group)) held.titleAr = description;
  }

  for (const row of periodMatrix) {
    const held = groupOfReturn(row);
    if (row.state !== 'filed') continue;
    held.filedCount++;
    noteLatest(held, row);
  }
  // What is open is told by the same list as the verdict.
  for (const obligation of obligations) {
    if (obligation.isClosed) continue;
    const held = groupOfReturn(obligation);
    held.openCount++;
    if (obligation.urgency === 'overdue') held.overdueCount++;
  }
  for (const bundle of bundles)
    if (bundle.isFiled && isPeriodicReturn(bundle)) noteLatest(groupOfReturn(bundle), bundle);
  return [...groups.values()];
}

function emptyGroup(group: string, description: string): Gathered {
  return {
    group,
    titleAr: titleOfGroup(group, description),
    isActive: true,
    startDate: '',
    endDate: '',
    fromLiability: false,
    filedCount: 0,
    openCount: 0,
    overdueCount: 0,
    latest: { periodKey: '', periodLabelAr: '', bundleId: '' },
  };
}

function cardFrom(gathered: Gathered, snapshot: SapSnapshot): SapCategoryCard {
  const { latest, fromLiability, ...known } = gathered;
  const { group, isActive } = known;
  const { calibration } = snapshot;
  const payments = snapshot.paymentLedger.actualPayments.filter((payment) => payment.group === group);
  const accounts = snapshot.contractAccounts.filter(
    ({ description }) => mapLiabilityGroup(description) === group,
  );
  const card = {
    ...known,
    order: orderOfGroup(group),
    subtitleAr: subtitleOfGroup(group, calibration),
    isEnded: !isActive && known.openCount === 0,
    dateRangeAr: dateRange(known),
    latestPeriodKey: latest.periodKey,
    latestPeriodLabelAr: latest.periodLabelAr || latest.periodKey,
    cashPaidTotal: sumOf(payments, ({ absAmount }) => absAmount),
    cashPaymentsCount: payments.length,
    balance: sumOf(accounts, ({ currentBalance }) => currentBalance),
    hasBalance: accounts.length > 0,
  };
  return {
    ...card,
    ...figuresOfCard(card, calibration, snapshot.formSummaries[latest.bundleId]),
    ...statusOf(card),
  };
}

function dateRange({
  isActive,
  startDate,
  endDate,
  openCount,
}: Omit<Gathered, 'latest' | 'fromLiability'>): string {
  if (isActive) return startDate ? `ساري منذ ${startDate}` : 'وعاء ضريبي ساري';
  const left = openCount > 0 ? 'باقٍ عليه إقرارات' : 'لا توجد إقرارات مطلوبة حالياً';
  return `مُنتهي${endDate && ` في ${endDate}`} — ${left}`;
}

function statusOf({
  overdueCount,
  openCount,
  isEnded,
}: Pick<SapCategoryCard, 'overdueCount' | 'openCount' | 'isEnded'>): Pick<
  SapCategoryCard,
  'statusTone' | 'statusBadgeAr'
> {
  if (overdueCount > 0) return { statusTone: 'bad', statusBadgeAr: counted(overdueCount, LATE_RETURNS) };
  if (openCount > 0) return { statusTone: 'wait', statusBadgeAr: counted(openCount, OPEN_RETURNS) };
  return isEnded
    ? { statusTone: 'muted', statusBadgeAr: 'مُنتهي ومُقفَل ✓' }
    : { statusTone: 'ok', statusBadgeAr: 'ساري ومنتظم ✓' };
}
