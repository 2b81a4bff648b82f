import { supportRepaintBadge } from '../core/badge';
import { chain } from '../shared/chain';
import { quietly } from '../shared/quietly';
import { localArea, storageSet, storedRecord } from '../shared/storage';
import { supportNotify } from './notice';
import { KEY_SUPPORT, KEY_SUPPORT_NOTICE_SEEN, KEY_SUPPORT_NOTIFIED, KEY_SUPPORT_OPEN } from './records';
import { supportPlan } from './summary-plan';

const supportSerial = chain();

/**
 * Stores the account server's summary, shows its count on the badge and tells the owner of a new
 * answer, unless `quiet`. False when it is no summary, and nothing changed.
 */
export function supportApplySummary(summary: unknown, { quiet = false } = {}): Promise<boolean> {
  return supportSerial(async () => {
    const plan = supportPlan(summary, { notified: await storedRecord(KEY_SUPPORT_NOTIFIED), quiet });
    if (!plan) return false;
    // Before the notice goes out: the next check-in brings the same answer again.
    await storageSet(localArea(), {
      [KEY_SUPPORT]: { ...plan.summary, at: Date.now() },
      [KEY_SUPPORT_NOTIFIED]: plan.notified,
    });
    await supportRepaintBadge(false);
    const { notify } = plan;
    if (notify) quietly(() => supportNotify(notify));
    return true;
  });
}

/** Everything here belongs to the account that was unlinked. */
export function supportForget(): Promise<void> {
  return supportSerial(async () => {
    await localArea().remove([KEY_SUPPORT, KEY_SUPPORT_NOTIFIED, KEY_SUPPORT_OPEN, KEY_SUPPORT_NOTICE_SEEN]);
    await supportRepaintBadge(false);
  });
}
