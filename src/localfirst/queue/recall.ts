import { INVOICE_WITHDRAWN } from '../../queue/status';
import { wasEntered } from './decisions';
import type { LocalQueue } from './local-queue';
import { moveTo } from './mirror';
import type { LocalQueueItem } from './records';

/** What becomes of an invoice here when its own system changes it or takes it back. */

/** What a system says of its invoices that are here, by their ids. */
export interface SourceWord {
  withdrawn: readonly string[];
  standing: readonly string[];
}

/** Waits for the owner, or is approved and no device has ever had it to enter: a claimed one stays as it is. */
export function isRecallable(item: LocalQueueItem): boolean {
  const { status, attempt, claim_token, refused_at } = item;
  const wasClaimed = wasEntered(item) || attempt > 1 || claim_token !== '' || refused_at !== undefined;
  return status === 'review' || (status === 'approved' && !wasClaimed);
}

/** Those about which their system is to be asked. */
export function isAtStake(item: LocalQueueItem): boolean {
  return isRecallable(item) || item.problems.includes(INVOICE_WITHDRAWN);
}

/** Holds what was withdrawn until it stands again. */
export async function heedSource(queue: LocalQueue, { withdrawn, standing }: SourceWord): Promise<void> {
  const known = (ids: readonly string[]) => ids.flatMap((id) => queue.items.get(id) ?? []);
  for (const item of known(withdrawn).filter(isRecallable)) {
    item.problems = [...new Set([...item.problems, INVOICE_WITHDRAWN])];
    if (item.status === 'approved') await moveTo(queue, item, 'review', { recalled: true });
  }
  for (const item of known(standing))
    item.problems = item.problems.filter((code) => code !== INVOICE_WITHDRAWN);
}
