import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** Everything that decides how the stand-in signing application answers. Tests set what they need. */
export interface SigningAppState {
  /** The token in the reader. */
  plugged: boolean;
  organization: string;
  taxId: string;
  /** The end of its certificate, as it prints it; empty for the true one. */
  notAfter: string;
  pin: string;
  triesLeft: number;
  minPinLength: number;
  maxPinLength: number;
  /** How often a PIN was presented to the token. */
  pinPresentations: number;

  /** The application: the PIN it saved for this token, and the code of its own halt. */
  savedPin: string;
  haltCode: string;
  version: string;
  protocol: number;
  caps: readonly string[];
  os: string;
  path: string;
  stray: readonly string[];
  hwid: string;
  update: { state: string; staged: string; last_result: string; last_error: string; next_try_at: number };

  /** How the next update requests end. */
  newVersion: string;
  minExtension: string;
  stageOutcome: 'staged' | 'up_to_date' | 'busy' | 'failed';
  applyOutcome: 'applied' | 'applying' | 'busy' | 'failed' | 'rolled_back';
  installMs: number;

  /** Trouble: every request but an update's waits this long first. */
  delayMs: number;
  /** Reads a sign request, signs nothing and is gone without an answer. */
  diesAfterReading: boolean;
  /** Answers every status, or every sign request, with this error. */
  statusError: string;
  signError: string;
  /** Leaves out this many signatures at the end. */
  missingSignatures: number;
}

export const WORKING_STATE: SigningAppState = {
  plugged: true,
  organization: 'شركة الدلتا للتجارة والتوريدات',
  taxId: 'VATEG-123456789',
  notAfter: '',
  pin: '123456',
  triesLeft: 3,
  minPinLength: 6,
  maxPinLength: 16,
  pinPresentations: 0,
  savedPin: '',
  haltCode: '',
  version: '1.2.0',
  protocol: 2,
  caps: ['update', 'clear_halt'],
  os: 'linux',
  path: '/opt/kavro/eta-signer',
  stray: [],
  hwid: '5f1c0a9be2d74836a1b0c9d8e7f60514',
  update: { state: 'idle', staged: '', last_result: '', last_error: '', next_try_at: 0 },
  newVersion: '1.3.0',
  minExtension: '',
  stageOutcome: 'staged',
  applyOutcome: 'applied',
  installMs: 20,
  delayMs: 0,
  diesAfterReading: false,
  statusError: '',
  signError: '',
  missingSignatures: 0,
};

export function readState(folder: string): SigningAppState {
  return JSON.parse(readFileSync(join(folder, 'state.json'), 'utf8'));
}

/** Replaces the file in one step: the application may be reading it in its own process. */
export function changeState(folder: string, changes: Partial<SigningAppState>): SigningAppState {
  const state = { ...readState(folder), ...changes };
  writeState(folder, state);
  return state;
}

export function writeState(folder: string, state: SigningAppState): void {
  const draft = join(folder, `state-${process.pid}.json`);
  writeFileSync(draft, JSON.stringify(state, null, 2));
  renameSync(draft, join(folder, 'state.json'));
}
