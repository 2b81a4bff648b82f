import { listOf } from '../shared/records';
import { invoiceQueue } from './chosen-queue';
import type { Decision } from './invoice-queue';
import type { DecideReply } from './messages';

/** The owner's decision about invoices, in whichever queue they are. */
export async function qDecide(action: Decision, given: unknown): Promise<DecideReply> {
  const ids = listOf(given).filter((id): id is string => typeof id === 'string' && id !== '');
  return ids.length > 0 ? (await invoiceQueue()).decide(action, ids) : { ok: false, error: 'NO_IDS' };
}
