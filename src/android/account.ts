import { type AccountRecord, KEY_ACCOUNT, KEY_TOKEN } from '../core/account/account-record';
import { refreshAccount } from '../core/account/check-in';
import { neighbours } from '../core/neighbours';
import { reevaluateWithItemMap } from '../localfirst/item-codes/reevaluate';
import { platform } from '../shared/platform';
import { quietly } from '../shared/quietly';
import { changeRecord, localArea, storageSet, storedRecord } from '../shared/storage';
import { codedQueue, showQueue } from './queue';

/** The token whose account is known. */
let known: string | undefined;

/** Follows the account that the app signs in, and asks the account server about it whenever a page opens. */
export async function followAccount(): Promise<void> {
  neighbours.localFirst = {
    syncRuntime: keepInvoicesHere,
    itemMapChanged: async () => reevaluateWithItemMap(await codedQueue()),
  };
  platform.storage.onChanged.addListener((changes, area) => {
    if (area === 'local' && KEY_TOKEN in changes) quietly(() => takeAccount());
  });
  known = await storedRecord(KEY_TOKEN);
  await refreshAccount();
}

/** Another account's record must not stand for this one while the server has yet to answer. */
export async function takeAccount(email = ''): Promise<void> {
  const token = await storedRecord(KEY_TOKEN);
  if (token === known) return;
  known = token;
  if (!token) return;
  if (email)
    await storageSet(localArea(), {
      [KEY_ACCOUNT]: { linked: true, email, checked_at: Date.now(), local_first: true },
    });
  else await localArea().remove(KEY_ACCOUNT);
  // The table may still be that of the account before.
  await showQueue();
  await refreshAccount();
}

/** The phone has no way to the account server's queue: what is written here is kept here, for every account. */
async function keepInvoicesHere(account: AccountRecord): Promise<void> {
  if (!account.local_first)
    await changeRecord(KEY_ACCOUNT, (stored) => stored && { ...stored, local_first: true });
  await showQueue();
}
