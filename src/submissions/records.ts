/** What the unattended run stores, as every part of the system reads it. */

/**
 * A call that leaves its page once at the most. The page itself remembers it, so that a worker that was
 * ended around the call can still learn its answer, or that it never left. Stored before it is sent.
 */
export interface OneTimeCall {
  id: string;
  tabId: number;
  /** The very page: the tab's next one, even at the same address, remembers nothing. */
  documentId: string;
  /** It leaves before this time or never; calls of older versions have none. */
  until?: number;
}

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

/** A claim of a queue item that is kept while the run waits. */
export interface HeldClaim {
  id: string;
  claim_token: string;
}

/** Times are milliseconds since the epoch; 0 and an absent field both mean that there is none. */
export interface RunRecord {
  phase?: RunPhase;
  code?: string;
  text?: string;
  /** Time of the last write. */
  at?: number;
  done?: number;
  total?: number;
  finished_at?: number;
  issuer?: {
    name?: string;
    /** His tax number. */
    rin?: string;
    branch?: string;
    activity?: string;
    branches?: number;
    activities?: number;
  };

  /** The tab of the tax portal that the run uses. */
  tabId?: number;
  /** The tax number as which that is logged in; empty while it isn't. */
  taxRin?: string;
  /** The runner opened that tab itself. */
  tabOpened?: boolean;
  /** What the owner was told or asked once in the present wait. */
  tabNotified?: boolean;
  loginNotified?: boolean;
  pinPrompted?: boolean;
  /** A saved login was typed in the present wait; never twice. */
  portalLoginAttempted?: boolean;
  pin_needed?: boolean;

  /** Beginnings of the waits for the portal login, the token and the signing application's update. */
  waitSince?: number;
  tokenWaitSince?: number;
  updateSince?: number;
  /** Since when the portal or the account server doesn't answer. */
  outageSince?: number;
  /** Other errors in a row, and until when only the owner's button tries again. */
  errorCount?: number;
  retryAfter?: number;

  held?: readonly HeldClaim[];

  /** The portal's verdict on the last submitted batch. */
  portal_state?: '' | 'submitted' | 'valid' | 'invalid';
  portal_pending?: number;
  portal_valid?: number;
  portal_invalid?: number;
}

export interface RunLock {
  owner: string;
  at: number;
}

/** What tells a document from others with its number; an empty or missing field isn't known. */
export interface Likeness {
  kind: string;
  buyerId: string;
  buyer: string;
  total?: number;
  /** Older records don't tell. */
  issuedAt?: string;
}

/**
 * One document that was, or may have been, entered on the portal. It is on disk before the document
 * leaves, and as long as it says "posting" or "unknown" only the portal can tell what became of it.
 */
export interface SubmittedRecord {
  state: 'posting' | 'unknown' | 'submitted';
  /** When the record last changed its state. */
  at: number;
  /** The extension's version that signed the document. */
  ver?: string;
  /** The queue's item, and the claim under which it was entered. */
  item_id?: string;
  claim_token?: string;
  /** The queue's owner knows that the document was submitted. */
  reported?: boolean;
  uuid?: string;
  longId?: string;
  /** What the portal had under the document's number before, all invalid: it says nothing of this attempt. */
  deadCopies?: readonly string[];
  /** By which the portal's list is searched while its uuid is not known. */
  likeness?: Likeness;
  /** The portal's id of the submission that carried the document. */
  submission?: string;
  /** The call that was to carry it there. */
  call?: OneTimeCall;
  final?: 'valid' | 'invalid' | 'duplicate' | 'unsettled';
  /** Keeps the document out of everything that happens by itself. */
  problem?: string;
  /** When its owner looked for it after a lost answer, and didn't find it: it goes again unless the run finds it. */
  missedAt?: number;
  /** Why the account server will never take the report. */
  refused?: string;
  duplicate?: { existing_uuid: string; duplicate_uuid: string };
  /** How often the queue's owner refused the portal's verdict. */
  statusTries?: number;
  doc_kind?: 'receipt';
  /** The receipt before it on its point-of-sale device; empty for the first. */
  previous?: string;
  /** The portal's verdict on a receipt. Older versions took each for valid that was only taken. */
  judged?: true;
  /** The company whose portal login entered the document. */
  rin?: string;
  /** The document's number, where another company's or a receipt's record stands under it. */
  internal_id?: string;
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
