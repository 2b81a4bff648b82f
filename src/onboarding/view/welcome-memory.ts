import { WELCOME_KEY, type WelcomeRecord } from '../../core/whats-new';
import { localArea, storageSet, storedRecord } from '../../shared/storage';
import { announce, UNEXPECTED_ERROR } from '../../shared/view/status-line';

/** Keeps what the owner told this page; the record's change then paints every open welcome page. */
export async function remember(patch: WelcomeRecord): Promise<void> {
  try {
    await storageSet(localArea(), { [WELCOME_KEY]: { ...(await storedRecord(WELCOME_KEY)), ...patch } });
  } catch {
    announce(UNEXPECTED_ERROR, 'bad');
  }
}
