import type { RunTrigger } from '../../core/neighbours';
import { runnerGetQueueAdapter } from '../../queue/adapter';
import { queueItems } from '../../queue/items-store';
import { KEY_Q_SKIPPED, KEY_Q_SYNC } from '../../queue/records';
import { qSync } from '../../queue/refresh/sync';
import { isRecent } from '../../shared/recent';
import { storedRecord } from '../../shared/storage';
import { loadSubmitted } from '../../submissions/submitted';
import { collectWork, type Work } from '../work';

const SYNC_STALE_MS = 60_000;

/** Refreshes the account server's queue, unless that has just been done and the owner didn't ask. */
export async function refreshQueue(trigger: RunTrigger): Promise<void> {
  const adapter = runnerGetQueueAdapter();
  if (adapter) {
    await adapter.reload().catch(() => undefined);
    return;
  }
  const last = await storedRecord(KEY_Q_SYNC);
  const ownerAsks = trigger === 'manual' || trigger === 'approve';
  if (ownerAsks || !last || !isRecent(last.at, SYNC_STALE_MS)) await qSync();
}

/** The work in whichever queue the account has, for the company that is logged in once that is known. */
export async function readQueue(rin: string | null = null): Promise<Work> {
  const items = runnerGetQueueAdapter()?.items() ?? [...(await queueItems()).values()];
  return collectWork(items, await loadSubmitted(), (await storedRecord(KEY_Q_SKIPPED)) ?? {}, rin);
}
