import type { RunTrigger } from '../../core/neighbours';
import { loggedInTab } from '../../portal/calls/portal-tabs';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import { hasMissingCode } from '../../queue/item-codes';
import { queueItems } from '../../queue/items-store';
import { changeRecord, storedRecord } from '../../shared/storage';
import { KEY_ITEM_CODES } from '../records';
import { KEY_CODE_REQUESTS } from '../requests/records';
import { awaitedCodes, syncPortalCodeRequestStatuses } from '../requests/sync-requests';
import { scanItemCodes } from './scan-codes';
import { itemCodesNeeded } from './scan-due';

interface Login {
  tabId: number;
  taxRin: string;
}

/** What a run does for item codes. Tells whether it scanned, so that the run reads the queue again. */

/** On the run's own logged-in tab; never keeps the run from going on. */
export async function maybeScanItemCodes(
  queue: InvoiceQueue,
  tabId: number,
  trigger: RunTrigger,
): Promise<boolean> {
  try {
    const { isDue } = await look(trigger);
    if (isDue) await scanItemCodes(tabId, trigger, queue);
    return isDue;
  } catch {
    return false;
  }
}

/**
 * Before the work is collected: an invoice that waits for a code can't be approved, so no run would ever
 * start for it. Only for the owner's own press is the portal opened; `logIn` does that, and may end the run. The
 * codes of another company that is logged in are none for these invoices.
 */
export async function idleItemCodes(
  queue: InvoiceQueue,
  trigger: RunTrigger,
  portal: { logIn(): Promise<Login>; isOwn(login: Login): Promise<boolean> },
): Promise<boolean> {
  const { isDue, isAwaited } = await look(trigger);
  if (!isDue) return false;
  const open = await loggedInTab();
  let login: Login | null = open && { tabId: open.tabId, taxRin: open.session.taxRin };
  if (!login) {
    if (trigger !== 'manual' || !isAwaited) return false;
    // The run may end here until the owner has logged in; then the scan is due at once.
    await changeRecord(KEY_ITEM_CODES, (found) => ({ ...found, at: 0 }));
    login = await portal.logIn();
  }
  if (!(await portal.isOwn(login))) return false;
  await scanItemCodes(login.tabId, trigger, queue);
  return true;
}

/** While the authority has yet to decide on a request, an open and logged-in portal is asked for news. */
export async function followCodeRequests(): Promise<void> {
  const stored = await storedRecord(KEY_CODE_REQUESTS);
  if (!(await awaitedCodes(stored?.requests ?? [])).size) return;
  const tab = await loggedInTab();
  if (tab) await syncPortalCodeRequestStatuses(tab.tabId, { taxRin: tab.session.taxRin });
}

async function look(trigger: RunTrigger): Promise<{ isDue: boolean; isAwaited: boolean }> {
  const items = Object.fromEntries(await queueItems());
  const found = await storedRecord(KEY_ITEM_CODES);
  return { isDue: itemCodesNeeded(items, found, trigger === 'manual'), isAwaited: hasMissingCode(items) };
}
