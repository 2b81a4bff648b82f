import { type Fields, fieldsOf, isFields, listOf } from '../shared/records';
import { asText } from '../shared/text';

/**
 * The branches that the login may use today, lowest number first: the portal's own form begins with that
 * one. `claim` holds the login's branch numbers, comma-separated; null allows every branch.
 */
export function usableBranches(branches: readonly unknown[], claim: string | null, today: number): Fields[] {
  const allowed = claim
    ?.split(',')
    .map((number) => number.trim())
    .filter(Boolean);
  return branches
    .filter(isFields)
    .filter((branch) => branchActive(branch, today) && (allowed?.includes(branchNumber(branch)) ?? true))
    .sort((a, b) => Number(a.branchNumber) - Number(b.branchNumber));
}

export function branchNumber(branch: Fields): string {
  return asText(branch.branchNumber);
}

/** The activity codes that the branch has today. */
export function activeCodes(branch: Fields, today: number): string[] {
  const codes = listOf(branch.taxpayerActivities)
    .map(fieldsOf)
    .filter((activity) => activityActive(activity, today))
    .map(({ activityTypeCode }) => asText(activityTypeCode))
    .filter(Boolean);
  return [...new Set(codes)].sort((a, b) => (a.toUpperCase() < b.toUpperCase() ? -1 : 1));
}

/** A branch is over on the day on which it ceases, an activity only after the day on which it ends. */
function branchActive({ branchStartDate, branchCeaseDate }: Fields, today: number): boolean {
  const start = dayStart(branchStartDate);
  const end = dayStart(branchCeaseDate);
  return (start === null || start <= today) && (end === null || end > today);
}

function activityActive({ fromDate, toDate }: Fields, today: number): boolean {
  const start = dayStart(fromDate);
  const end = dayStart(toDate);
  return start !== null && start <= today && (end === null || end >= today);
}

/** The beginning of the local day of a time; null for none. */
export function dayStart(time: unknown): number | null {
  const date = new Date(typeof time === 'string' || typeof time === 'number' ? time : Number.NaN);
  const start = date.setHours(0, 0, 0, 0);
  return Number.isNaN(start) ? null : start;
}
