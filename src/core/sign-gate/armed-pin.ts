import type { Failure, Incoming } from '../../shared/messages';
import { textOf } from '../../shared/records';
import { sessionArea, storageGet, storageRemove, storageSet } from '../../shared/storage';
import { tokenPinBounds } from '../signing-app/token-status';
import { gateChain } from './gate-chain';
import { haltedReply } from './halt';
import { currentHalt } from './open-ends';
import type { Refusal } from './sign-reply';

/** The PIN that the owner typed for the next signature: presented once, or dead after two minutes. */
export interface ArmedPin {
  pin: string;
  at: number;
}

/** Stands in the session area only, which never reaches the disk. */
export const KEY_ARMED_PIN = 'quorvalen_armed_pin';
export const ARMED_PIN_TTL_MS = 2 * 60_000;

export type ArmPinReply = { ok: true } | Failure | Refusal;

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_ARMED_PIN]: ArmedPin;
  }
}

export function armPin(request: Incoming<'arm-pin'>): Promise<ArmPinReply> {
  const pin = textOf(request.pin);
  return gateChain(async () => {
    if (/[^!-~]/.test(pin)) return { ok: false, error: 'PIN_NOT_ENGLISH' };
    const { min, max } = await tokenPinBounds();
    if (pin.length < min || pin.length > max) return { ok: false, error: 'PIN_LENGTH_INVALID' };
    const halt = await currentHalt();
    if (halt) return haltedReply(halt);
    const area = sessionArea();
    if (!area) return { ok: false, error: 'PIN_NOT_KEPT' };
    await storageSet(area, { [KEY_ARMED_PIN]: { pin, at: Date.now() } });
    return { ok: true };
  });
}

/**
 * Takes the armed PIN out of storage, the empty text when none is alive. Called by tasks of the gate
 * chain. Fails when the PIN could not be removed: it must not be there for a second signature.
 */
export async function takeArmedPin(): Promise<string> {
  const area = sessionArea();
  const armed = area && (await storageGet(area, [KEY_ARMED_PIN]))[KEY_ARMED_PIN];
  if (!armed) return '';
  await area.remove(KEY_ARMED_PIN);
  return isAlive(armed, Date.now()) ? armed.pin : '';
}

/** Called by tasks of the gate chain. */
export async function dropArmedPin(): Promise<void> {
  const area = sessionArea();
  if (area) await storageRemove(area, [KEY_ARMED_PIN]);
}

/** A clock that steps back by a second doesn't kill a fresh PIN. */
function isAlive({ at }: ArmedPin, now: number): boolean {
  return now - at >= -1000 && now - at < ARMED_PIN_TTL_MS;
}
