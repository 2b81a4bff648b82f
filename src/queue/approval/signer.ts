import { KEY_HALTED } from '../../core/sign-gate/halt';
import { isCertificatePresent, readCertificateBlock } from '../../core/signing-app/certificate';
import { askStatus } from '../../core/signing-app/token-status';
import { fieldsOf, textOf } from '../../shared/records';
import { storedRecord } from '../../shared/storage';
import { asText } from '../../shared/text';
import { signatureBrokenNow } from './sign-broken';
import type { WaitCode } from './wait-texts';

/** Fewest PIN tries left on the token with which anything is approved by itself. */
const PIN_TRIES_MIN = 3;
const STATUS_TIMEOUT_MS = 15_000;
const LOW_PIN_STATES = ['low', 'final_try', 'locked'];

/**
 * Why nothing can be signed unattended right now; null while it can. `probe` asks the signing
 * application, and only when nothing that is known here stands in the way.
 */
export async function signerHindrance(probe: () => Promise<WaitCode | null>): Promise<WaitCode | null> {
  if (await storedRecord(KEY_HALTED)) return 'HALTED';
  if (await signatureBrokenNow()) return 'SIGNATURE_BROKEN';
  return probe();
}

/** One question to the signing application; it signs nothing and sends no PIN. */
export async function probeSigner(): Promise<WaitCode | null> {
  const result = await askStatus(STATUS_TIMEOUT_MS);
  if (!result.ok)
    return result.error === 'HOST_NOT_INSTALLED' || result.error === 'HOST_FORBIDDEN'
      ? 'HOST_NOT_INSTALLED'
      : 'HOST_ERROR';
  const answer = fieldsOf(result.response);
  if (answer.ok !== true) return hindranceOf(textOf(answer.error));
  const token = readCertificateBlock(answer);
  if (!token) return 'HOST_ERROR';
  if (!isCertificatePresent(token)) return 'TOKEN_MISSING';
  const tries = asText(token.tries_left).trim();
  if (tries === '0') return 'TOKEN_LOCKED';
  if (answer.pin_saved !== true) return 'PIN_NOT_SAVED';
  if (tries === '') return 'TOKEN_PIN_TRIES_UNKNOWN';
  const isLow =
    !(Number(tries) >= PIN_TRIES_MIN) || LOW_PIN_STATES.includes(asText(token.pin_state).toLowerCase());
  return isLow ? 'TOKEN_PIN_LOW' : null;
}

function hindranceOf(error: string): WaitCode {
  if (error === 'BRIDGE_NOT_FOUND') return 'HOST_NOT_INSTALLED';
  return /token|reader|certificate|card|slot/i.test(error) ? 'TOKEN_MISSING' : 'HOST_ERROR';
}
