import { companyOf } from '../company/company';
import { claimSettings } from '../company/own-records';
import { type AccountRecord, KEY_ACCOUNT, KEY_TOKEN } from '../core/account/account-record';
import { refreshAccount } from '../core/account/check-in';
import { neighbours } from '../core/neighbours';
import { reevaluateWithItemMap } from '../localfirst/item-codes/reevaluate';
import { useModeOf } from '../queue/mode';
import { platform } from '../shared/platform';
import { quietly } from '../shared/quietly';
import { localArea, storageSet, storedRecord } from '../shared/storage';
import { codedQueue, showQueue } from './queue';

/** The token whose account is known. */
let known: string | undefined;

/** Follows the account that the app signs in, and asks the account server about it whenever a page opens. */
export async function followAccount(): Promise<void> {
  neighbours.localFirst = {
    keepsAll: true,
    syncRuntime: showInvoicesOf,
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

/** What the account before had set must not act for this one, nor come into its backup. */
async function showInvoicesOf(account: AccountRecord): Promise<void> {
  const company = companyOf(account);
  await claimSettings(company);
  await useModeOf(company);
  await showQueue();
}
