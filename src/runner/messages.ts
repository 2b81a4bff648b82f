import type { Failure } from '../shared/messages';

/** What the owner asks of the unattended run. */

export type CancelReply =
  | { ok: true; uuid: string; status: 'cancelled' }
  /** With `portalCancelled` the portal did cancel, only the queue has not taken it in yet. */
  | (Failure & { portalCancelled?: boolean });

declare module '../shared/messages' {
  interface Messages {
    /** Answered at once; the run itself shows in its record. */
    'run-now': { reply: { ok: true } };
    /** From now on the linked account's invoices go out under this tax number, over which the run stopped. */
    'run-for-company': { request: { taxNumber: string }; reply: { ok: true } };
    /** A run that waited for the owner's consent may start. */
    'consent-agreed': { reply: { ok: true; cleared: boolean } | Failure };
    /**
     * Whether the owner found a document on the portal whose submission got no answer. The portal's id of it
     * is only needed when it can't be found by its number ("NOT_LISTED").
     */
    'q-attention': {
      request: { id: string; found: boolean; uuid?: string };
      reply: { ok: true } | Failure;
    };
    /** Withdraws a document that the portal has found valid. */
    'q-cancel': {
      request: { id: string; uuid: string; confirmed: true; reason: string };
      reply: CancelReply;
    };
  }
}
