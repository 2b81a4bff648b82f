import type { Failure } from '../../shared/messages';

/** What the operations of the device's own queue take and answer. */

/** An item or a claim by its id; most operations also take an invoice number. */
export type ItemRef = string | { id: string };

export type PutReply =
  | {
      ok: true;
      id: string;
      problems: readonly string[];
      /** The queue holds this invoice, or another with its number, and changed nothing. */
      duplicate?: true;
      /** Whether that one came with the same content. */
      same_content?: boolean;
      status?: string;
    }
  | Failure;

export type DecisionReply = { ok: true; id: string; status: string } | Failure;

/** The portal holds the document twice. */
export interface PortalDuplicate extends Failure {
  error: 'PORTAL_DUPLICATE';
  duplicate: { existing_uuid: string; duplicate_uuid: string };
}
