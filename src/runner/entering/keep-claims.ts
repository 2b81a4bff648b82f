import type { InvoiceQueue } from '../../queue/invoice-queue';
import { changeSubmissions, loadSubmitted } from '../../submissions/submitted';
import { leaseExpired } from '../work';
import { claimOf } from './posting';

/** Longer than from one refresh of the queue to the next. */
const RENEW_BEFORE_END_MS = 7 * 60_000;

/**
 * An invoice that may be on the portal stays with this device until the account server knows what became
 * of it: another one would find neither a record nor, while the portal's list lags, a copy.
 */
export async function keepClaims(queue: InvoiceQueue): Promise<void> {
  const items = new Map((await queue.items()).map((item) => [item.id, item]));
  for (const submission of await loadSubmitted()) {
    const { reported, item_id = '' } = submission.record;
    const item = items.get(item_id);
    if (reported || item?.status !== 'signing') continue;
    if (!leaseExpired(item, Date.now() + RENEW_BEFORE_END_MS)) continue;
    const renewed = await queue.renew(claimOf(submission));
    if (renewed) await changeSubmissions([submission], { claim_token: renewed.claim_token });
  }
}
