/** What the unattended run and the invoice queue store, as every part of the system reads it. */

export type RunPhase =
  | 'idle'
  | 'entering'
  | 'submitting'
  | 'verifying'
  | 'done'
  | 'waiting_login'
  | 'waiting_pin'
  | 'waiting_token'
  | 'updating'
  | 'blocked'
  | 'halted'
  | 'error';

export interface RunRecord {
  phase?: RunPhase;
  code?: string;
  text?: string;
  done?: number;
  total?: number;
  issuer?: { name?: string; branch?: string; activity?: string; branches?: number; activities?: number };
  /** The portal's verdict on the last submitted batch. */
  portal_state?: '' | 'submitted' | 'valid' | 'invalid';
  portal_pending?: number;
  portal_valid?: number;
  portal_invalid?: number;
  at?: number;
}

export interface RunLock {
  owner: string;
  at: number;
}

/** One internal id that was entered on the portal. */
export interface SubmittedRecord {
  state: 'posting' | 'unknown' | 'submitted';
  at: number;
  final?: string;
  uuid?: string;
  problem?: string;
}

export const KEY_RUN = 'quorvalen_run';
export const KEY_RUN_LOCK = 'quorvalen_run_lock';
export const KEY_SUBMITTED = 'quorvalen_submitted';

/** A run lock younger than this counts as held. */
export const RUN_LOCK_TTL_MS = 3 * 60_000;

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_RUN]: RunRecord;
    [KEY_RUN_LOCK]: RunLock;
    [KEY_SUBMITTED]: Record<string, SubmittedRecord>;
  }
}
