import { storedRecord } from '../shared/storage';
import type { InvoiceQueue } from './invoice-queue';
import { KEY_Q_OUTDATED } from './records';

/**
 * Until its owner has brought the rest, or goes on without it, nothing is approved by itself or leaves for the portal.
 * Null where nothing may be missing.
 */
export async function outdatedBy({
  keptBy,
}: Pick<InvoiceQueue, 'keptBy'>): Promise<'WORK_ON_OFFER' | 'WORK_UNREAD' | null> {
  const stored = keptBy === 'device' && (await storedRecord(KEY_Q_OUTDATED));
  if (!stored) return null;
  return stored === 'asking' ? 'WORK_UNREAD' : 'WORK_ON_OFFER';
}
