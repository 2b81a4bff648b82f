import { loggedInTab } from '../../portal/calls/portal-tabs';
import { invoiceQueue } from '../../queue/chosen-queue';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import { loadSubmitted, watchedSubmissions } from '../../submissions/submitted';
import { setStatusWatch } from '../alarms';
import { followReceipts } from '../receipts/follow-receipts';
import { pollStatuses } from './poll-statuses';
import { applySettledStatusRunUpdate, showInvalidReceipts } from './settled-run';

/** Asks again about documents that were submitted a short while ago. No tab is opened for it. */
export async function pollPendingSubmitted(): Promise<void> {
  if (await isWatching()) await readBackOnce(await invoiceQueue());
  await setStatusWatch(await isWatching());
}

export async function isWatching(): Promise<boolean> {
  return watchedSubmissions(await loadSubmitted()).length > 0;
}

/** Reads the verdicts once, on a tab that is logged in already. */
export async function readBackOnce(queue: InvoiceQueue): Promise<void> {
  const open = await loggedInTab();
  if (!open) return;
  const { tabId, session } = open;
  const login = { tabId, taxRin: session.taxRin, queue };
  const settled = await pollStatuses(login, 1, { probeDetails: true });
  await applySettledStatusRunUpdate(tabId, settled);
  const invalid = await followReceipts(login);
  if (invalid) await showInvalidReceipts(invalid);
}
