import type { InvoiceQueue } from '../../queue/invoice-queue';
import { changeSubmissions, loadSubmitted } from '../../submissions/submitted';
import { claimOf } from './posting';

/** The table may not show the claim yet. */
const HELD: readonly (string | undefined)[] = ['approved', 'signing'];

/**
 * An invoice that may be on the portal stays with this device until the account server knows what became
 * of it: another one would find neither a record nor, while the portal's list lags, a copy. Each run renews the
 * claim, since the end that the server names for it says nothing by this device's clock.
 */
export async function keepClaims(queue: InvoiceQueue): Promise<void> {
  const items = new Map((await queue.items()).map((item) => [item.id, item]));
  for (const submission of await loadSubmitted()) {
    const { reported, item_id = '' } = submission.record;
    const item = items.get(item_id);
    if (reported || !HELD.includes(item?.status)) continue;
    const renewed = await queue.renew(claimOf(submission));
    if (renewed) await changeSubmissions([submission], { claim_token: renewed.claim_token });
  }
}
