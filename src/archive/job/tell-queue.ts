import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { tellTwins } from './twins';
import { tellWithdrawn } from './withdrawn';

/** What a reading of the portal's documents means for the invoices of the queue. A sync never fails for it. */
export async function tellQueue(docs: readonly LedgerDocument[]): Promise<void> {
  await tellWithdrawn(docs);
  await tellTwins(docs).catch(() => undefined);
}
