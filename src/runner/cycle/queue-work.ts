import { numbersOf } from '../../company/tax-numbers';
import type { RunTrigger } from '../../core/neighbours';
import type { InvoiceQueue, QueuedInvoice } from '../../queue/invoice-queue';
import { namedSeller } from '../../queue/item';
import { KEY_Q_SKIPPED, KEY_Q_SYNC } from '../../queue/records';
import { skippedOf } from '../../queue/skipped';
import { qSync } from '../../queue/sync';
import { isRecent } from '../../shared/recent';
import { storedRecord } from '../../shared/storage';
import { loadSubmitted } from '../../submissions/submitted';
import { collectWork, type Work } from '../work';
import type { RunLogin } from './portal-login';

const SYNC_STALE_MS = 60_000;

/** Reads the queue anew, unless that has just been done and the owner didn't ask. */
export async function refreshQueue(trigger: RunTrigger): Promise<void> {
  const last = await storedRecord(KEY_Q_SYNC);
  const ownerAsks = trigger === 'manual' || trigger === 'approve';
  if (ownerAsks || !last || !isRecent(last.at, SYNC_STALE_MS)) await qSync();
}

/** The work in a queue, for the company that is logged in once that is known. */
export async function readQueue(
  queue: InvoiceQueue,
  login?: Pick<RunLogin, 'taxRin' | 'isGuest'>,
): Promise<Work> {
  const { all } = await numbersOf(queue.company);
  const records = await loadSubmitted();
  const skipped = skippedOf(await storedRecord(KEY_Q_SKIPPED), queue.company);
  const items = await queue.items();
  if (!login) return collectWork(items, records, skipped);
  const { taxRin, isGuest } = login;
  const formerNumbers = all.filter((one) => one !== taxRin);
  const work = collectWork(items, records, skipped, taxRin, formerNumbers);
  const isSeller = (item: QueuedInvoice) => (isGuest ? [taxRin] : ['', taxRin]).includes(namedSeller(item));
  return {
    ...work,
    candidates: work.candidates.filter(isSeller),
    // The till that the owner has named is his account's.
    receiptCandidates: isGuest ? [] : work.receiptCandidates.filter(isSeller),
    unresolved: work.unresolved.filter(({ item }) => isSeller(item)),
  };
}
