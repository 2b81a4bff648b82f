import { KEY_SUBMITTED } from '../../runner/records';
import { extVersion } from '../../shared/ext-version';
import { localArea, storageGet, storageSet, storedRecord } from '../../shared/storage';
import { queueItems } from '../items-store';
import { KEY_Q_RETRIED } from '../records';
import { decideOnServer } from './decide';
import { withMarks } from './newest-marks';
import { autoRetryWanted } from './retry-rules';
import type { SignerGate } from './signer-gate';

/**
 * Approves invoices again that an older version failed to enter and this one may get through, once a
 * version. Gives how many.
 */
export async function qAutoRetry(gate: SignerGate): Promise<number> {
  const running = extVersion();
  if (!running) return 0;
  const stored = await storageGet(localArea(), [KEY_Q_RETRIED, KEY_SUBMITTED]);
  const retried = new Map(Object.entries(stored[KEY_Q_RETRIED] ?? {}));
  const submitted = new Map(Object.entries(stored[KEY_SUBMITTED] ?? {}));
  const ids = [...(await queueItems()).values()]
    .filter((item) =>
      autoRetryWanted(item, running, submitted.get(item.internal_id ?? ''), retried.get(item.id)),
    )
    .map(({ id }) => id);
  if (ids.length === 0 || (await gate.holds())) return 0;
  // Before the call: an attempt that ends the worker has used up this version's one try.
  await storageSet(localArea(), { [KEY_Q_RETRIED]: withMarks(stored[KEY_Q_RETRIED], ids, running) });
  const decided = await decideOnServer('approve', ids);
  if (decided.ok) return decided.done;
  await giveBackTry(ids, running);
  return 0;
}

/** The call itself failed, so that nothing was decided about what still stands as it did. */
async function giveBackTry(ids: readonly string[], running: string): Promise<void> {
  const items = await queueItems();
  const undecided = ids.filter((id) => ['failed', 'invalid'].includes(items.get(id)?.status ?? ''));
  const marks = Object.entries((await storedRecord(KEY_Q_RETRIED)) ?? {}).filter(
    ([id, version]) => version !== running || !undecided.includes(id),
  );
  await storageSet(localArea(), { [KEY_Q_RETRIED]: Object.fromEntries(marks) });
}
