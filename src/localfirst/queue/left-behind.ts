import type { Company } from '../../company/company';
import { KEY_LEFT_BEHIND, type QueueStatus } from '../../queue/records';
import { localArea, storageSet, storedRecord } from '../../shared/storage';
import { loadSubmitted, watchedSubmissions } from '../../submissions/submitted';
import { type LocalStatus, UNDER_WAY } from './records';
import { statusOf } from './row';
import { loadItems } from './store';

/** What becomes of this device's invoices when their account moves to the account server's queue. */

const OPEN: readonly LocalStatus[] = [...UNDER_WAY, 'attention'];
const WAITING: readonly QueueStatus[] = ['queued_review', 'failed', 'invalid'];

/** Whether one of them is still to be entered, or the answer of the portal or of the owner is open. */
export async function hasOpenInvoices(company: Company): Promise<boolean> {
  const { items } = await loadItems(company);
  const watched = watchedSubmissions(await loadSubmitted()).map(({ record }) => record.item_id ?? '');
  return (
    [...items.values()].some(({ status }) => OPEN.includes(status)) || watched.some((id) => items.has(id))
  );
}

/** Tells the owner once of those that nothing takes along. */
export async function nameLeftBehind(company: Company): Promise<void> {
  if ((await storedRecord(KEY_LEFT_BEHIND))?.company_id === company.id) return;
  const { items } = await loadItems(company);
  const left = [...items.values()].filter((item) => WAITING.includes(statusOf(item)));
  const numbers = left.map(({ internal_id }) => internal_id);
  await storageSet(localArea(), { [KEY_LEFT_BEHIND]: { company_id: company.id, numbers } });
}
