import { neighbours } from '../core/neighbours';
import { armPin } from '../core/sign-gate/arm-pin';
import { isPinArmed } from '../core/sign-gate/armed-pin';
import type { Failure, Incoming } from '../shared/messages';
import { APP_PAGE, openOwnPage } from '../shared/own-pages';
import type { Sender } from '../shared/platform';
import { quietly } from '../shared/quietly';
import { localArea, storageSet, storedRecord } from '../shared/storage';
import { sanitizePortalHud } from '../submissions/portal-hud';
import { KEY_RUN } from '../submissions/records';
import { isLoggedInPage, notePortalLive } from './portal-presence';

/** The messages of the status panel on the tax portal, and the arming of the PIN that it shares with the pages. */

/** When the owner last asked for the main page from the portal; it then puts the focus on its PIN field. */
const KEY_FOCUS_PIN_AT = 'quorvalen_focus_pin_at';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_FOCUS_PIN_AT]: number;
  }
}

const PIN_NOT_REQUESTED: Failure = { ok: false, error: 'PIN_NOT_REQUESTED' };

/** Keeps the PIN for the next signature and lets the run that may be waiting for it go on. */
export async function armPinAndRun(message: Incoming<'arm-pin'>) {
  const armed = await armPin(message);
  if (armed.ok) neighbours.runner.kick('pin');
  return armed;
}

/** A web page could lure a PIN out of its visitor: only a run that waits for one takes it from the portal. */
export async function armPinFromPortal(message: Incoming<'portal-hud-arm-pin'>) {
  const run = await storedRecord(KEY_RUN);
  return run?.phase === 'waiting_pin' ? armPinAndRun(message) : PIN_NOT_REQUESTED;
}

export async function resumeForToken(): Promise<void> {
  const run = await storedRecord(KEY_RUN);
  if (run?.phase === 'waiting_token') neighbours.runner.kick('tick');
}

export async function syncPortalPanel(_message: unknown, sender: Sender) {
  notePortalLive({ open: true, loggedIn: isLoggedInPage(sender.url ?? '') });
  const run = await storedRecord(KEY_RUN);
  if (run?.phase === 'waiting_login') neighbours.runner.kick('tick');
  return { ok: true as const, state: sanitizePortalHud(run), pin_armed: await isPinArmed() };
}

export async function openAppFromPortal() {
  quietly(() => storageSet(localArea(), { [KEY_FOCUS_PIN_AT]: Date.now() }));
  await openOwnPage(APP_PAGE);
  return { ok: true as const };
}
