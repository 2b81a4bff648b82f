import { isRecent } from '../../shared/recent';
import { localArea, storageGet } from '../../shared/storage';
import { KEY_RUN, KEY_RUN_LOCK, RUN_LOCK_TTL_MS, type RunPhase } from '../../submissions/records';
import { neighbours } from '../neighbours';
import { isPinArmed } from '../sign-gate/armed-pin';
import { isInstallRunning } from './host-state';
import { formerPinEntry, openPinEntry } from './pin-entries';
import { changeUpdateRecord, KEY_HOST_UPDATE } from './update-record';

const SIGN_QUIET_WINDOW_MS = 60_000;

const ALLOWED_INSTALL_PHASES: readonly RunPhase[] = [
  'idle',
  'done',
  'waiting_login',
  'waiting_token',
  'error',
  'blocked',
  'halted',
  'waiting_pin',
];

let nativeInFlight = 0;
let lastSignAt = 0;

/**
 * Counts a call to the signing application until it settles; the count is up before the call starts.
 * A caller that must not meet an install looks at the application's class inside the counted call:
 * an install closes the class first and then looks at this count, so one of them always sees the other.
 */
export async function trackNativeCall<T>(start: () => Promise<T>): Promise<T> {
  nativeInFlight += 1;
  try {
    return await start();
  } finally {
    nativeInFlight -= 1;
  }
}

export function getNativeInFlightCount(): number {
  return nativeInFlight;
}

/** Notes that a signature was just made. */
export async function recordSignActivity(): Promise<void> {
  const now = Date.now();
  lastSignAt = now;
  // Without the stored time the one in memory still holds back installs.
  await changeUpdateRecord(() => ({ lastSignAt: now })).catch(() => undefined);
}

export interface InstallMoment {
  /** The run's phase as its caller knows it; else the stored one. */
  phase?: RunPhase;
  /** The run itself waits for this install. */
  forRequiredStep?: boolean;
}

type InstallVerdict = { ok: true } | { ok: false; reason: string };

export async function canInstallNow(moment: InstallMoment = {}): Promise<InstallVerdict> {
  const stored = await storageGet(localArea(), [KEY_HOST_UPDATE, KEY_RUN, KEY_RUN_LOCK]);
  const phase = moment.phase ?? stored[KEY_RUN]?.phase ?? 'idle';
  const signedAt = Math.max(lastSignAt, stored[KEY_HOST_UPDATE]?.lastSignAt ?? 0);
  const lockedAt = stored[KEY_RUN_LOCK]?.at ?? 0;
  const forRun = moment.forRequiredStep === true;
  const pinArmed = await isPinArmed('run');
  const formerEntry = await formerPinEntry();

  // Judged after the last wait, so that nothing can begin between the look and the answer.
  const pinEntry = openPinEntry() ?? formerEntry;
  const hindrances: [boolean, string][] = [
    [pinEntry === 'page', 'PIN_ENTRY_OPEN'],
    // Between the PIN and the press that it is for; a run that waits for the install keeps its PIN.
    [!forRun && (pinArmed || pinEntry === 'portal'), 'PIN_ENTRY_OPEN'],
    [nativeInFlight > 0, 'NATIVE_IN_FLIGHT'],
    // A reload of the extension would close the port, and the browser then ends the installing application.
    [isInstallRunning(), 'ALREADY_UPDATING'],
    [
      !ALLOWED_INSTALL_PHASES.includes(phase) && !(forRun && phase === 'updating'),
      `PHASE_${phase.toUpperCase()}`,
    ],
    [!forRun && neighbours.runner.isBusy(), 'RUN_BUSY'],
    [!forRun && isRecent(lockedAt, RUN_LOCK_TTL_MS), 'RUN_LOCKED'],
    [!forRun && isRecent(signedAt, SIGN_QUIET_WINDOW_MS), 'SIGN_QUIET_WINDOW'],
  ];
  const found = hindrances.find(([hinders]) => hinders);
  return found ? { ok: false, reason: found[1] } : { ok: true };
}
