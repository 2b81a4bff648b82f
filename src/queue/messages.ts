import type { Failure } from '../shared/messages';

/** What the owner asks of the invoice queue and of the run. */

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

export type CancelReply =
  | { ok: true; uuid: string; status: 'cancelled' }
  /** With `portalCancelled` the portal did cancel, only the queue has not taken it in yet. */
  | (Failure & { portalCancelled?: boolean });

declare module '../shared/messages' {
  interface Messages {
    'q-sync': { reply: { ok: true } };
    'q-approve': { request: { ids: readonly string[] }; reply: ApproveReply };
    'q-reject': { request: { ids: readonly string[] }; reply: ApproveReply };
    'q-cancel': {
      request: { id: string; uuid: string; confirmed: true; reason: string };
      reply: CancelReply;
    };
  }
}
