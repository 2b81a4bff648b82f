import { invoiceQueue } from '../../queue/chosen-queue';
import type { QueuedInvoice } from '../../queue/invoice-queue';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { uuidOf } from '../merge/document-keys';

const REASONS = { cancelled: 'ملغية على بوابة الضرائب', rejected: 'رفضها المشتري على بوابة الضرائب' };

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
      .filter(({ status, direction }) => direction === 'sale' && status in REASONS)
      .map((doc) => [uuidOf(doc), doc]),
  );
  withdrawn.delete('');
  if (!withdrawn.size) return;
  const queue = await invoiceQueue();
  for (const item of await queue.items()) {
    const uuid = item.eta_uuid ?? '';
    const doc = withdrawn.get(uuid.toLowerCase());
    if (!doc || !isNews(item, doc)) continue;
    const reason = doc.statusReason || REASONS[doc.status as keyof typeof REASONS];
    await queue.reportCancelled({ id: item.id, uuid }, reason).catch(() => undefined);
  }
}

/** Only a valid invoice can be refused by its buyer; until then it is the portal's verdict, which the run follows. */
function isNews({ status }: QueuedInvoice, doc: LedgerDocument): boolean {
  return status === 'valid' || (status === 'submitted' && doc.status === 'cancelled');
}
