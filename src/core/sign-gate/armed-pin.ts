import { sessionArea, storageGet, storageRemove } from '../../shared/storage';

/** The PIN that the owner typed for the next signature: presented once, or dead after two minutes. */
export interface ArmedPin {
  pin: string;
  at: number;
  /** A run was waiting for it: nothing else may have it. */
  forRun?: true;
}

/** Who asks for a PIN: a run may have any, a press of the portal's sign button any that no run waited for. */
export type PinUser = 'run' | 'press';

/** Stands in the session area only, which never reaches the disk. */
export const KEY_ARMED_PIN = 'quorvalen_armed_pin';
export const ARMED_PIN_TTL_MS = 2 * 60_000;

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_ARMED_PIN]: ArmedPin;
  }
}

/**
 * Takes the PIN that the user may have out of storage, the empty text when none is alive. Called by tasks of
 * the gate chain. Fails when the PIN could not be removed: it must not be there for a second signature.
 */
export async function takeArmedPin(user: PinUser | null): Promise<string> {
  const armed = user && (await pinFor(user));
  if (!armed) return '';
  await sessionArea()?.remove(KEY_ARMED_PIN);
  return isAlive(armed) ? armed.pin : '';
}

/** Whoever it is for. Called by tasks of the gate chain. */
export async function dropArmedPin(): Promise<void> {
  const area = sessionArea();
  if (area) await storageRemove(area, [KEY_ARMED_PIN]);
}

/** Whether a PIN waits for the user's next signature. */
export async function isPinArmed(user: PinUser): Promise<boolean> {
  const armed = await pinFor(user);
  return armed !== undefined && isAlive(armed);
}

async function pinFor(user: PinUser): Promise<ArmedPin | undefined> {
  const area = sessionArea();
  const armed = area ? (await storageGet(area, [KEY_ARMED_PIN]))[KEY_ARMED_PIN] : undefined;
  return user === 'run' || !armed?.forRun ? armed : undefined;
}

/** A clock that steps back by a second doesn't kill a fresh PIN. */
function isAlive({ at }: ArmedPin): boolean {
  const age = Date.now() - at;
  return age >= -1000 && age < ARMED_PIN_TTL_MS;
}
