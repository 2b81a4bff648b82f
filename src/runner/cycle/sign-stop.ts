import { fieldsOf, textOf } from '../../shared/records';
import type { HeldClaim } from '../../submissions/records';
import { RUN_TEXT } from '../../submissions/run-text';
import { RunStop, stopRun } from '../../submissions/stop';

const NO_TOKEN = ['No USB Token reader found', 'TOKEN_NOT_READY', 'HOST_DISCONNECTED', 'HOST_TIMEOUT'];

/** What a refused signature means for the run; the claims are kept where it waits. */
export function signStop(reply: unknown, held: readonly HeldClaim[]): RunStop {
  const { halted, pin_forgotten, error } = fieldsOf(reply);
  const code = textOf(error) || 'SIGN_FAILED';
  if (halted || code === 'HALTED') return haltStop(pin_forgotten === true);
  if (code === 'PIN_REQUIRED' || code === 'CERT_CHANGED') return stopRun('wait_pin', code, held);
  if (code === 'CERT_UNREADABLE') return stopRun('wait_token', code, held);
  // It was there a moment ago.
  if (NO_TOKEN.includes(code)) return stopRun('wait_token', 'TOKEN_SIGNS_NOTHING', held);
  // The next look at the application tells whether it updates itself.
  if (code === 'HOST_UPDATING' || code === 'HOST_TOO_OLD')
    return stopRun('wait_update', 'HOST_UPDATING', held);
  if (code === 'HOST_NOT_INSTALLED' || code === 'HOST_FORBIDDEN')
    return stopRun('blocked', 'HOST_NOT_INSTALLED', held);
  const text = `تعذّر التوقيع بالفلاشة (${code}). الفواتير فاضلة معتمدة.`;
  return new RunStop('error', code, text);
}

export function haltStop(pinForgotten: boolean): RunStop {
  return new RunStop('halted', 'HALTED', RUN_TEXT[pinForgotten ? 'PIN_FORGOTTEN' : 'HALTED']);
}
