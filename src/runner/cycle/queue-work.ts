import { numbersOf } from '../../company/tax-numbers';
import type { RunTrigger } from '../../core/neighbours';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import { KEY_Q_SKIPPED, KEY_Q_SYNC } from '../../queue/records';
import { skippedOf } from '../../queue/skipped';
import { qSync } from '../../queue/sync';
import { isRecent } from '../../shared/recent';
import { storedRecord } from '../../shared/storage';
import { loadSubmitted } from '../../submissions/submitted';
import { collectWork, type Work } from '../work';

const SYNC_STALE_MS = 60_000;

/** Reads the queue anew, unless that has just been done and the owner didn't ask. */
export async function refreshQueue(trigger: RunTrigger): Promise<void> {
  const last = await storedRecord(KEY_Q_SYNC);
  const ownerAsks = trigger === 'manual' || trigger === 'approve';
  if (ownerAsks || !last || !isRecent(last.at, SYNC_STALE_MS)) await qSync();
}

/** The work in a queue, for the company that is logged in once that is known. */
export async function readQueue(queue: InvoiceQueue, rin: string | null = null): Promise<Work> {
  const { all } = await numbersOf(queue.company);
  return collectWork(
    await queue.items(),
    await loadSubmitted(),
    skippedOf(await storedRecord(KEY_Q_SKIPPED), queue.company),
    rin,
    rin === null ? [] : all.filter((one) => one !== rin),
  );
}
