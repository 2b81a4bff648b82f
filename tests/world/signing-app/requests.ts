/*
 * Turns one request into the signing application's answer object. Each call reads the state from
 * the folder afresh; a status request only reads it, while clearing the halt, forgetting the PIN
 * and presenting a PIN write their outcome back for the next call. Signing passes through the
 * standing refusals, then the PIN, and only then reaches the signer, so a refused request yields
 * no signatures.
 */
import { X509Certificate } from 'node:crypto';
import type { Certificate } from '../certificate';
import { cmsSigner } from './cms';
import { changeState, readState, type SigningAppState } from './state';

export interface Request {
  cmd?: string;
  op?: string;
  digests?: readonly string[];
  pin?: string;
  remember_pin?: boolean;
}

const TRIES = 3;

/** Answers one request and leaves the token and the application in the state that follows from it. */
export function answerFor(folder: string, request: Request, certificate: Certificate): object {
  const state = readState(folder);
  if (request.cmd === 'status') return status(state, certificate);
  if (request.cmd === 'clear_halt') {
    changeState(folder, { haltCode: '' });
    return { ok: true };
  }
  if (request.cmd === 'forget_pin') {
    changeState(folder, { savedPin: '' });
    return { ok: true, pin_saved: false };
  }
  // A request without `cmd` signs as well; the same absence picks the shape of the answer at the
  // end.
  const signing = request.cmd === undefined || request.cmd === 'sign_batch';
  if (!signing || !request.digests) return { ok: false, error: 'UNKNOWN_COMMAND' };

  // The PIN is presented only when nothing else refuses, so a halted or unplugged token loses no
  // try.
  const refused = refusal(state) ?? presentPin(folder, state, request);
  if (refused) return { ok: false, ...refused };
  const sign = cmsSigner(certificate);
  // With 5 digests and 2 missing signatures the first 3 are signed, and the answer doesn't mention
  // the shortage.
  const signed = request.digests.slice(0, request.digests.length - state.missingSignatures);
  const signatures = signed.map((digest) => sign(Buffer.from(digest, 'hex')));
  return request.cmd ? { signatures } : { ok: true, cms: signatures };
}

function status(state: SigningAppState, { certificate }: Certificate): object {
  const { version, os, protocol, caps, update, path, stray, hwid } = state;
  const answer = {
    pin_saved: state.plugged && state.savedPin !== '',
    host: version && { version, build: 1, os, arch: 'x64', protocol, caps, update, path, stray, hwid },
  };
  // A set `statusError` wins over an unplugged token. Either way the host and `pin_saved` are
  // still reported.
  const error = state.statusError || (state.plugged ? '' : 'No USB Token reader found');
  if (error) return { ok: false, error, ...answer, stdout: '{}' };
  const { validTo, fingerprint256 } = new X509Certificate(certificate);
  // `pin_state` is looked up by the tries left: 0 is locked, 1 is final_try, 2 is low. At 3 the
  // lookup gives undefined and JSON.stringify drops the key.
  const token = {
    certificate: 'present',
    tax_id: state.taxId,
    organization: state.organization,
    not_after: state.notAfter || validTo,
    tries_left: state.triesLeft,
    cert_sha256: fingerprint256.replaceAll(':', '').toLowerCase(),
    min_pin_len: state.minPinLength,
    max_pin_len: state.maxPinLength,
    pin_state: ['locked', 'final_try', 'low'][state.triesLeft],
  };
  return { ok: true, ...answer, stdout: JSON.stringify(token) };
}

function refusal(state: SigningAppState): object | undefined {
  if (state.haltCode) return { error: 'HALTED', halt_code: state.haltCode, tries_left: state.triesLeft };
  if (state.signError) return { error: state.signError };
  if (!state.plugged) return { error: 'CERT_UNREADABLE' };
  return undefined;
}

/** Shows the token the typed PIN, else the saved one; undefined when the token took it. */
function presentPin(folder: string, state: SigningAppState, request: Request): object | undefined {
  const pin = request.pin || state.savedPin;
  if (!pin) return { error: 'PIN_REQUIRED' };
  // A PIN of the wrong length is turned away before it counts as a presentation, so it costs no
  // try.
  if (pin.length < state.minPinLength || pin.length > state.maxPinLength)
    return { error: 'PIN_LENGTH_INVALID' };
  if (state.triesLeft === 0) return { error: 'PIN_LOCKED tries_left=0' };

  const pinPresentations = state.pinPresentations + 1;
  if (pin === state.pin) {
    // Without `remember_pin` an already saved PIN stays as it was, even when another was typed.
    const savedPin = request.remember_pin ? pin : state.savedPin;
    changeState(folder, { pinPresentations, triesLeft: TRIES, savedPin });
    return undefined;
  }
  const triesLeft = state.triesLeft - 1;
  // Only a failed saved PIN is forgotten. Kept, it would use up another try with each request that
  // brings no PIN. From 3 tries, a wrong saved PIN leaves 2 and adds `pin_forgotten`; a wrong
  // typed one leaves 2 and keeps the saved PIN.
  const forgets = !request.pin;
  changeState(folder, { pinPresentations, triesLeft, savedPin: forgets ? '' : state.savedPin });
  const error = triesLeft === 0 ? 'PIN_LOCKED' : 'PIN_VERIFY_FAILED';
  return { error: `${error} tries_left=${triesLeft}`, ...(forgets && { pin_forgotten: true }) };
}
