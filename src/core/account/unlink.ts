import { localArea, storageSet } from '../../shared/storage';
import { neighbours } from '../neighbours';
import { KEY_ACCOUNT, KEY_NOTICE, KEY_TOKEN, KEY_VERIFY } from './account-record';

/**
 * Ends the link; with a notice code the account card tells the owner why. Runs inside a task of
 * `serializeAccount`. Rejects when the link could not be removed: whoever signs out must not
 * believe that it is gone.
 */
export async function removeLink(notice?: string): Promise<void> {
  const link = [KEY_TOKEN, KEY_ACCOUNT, KEY_NOTICE, KEY_VERIFY];
  await localArea().remove([...link, ...neighbours.loginStore.keys]);
  await Promise.allSettled([
    neighbours.loginStore.clearAll(),
    neighbours.support.forget(),
    notice && storageSet(localArea(), { [KEY_NOTICE]: { code: notice, at: Date.now() } }),
  ]);
  // A run that waits for something tells on the portal what; without an account it ends.
  neighbours.runner.kick('tick');
}
