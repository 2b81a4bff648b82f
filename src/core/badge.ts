import { platform } from '../shared/platform';
import { numberOf } from '../shared/records';
import { localArea, type Stored, sessionArea, storageGet } from '../shared/storage';
import { KEY_SUPPORT } from '../support/records';
import { KEY_HALTED } from './sign-gate/halt';

/** For what the owner is called; the browser forgets it when it closes, and with it the notice. */
export const KEY_CALL = 'quorvalen_call';

export interface OwnerCall {
  about: string;
  /** False for as long as he may be about to do it anyway. */
  isMade: boolean;
}

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_CALL]: OwnerCall;
  }
}

const BADGE_NAVY = '#1C3A6B';
const BADGE_HALT = '#B42318';

const KEYS = [KEY_HALTED, KEY_SUPPORT] as const;

/** Shows on the toolbar button that signing is halted, or what else is stored for it. */
export async function setBadge(halted: boolean): Promise<void> {
  if (halted) await paint('!', BADGE_HALT);
  else await supportRepaintBadge(false);
}

/**
 * Paints the toolbar badge from storage: a halt, or that invoices wait for something of the owner's, else the support
 * threads that wait for him. With `skipEmpty` an empty one leaves it as it is. Never fails.
 */
export async function supportRepaintBadge(skipEmpty: boolean): Promise<void> {
  const stored = await storageGet(localArea(), KEYS).catch((): Stored<(typeof KEYS)[number]> => ({}));
  if (stored[KEY_HALTED] || (await ownerCall())?.isMade) return paint('!', BADGE_HALT);
  const count = numberOf(stored[KEY_SUPPORT]?.awaiting_user) ?? 0;
  if (count > 0 || !skipEmpty) await paint(count > 99 ? '99+' : count > 0 ? String(count) : '', BADGE_NAVY);
}

export async function ownerCall(): Promise<OwnerCall | undefined> {
  const area = sessionArea();
  const stored: Stored<typeof KEY_CALL> = area ? await storageGet(area, [KEY_CALL]).catch(() => ({})) : {};
  return stored[KEY_CALL];
}

/** Never fails: the main page tells the same. */
async function paint(text: string, color: string): Promise<void> {
  const { action } = platform;
  try {
    // Both in one go, so that two paints never mix the text of one with the colour of the other.
    await Promise.all([action.setBadgeBackgroundColor({ color }), action.setBadgeText({ text })]);
  } catch {
    // told above
  }
}
