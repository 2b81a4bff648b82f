import { storedRecord } from '../shared/storage';
import type { InvoiceQueue } from './invoice-queue';
import { KEY_Q_OUTDATED } from './records';

/** Until its owner has brought the rest, or goes on without it, nothing is approved by itself or leaves for the portal. */
export async function mayBeOutdated({ keptBy }: InvoiceQueue): Promise<boolean> {
  return keptBy === 'device' && Boolean(await storedRecord(KEY_Q_OUTDATED));
}
