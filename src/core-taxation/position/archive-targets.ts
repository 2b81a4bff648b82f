import { compareText } from '../../tax-engine/reading';
import type { SapBundle } from './bundles';
import type { FormSummaries } from './form-summaries';
import { isPeriodicReturn } from './tax-types';

interface Options {
  /** Only returns of this category. */
  categoryOnly?: string;
}

export interface SapArchiveCounts {
  totalTargetCount: number;
  parsedCount: number;
  remainingCount: number;
}

const FIRST_READ = ['annual', 'vat10', 'wht41', 'payroll_a', 'payroll_q', 'payroll_m'];

/** The filed returns whose figures are read, the last amendment of each period, in the order of reading. */
export function listTargetFiledBundlesForArchive(
  bundles: readonly SapBundle[],
  { categoryOnly }: Options = {},
): SapBundle[] {
  const targets = new Map<string, SapBundle>();
  for (const bundle of bundles) {
    const { category, periodKey, isFiled, bundleId } = bundle;
    const key = `${category}:${periodKey}`;
    const isTarget = isFiled && bundleId !== '' && isPeriodicReturn(bundle);
    if (isTarget && (!categoryOnly || category === categoryOnly) && !targets.has(key))
      targets.set(key, bundle);
  }
  const rank = ({ category }: SapBundle) => FIRST_READ.indexOf(category) + 1 || FIRST_READ.length + 1;
  return [...targets.values()].sort((a, b) => rank(a) - rank(b) || compareText(b.periodKey, a.periodKey));
}

/** How many of them have been read, or were found to have no figures. */
export function getArchiveProgressCounts(
  bundles: readonly SapBundle[],
  summaries: FormSummaries,
  options?: Options,
): SapArchiveCounts {
  const targets = listTargetFiledBundlesForArchive(bundles, options);
  const parsedCount = targets.filter(({ bundleId }) => summaries[bundleId]).length;
  return {
    totalTargetCount: targets.length,
    parsedCount,
    remainingCount: targets.length - parsedCount,
  };
}
