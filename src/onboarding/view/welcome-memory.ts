import { WELCOME_KEY, type WelcomeRecord } from '../../core/whats-new';
import { changeRecord } from '../../shared/storage';
import { announce, UNEXPECTED_ERROR } from '../../shared/view/status-line';

/** Keeps what the owner told this page; the record's change then paints every open welcome page. */
export async function remember(patch: WelcomeRecord): Promise<void> {
  try {
    await changeRecord(WELCOME_KEY, (stored) => ({ ...stored, ...patch }));
  } catch {
    announce(UNEXPECTED_ERROR, 'bad');
  }
}
