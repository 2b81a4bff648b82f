import { loggedInTab } from '../portal/calls/portal-tabs';
import type { InvoiceQueue, QueuedInvoice } from '../queue/invoice-queue';
import { namedSeller } from '../queue/item';
import { otherSeller } from '../queue/other-seller';
import { KEY_Q_SKIPPED } from '../queue/records';
import { forgetSkipped, skippedOf } from '../queue/skipped';
import { HELD_ELSEWHERE } from '../queue/status';
import { storedRecord } from '../shared/storage';
import { takeListed } from './entering/listed';
import { meantCopy } from './meant-copy';
import { isDeadPortalDoc } from './portal/copies';
import { likenessOf } from './portal/likeness';
import { takeReceipts, takeSentReceipts } from './receipts/sent-elsewhere';

/**
 * The owner has looked on the portal for a sale that another device announced, and never came back for. Gives why his
 * answer changed nothing; else it is empty.
 */
export async function settleHeld(
  queue: InvoiceQueue,
  id: string,
  isFound: boolean,
  uuid: string,
): Promise<string> {
  const skipped = skippedOf(await storedRecord(KEY_Q_SKIPPED), queue.company);
  const item = (await queue.items()).find((one) => one.id === id);
  if (!item || skipped[id]?.code !== HELD_ELSEWHERE) return 'ITEM_NOT_FOUND';
  if (isFound) return takeUp(queue, item, uuid);
  if (!(await queue.enterAnew(id))) return 'SERVER_UNREACHABLE';
  await forgetSkipped([id], queue.company);
  return '';
}

/** The other device may have entered it as the other kind of document. */
async function takeUp(queue: InvoiceQueue, item: QueuedInvoice, uuid: string): Promise<string> {
  const open = await loggedInTab();
  const taxRin = open?.session.taxRin ?? '';
  const seller = namedSeller(item) || (open && (await otherSeller({ tabId: open.tabId, taxRin }, queue)));
  if (!open || (seller ?? taxRin) !== taxRin) return 'PORTAL_LOGIN_REQUIRED';
  const { id, internal_id = '', document } = item;
  const record = { state: 'unknown', at: 0, likeness: likenessOf(document) } as const;
  const copy = await meantCopy({ key: internal_id, internalId: internal_id, record }, uuid, open);
  if (typeof copy !== 'string' && !isDeadPortalDoc(copy)) {
    await takeListed({ queue, taxRin }, { id, internal_id, document }, copy);
    return '';
  }
  const fault = copy === 'NOT_LISTED' ? copy : 'OTHER_DOCUMENT';
  if (uuid && fault === 'OTHER_DOCUMENT') return fault;
  const run = { tabId: open.tabId, taxRin, queue };
  const isReceipt = item.doc_kind === 'receipt';
  // Many taxpayers find the portal's pages of receipts closed: his word counts.
  if (isReceipt && uuid) await takeReceipts(run, [{ item, uuid }]);
  else if ((await takeSentReceipts(run, [item], isReceipt)).length > 0) return fault;
  return '';
}
