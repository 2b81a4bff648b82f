import type { PortalDocInfo } from '../../portal/calls/answers';
import type { ClaimedInvoice } from '../../queue/invoice-queue';
import type { HeldClaim } from '../../submissions/records';
import type { Run } from '../cycle/portal-login';
import { type FindListed, readDrafts } from '../portal/copies';
import type { BuiltIssuer } from '../taxpayer/build-issuer';

/** What one pass of the work knows; it is forgotten at its end. */
export interface RunContext extends Run {
  total: number;
  /** Documents that this pass put on the portal, or found there. */
  added: AddedDocument[];
  /** What the owner is told of invoices that were refused for good. */
  notes: string[];
  /** Ids that were asked for: none is asked for twice in a pass. */
  asked: Set<string>;
  findListed: FindListed;
  /** Those at which the portal failed when it had to prepare them for signing. */
  unprepared: Claim[];
  /** It has prepared others. */
  isPreparing?: boolean;
  drafts?: readonly PortalDocInfo[];
  issuerBuilt?: BuiltIssuer;
}

export interface AddedDocument {
  internalId: string;
  uuid: string;
  longId: string;
}

/** An approved invoice that its queue handed out to be entered. */
export interface Claim extends ClaimedInvoice {
  /** When it was handed out or renewed. */
  claimedAt: number;
  /** Its last signature was refused by the portal and must not be used again. */
  resign?: true;
  /** What the portal has under its number, all invalid. */
  deadCopies?: readonly string[];
}

/** The portal's drafts, read once in a pass. */
export async function loadDrafts(run: RunContext): Promise<readonly PortalDocInfo[]> {
  run.drafts ??= await readDrafts(run);
  return run.drafts;
}

export function heldOf(claims: readonly Claim[]): HeldClaim[] {
  return claims.map(({ id, claim_token }) => ({ id, claim_token }));
}
