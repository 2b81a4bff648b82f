export interface PinFailure {
  code: 'PIN_LOCKED' | 'PIN_VERIFY_ERROR' | 'PIN_LENGTH_INVALID' | 'PIN_VERIFY_FAILED';
  tries_left: number | null;
}

const LOCKED = /PIN_LOCKED|AUTH_METHOD_BLOCKED/i;
const REFUSED = /PIN_VERIFY_ERROR|PIN_VERIFY_FAILED|PIN_LEN|CKR_PIN|PIN_INCORRECT|PIN_INVALID|PIN_EXPIRED/i;

/**
 * The token's verdict on a PIN, read from the application's error text; null when the PIN never
 * reached the token's counter.
 */
export function parsePinError(text: string): PinFailure | null {
  const tries = /tries_left=(-?\d+)/i.exec(text);
  const triesLeft = tries && Number(tries[1]) >= 0 ? Number(tries[1]) : null;
  if (LOCKED.test(text) || triesLeft === 0) return { code: 'PIN_LOCKED', tries_left: 0 };
  if (!REFUSED.test(text) && triesLeft === null) return null;
  if (/PIN_VERIFY_ERROR/i.test(text)) return { code: 'PIN_VERIFY_ERROR', tries_left: triesLeft };
  if (/PIN_LEN(GTH|_RANGE)/i.test(text)) return { code: 'PIN_LENGTH_INVALID', tries_left: triesLeft };
  return { code: 'PIN_VERIFY_FAILED', tries_left: triesLeft };
}
