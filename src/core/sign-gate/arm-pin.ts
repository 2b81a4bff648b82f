import type { Failure, Incoming } from '../../shared/messages';
import { textOf } from '../../shared/records';
import { sessionArea, storageSet } from '../../shared/storage';
import { tokenPinBounds } from '../signing-app/token-status';
import { KEY_ARMED_PIN } from './armed-pin';
import { gateChain } from './gate-chain';
import { haltedReply } from './halt';
import { currentHalt } from './open-ends';
import type { Refusal } from './sign-reply';

export type ArmPinReply = { ok: true } | WrongLength | Failure | Refusal;

/** With the lengths that the token takes, which the portal's panel can't ask it for. */
interface WrongLength extends Failure {
  min_pin_len: number;
  max_pin_len: number;
}

/** `forRun`: a run waits for the PIN, and no press of the portal's sign button may have it. */
export function armPin(request: Incoming<'arm-pin'>, forRun = false): Promise<ArmPinReply> {
  const pin = textOf(request.pin);
  return gateChain(async () => {
    if (/[^!-~]/.test(pin)) return { ok: false, error: 'PIN_NOT_ENGLISH' };
    const { min, max } = await tokenPinBounds();
    if (pin.length < min || pin.length > max)
      return { ok: false, error: 'PIN_LENGTH_INVALID', min_pin_len: min, max_pin_len: max };
    const halt = await currentHalt();
    if (halt) return haltedReply(halt);
    const area = sessionArea();
    if (!area) return { ok: false, error: 'PIN_NOT_KEPT' };
    await storageSet(area, { [KEY_ARMED_PIN]: { pin, at: Date.now(), ...(forRun && { forRun }) } });
    return { ok: true };
  });
}
