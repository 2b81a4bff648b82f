import { KEY_COMPANY_PROFILE } from '../../../company/company-profile';
import { changeOwnRecord } from '../../../company/own-records';
import { ACTIVITY_CHAINS, type ActivityChain } from '../../../documents/catalog/activity-chains';
import type { ChainItem } from '../../../documents/catalog/chain-items';
import { getActivityChain } from '../../../documents/catalog/chains';
import { quietly } from '../../../shared/quietly';
import type { Tone } from '../../../shared/tone';
import { type CodeEvent, type PortalCodesState, stateOf } from '../../requests/records';

export type Subtab = 'quick' | 'status' | 'manual';

/** What an action came to, beside its button. */
export interface Message {
  text: string;
  tone: Tone;
}
export const SILENT: Message = { text: '', tone: 'ok' };

/** What the parts of the codes tab share. */
export class CodesState {
  portal: PortalCodesState = stateOf(undefined);
  events: readonly CodeEvent[] = [];
  subtab: Subtab = 'quick';
  /** The company's activities as the owner chose them. */
  activities: readonly string[] = [];
  chain: ActivityChain = ACTIVITY_CHAINS[0];
  /** The ready items that are ticked, in that order. */
  readonly ticked = new Map<string, ChainItem>();
  /** The classification shows only what the company's activities deal in. */
  onlyOwnSectors: boolean = false;

  constructor(readonly paint: () => void) {}

  show(subtab: Subtab): void {
    this.subtab = subtab;
    this.paint();
  }

  /** Another line of business: what was ticked belongs to the last one. */
  chooseChain(key: string): void {
    this.chain = getActivityChain(key);
    this.ticked.clear();
    this.paint();
  }

  chooseActivities(activities: readonly string[]): void {
    this.activities = activities;
    const record = { activities: activities.slice(0, 10), updated_at: Date.now() };
    quietly(() => changeOwnRecord(KEY_COMPANY_PROFILE, () => record));
    this.paint();
  }

  /** Those chosen, then those that the portal lists. */
  get allActivities(): string[] {
    return [...new Set([...this.activities, ...this.portal.activities])];
  }
}
