import { invoiceQueue } from '../../queue/chosen-queue';
import type { QueuedInvoice } from '../../queue/invoice-queue';
import { WITHDRAWN } from '../../queue/withdrawn';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { uuidOf } from '../merge/document-keys';

/**
 * Tells the queue of its invoices that were cancelled on the portal's own page or refused by their buyer: it
 * asks for no verdict again. What it doesn't take is told after the next reading; the sync never fails for it.
 */
export async function tellWithdrawn(docs: readonly LedgerDocument[]): Promise<void> {
  await tell(docs).catch(() => undefined);
}

async function tell(docs: readonly LedgerDocument[]): Promise<void> {
  const withdrawn = new Map(
    docs
      .filter(({ status, direction }) => direction === 'sale' && status in WITHDRAWN)
      .map((doc) => [uuidOf(doc), doc]),
  );
  withdrawn.delete('');
  if (!withdrawn.size) return;
  const queue = await invoiceQueue();
  await queue.bringBack([...withdrawn.values()]);
  for (const item of await queue.items()) {
    const uuid = item.eta_uuid ?? '';
    const doc = withdrawn.get(uuid.toLowerCase());
    if (!doc || !isNews(item)) continue;
    const reason = doc.statusReason || WITHDRAWN[doc.status]!;
    await queue.reportCancelled({ id: item.id, uuid }, reason).catch(() => undefined);
  }
}

function isNews({ status }: QueuedInvoice): boolean {
  return status === 'valid' || status === 'submitted';
}
