import { KEY_TOKEN } from '../core/account/account-record';
import { storedRecord } from '../shared/storage';
import { failureText } from '../shared/text';
import { runAutomaticSteps } from './approval/automatic-steps';
import { invoiceQueue } from './chosen-queue';
import type { SyncReply } from './messages';
import { getMode } from './mode';
import { OTHER_ACCOUNT } from './server/refresh';

let running: Promise<SyncReply> | null = null;

/** The one refresh of the queue; whoever asks during it gets its answer. Never rejects. */
export function qSync(): Promise<SyncReply> {
  running ??= refresh()
    .catch(
      (failure): SyncReply => ({
        ok: false,
        error: 'INTERNAL',
        detail: failureText(failure),
      }),
    )
    .finally(() => {
      running = null;
    });
  return running;
}

/** Reads the queue anew, then approves what needs no owner. */
async function refresh(): Promise<SyncReply> {
  const queue = await invoiceQueue();
  if (!(await storedRecord(KEY_TOKEN))) return { ok: false, error: 'NOT_LINKED' };
  const read = await queue.refresh();
  if (!read.ok) return read.error === OTHER_ACCOUNT ? refresh() : read;
  const automatic = await runAutomaticSteps(queue, await getMode(), 'list_ok' in read && read.list_ok);
  return 'local' in read ? read : { ...read, ...automatic };
}
