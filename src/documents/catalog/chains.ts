import { listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { ACTIVITY_CHAINS, type ActivityChain } from './activity-chains';

export interface ChainSuggestion {
  key: string;
  name_ar: string;
  score: number;
}

export function getActivityChain(key?: unknown): ActivityChain {
  const wanted = asText(key).trim();
  return ACTIVITY_CHAINS.find((chain) => chain.key === wanted) ?? ACTIVITY_CHAINS[0];
}

/** 2 for an activity of the chain itself, 1 for another of the same division, which two digits name. */
function scoreOf({ isic }: ActivityChain, code: string): number {
  if (isic.includes(code)) return 2;
  return isic.some((activity) => activity.slice(0, 2) === code.slice(0, 2)) ? 1 : 0;
}

/** The chains that fit a company's activities, best first. */
export function suggestChainsForActivities(activityCodes: unknown): ChainSuggestion[] {
  const codes = listOf(activityCodes).map((code) => asText(code).trim());
  return ACTIVITY_CHAINS.map((chain) => ({
    key: chain.key,
    name_ar: chain.name_ar,
    score: codes.reduce((sum, code) => sum + scoreOf(chain, code), 0),
  }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score);
}
