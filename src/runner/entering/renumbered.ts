import type { PortalDocInfo } from '../../portal/calls/answers';
import type { ClaimedInvoice } from '../../queue/invoice-queue';
import { SENT_RENUMBERED } from '../../queue/portal-reason';
import { ignoreStop } from '../../submissions/stop';
import { loadSubmitted } from '../../submissions/submitted';
import type { Run } from '../cycle/portal-login';
import { type FindListed, findCopies } from '../portal/copies';
import { findReceipts } from '../receipts/sent-elsewhere';

/** With `findListed` it may be among the invoices, too: an account that sends receipts alone may not see those. */
type Lists = Pick<Run, 'tabId' | 'taxRin' | 'queue'> & { findListed?: FindListed };

/**
 * Another device may have entered a sale before its system renumbered it. Where the portal has one like it, its owner is
 * asked; where that can't be read now, the sale waits alone.
 */
export async function mayStandRenumbered(run: Lists, sale: ClaimedInvoice): Promise<boolean> {
  const number = await standsUnder(run, sale).catch(ignoreStop);
  if (number) await run.queue.reportRejected(sale, `${SENT_RENUMBERED}${number}`);
  return number !== '';
}

/** The former number under which the portal has the sale, as far as it can be told from others; else empty. */
async function standsUnder({ findListed, ...run }: Lists, sale: ClaimedInvoice): Promise<string> {
  for (const internal_id of sale.former_numbers ?? []) {
    const former = { ...sale, internal_id };
    const ofOthers = (await loadSubmitted()).filter(
      ({ record }) => record.item_id && record.item_id !== sale.id,
    );
    const others = new Set(ofOthers.map(({ record }) => record.uuid));
    const invoices = findListed ? (await findCopies({ ...run, findListed }, former)).copies : [];
    const asked = findReceipts(run.tabId, former);
    // Whoever has no receipts may never get their list, and no invoice waits for it.
    const receipts = await (findListed ? asked.catch(ignoreStop) : asked);
    // A cancelled one has left the sale to its new number.
    const isSale = ({ status, uuid }: Pick<PortalDocInfo, 'status' | 'uuid'>) =>
      ['valid', 'submitted'].includes(status.toLowerCase()) && !others.has(uuid);
    if ([...invoices, ...(receipts ?? [])].some(isSale)) return internal_id;
  }
  return '';
}
