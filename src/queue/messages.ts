import type { Failure } from '../shared/messages';
import type { QueueMode } from './records';

/** What the owner asks of the invoice queue. */

export interface ApproveReply {
  ok: true;
  /** How many items changed. */
  done: number;
  results: readonly ApproveResult[];
}

export interface ApproveResult {
  id: string;
  ok: boolean;
  error?: string;
}

/** A failure after some of many were decided tells how many. */
export type DecideReply = ApproveReply | (Failure & { done?: number });

export type SyncReply =
  /** The queue is kept on this device. */
  | { ok: true; local: true; total: number }
  | {
      ok: true;
      /** Invoices that had not been told of before. */
      new_count: number;
      /** Whether the current state of the queue could be read. */
      list_ok: boolean;
      /** Failed invoices that this version has approved again. */
      retried: number;
      /** Why nothing was approved without the owner, when something could have been. */
      waiting: string;
    }
  | (Failure & { detail?: string });

declare module '../shared/messages' {
  interface Messages {
    'q-sync': { reply: SyncReply };
    'q-approve': { request: { ids: readonly string[] }; reply: DecideReply };
    'q-reject': { request: { ids: readonly string[] }; reply: DecideReply };
    /** The automatic mode starts a run. */
    'set-mode': { request: { mode: QueueMode }; reply: { ok: true; mode: QueueMode } };
  }
}
