import { runnerGetQueueAdapter } from '../../queue/adapter';
import { queueItems } from '../../queue/items-store';
import { changeSubmissions, loadSubmitted } from '../../submissions/submitted';
import { leaseExpired } from '../work';
import { renewClaim } from './claims';
import { claimOf } from './posting';

/** Longer than from one refresh of the queue to the next. */
const RENEW_BEFORE_END_MS = 7 * 60_000;

/**
 * An invoice that may be on the portal stays with this device until the account server knows what became
 * of it: another one would find neither a record nor, while the portal's list lags, a copy.
 */
export async function keepClaims(): Promise<void> {
  if (runnerGetQueueAdapter()) return;
  const items = await queueItems();
  for (const submission of await loadSubmitted()) {
    const { reported, item_id = '' } = submission.record;
    const item = items.get(item_id);
    if (reported || item?.status !== 'signing') continue;
    if (!leaseExpired(item, Date.now() + RENEW_BEFORE_END_MS)) continue;
    const renewed = await renewClaim(claimOf(submission));
    if (renewed) await changeSubmissions([submission], { claim_token: renewed.claim_token });
  }
}
