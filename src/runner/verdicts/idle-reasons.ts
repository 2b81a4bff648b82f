import { loggedInTab } from '../../portal/calls/portal-tabs';
import { withMarks } from '../../queue/approval/newest-marks';
import { isBareVerdict, reasonsWanted } from '../../queue/approval/retry-rules';
import { markSignatureBroken } from '../../queue/approval/sign-broken';
import type { InvoiceQueue, QueuedInvoice, VerdictReport } from '../../queue/invoice-queue';
import { KEY_Q_REASONED, type ReasonMarker } from '../../queue/records';
import { extVersion } from '../../shared/ext-version';
import { localArea, storageSet, storedRecord } from '../../shared/storage';
import { cut } from '../../shared/text';
import { loadSubmitted } from '../../submissions/submitted';
import { invalidReasons } from './invalid-reasons';

const RUN_REASONS_MAX = 10;
const REASONS_MAX = 3500;

/**
 * Reads the portal's reasons for invalid invoices of which the account server knows only the verdict, on
 * a tab that is logged in already. True when the server took some, so that the queue has changed.
 */
export async function idleInvalidReasons(queue: InvoiceQueue): Promise<boolean> {
  const running = extVersion();
  const markers = new Map(Object.entries((await storedRecord(KEY_Q_REASONED)) ?? {}));
  const wanted = (await queue.items())
    .filter((item) => reasonsWanted(item, running, markers.get(item.id)))
    .slice(0, RUN_REASONS_MAX);
  const open = wanted.length ? await loggedInTab() : null;
  if (!open) return false;

  // Counted first: a worker that ends in the middle must not try for ever.
  for (const { id } of wanted) await mark(id, nextAttempt(markers.get(id), running));
  let taken = false;
  for (const item of wanted) {
    const { text, signature, answered } = await invalidReasons(open.tabId, item.eta_uuid ?? '');
    if (!answered) continue;
    const isTold =
      !isBareVerdict(text) && (await tell(queue, item, { text: cut(text, REASONS_MAX), signature }, running));
    if (isTold || isBareVerdict(text)) await mark(item.id, running);
    taken ||= isTold;
  }
  return taken;
}

function nextAttempt(marker: ReasonMarker | undefined, running: string): ReasonMarker {
  const before = typeof marker === 'object' && marker.v === running ? marker.n : 0;
  return { v: running, n: before + 1 };
}

async function mark(id: string, marker: ReasonMarker): Promise<void> {
  const markers = withMarks(await storedRecord(KEY_Q_REASONED), [id], marker);
  await storageSet(localArea(), { [KEY_Q_REASONED]: markers });
}

async function tell(
  queue: InvoiceQueue,
  item: QueuedInvoice,
  { text: errors, signature }: { text: string; signature: boolean },
  running: string,
): Promise<boolean> {
  const submissions = await loadSubmitted();
  // An older attempt's version says nothing of this one.
  const attempt = submissions.find(
    ({ internalId, record }) => internalId === item.internal_id && record.uuid === item.eta_uuid,
  );
  const signedBy = attempt?.record.ver;
  if (signature && signedBy === running) await markSignatureBroken(errors, running);
  const report: VerdictReport = {
    id: item.id,
    status: 'invalid',
    uuid: item.eta_uuid,
    errors,
    ...(signedBy && { client_version: signedBy }),
  };
  return (await queue.reportVerdict({}, report)) === 'invalid';
}
