import { neighbours } from '../core/neighbours';
import { armPin } from '../core/sign-gate/arm-pin';
import { isPinArmed } from '../core/sign-gate/armed-pin';
import { KEY_HALTED } from '../core/sign-gate/halt';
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

/** Keeps the PIN for the run that waits for it, which goes on, else for the next signature. */
export async function armPinAndRun(message: Incoming<'arm-pin'>) {
  return arm(message, await doesRunWait());
}

/** A web page could lure a PIN out of its visitor: only a run that waits for one takes it from the portal. */
export async function armPinFromPortal(message: Incoming<'portal-hud-arm-pin'>) {
  return (await doesRunWait()) ? arm(message, true) : PIN_NOT_REQUESTED;
}

async function doesRunWait(): Promise<boolean> {
  return (await storedRecord(KEY_RUN))?.phase === 'waiting_pin';
}

async function arm(message: Incoming<'arm-pin'>, forRun: boolean) {
  const armed = await armPin(message, forRun);
  if (armed.ok) neighbours.runner.kick('pin');
  return armed;
}

export async function resumeForToken(): Promise<void> {
  const run = await storedRecord(KEY_RUN);
  if (run?.phase === 'waiting_token') neighbours.runner.kick('tick');
}

export async function syncPortalPanel(_message: unknown, sender: Sender) {
  notePortalLive({ open: true, loggedIn: isLoggedInPage(sender.url ?? '') });
  const run = await storedRecord(KEY_RUN);
  if (run?.phase === 'waiting_login' || run?.code === 'LOGIN_TIMEOUT') neighbours.runner.kick('tick');
  const halted = (await storedRecord(KEY_HALTED)) !== undefined;
  return { ok: true as const, state: sanitizePortalHud(run), pin_armed: await isPinArmed('press'), halted };
}

export async function openAppFromPortal() {
  quietly(() => storageSet(localArea(), { [KEY_FOCUS_PIN_AT]: Date.now() }));
  await openOwnPage(APP_PAGE);
  return { ok: true as const };
}
