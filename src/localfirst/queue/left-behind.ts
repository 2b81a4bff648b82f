import { belongsTo, type Company, companyOf } from '../../company/company';
import { type AccountRecord, isCustomerLocalAccount } from '../../core/account/account-record';
import { sortItems } from '../../queue/item';
import { storedTable } from '../../queue/items-store';
import { KEY_LEFT_BEHIND, type LeftBehind, type QueueItem, type QueueStatus } from '../../queue/records';
import { isServerId } from '../../queue/server/decide';
import { enteredItems, isLeftToServer } from '../../queue/status';
import { localArea, storageRemove, storageSet, storedRecord } from '../../shared/storage';
import { KEY_SUBMITTED } from '../../submissions/records';
import { loadSubmitted, watchedSubmissions } from '../../submissions/submitted';
import { type LocalStatus, UNDER_WAY } from './records';
import { statusOf } from './row';
import { loadItems } from './store';

/** What becomes of the invoices of one queue when their account moves to the other. */

const OPEN: readonly LocalStatus[] = [...UNDER_WAY, 'attention'];
const WAITING: readonly (QueueStatus | undefined)[] = ['queued_review', 'failed', 'invalid'];
/** Nothing goes on with these once their account has left the server's queue. */
const WAITING_THERE = [...WAITING, 'approved', 'signing'];

/** Whether one of them is still to be entered, or the answer of the portal or of the owner is open. */
export async function hasOpenInvoices(company: Company): Promise<boolean> {
  const { items } = await loadItems(company);
  const watched = watchedSubmissions(await loadSubmitted()).map(({ record }) => record.item_id ?? '');
  return (
    [...items.values()].some(({ status }) => OPEN.includes(status)) || watched.some((id) => items.has(id))
  );
}

/** Tells the owner once of those that nothing takes along from this device. */
export async function nameLeftHere(company: Company): Promise<void> {
  const told = await storedRecord(KEY_LEFT_BEHIND);
  if (told?.company_id === company.id && !told.isOnServer) return;
  const { items } = await loadItems(company);
  await store(
    { company_id: company.id },
    [...items.values()].filter((item) => WAITING.includes(statusOf(item))),
  );
}

/** The same of the account server's, while the table still shows them. */
export async function nameLeftOnServer(account: AccountRecord): Promise<void> {
  const entered = enteredItems((await storedRecord(KEY_SUBMITTED)) ?? {});
  const isEntered = (item: QueueItem) => {
    const { state, final } = entered(item) ?? {};
    return state === 'submitted' && final !== 'invalid';
  };
  // An approved receipt is sent from where it came.
  const isLeft = (item: QueueItem) =>
    isServerId(item.id) && WAITING_THERE.includes(item.status) && !isEntered(item) && !isLeftToServer(item);
  // One that is on its way to the server's queue only ends here what it has begun.
  const table = isCustomerLocalAccount(account) ? await storedTable() : {};
  const left = sortItems(table).filter(isLeft);
  const company = companyOf(account);
  const told = await storedRecord(KEY_LEFT_BEHIND);
  if (left.length > 0) await store({ company_id: company.id, isOnServer: true }, left);
  else if (told && !(told.isOnServer && belongsTo(told, company)))
    await storageRemove(localArea(), [KEY_LEFT_BEHIND]);
}

async function store(owner: Omit<LeftBehind, 'numbers'>, items: readonly { internal_id?: string }[]) {
  const numbers = items.map(({ internal_id = '' }) => internal_id);
  await storageSet(localArea(), { [KEY_LEFT_BEHIND]: { ...owner, numbers } });
}
