import type { Company } from '../company/company';
import type { Problem } from '../documents/problem-codes';
import type { Failure } from '../shared/messages';
import type { Fields } from '../shared/records';
import type { HeldClaim, SubmittedRecord } from '../submissions/records';
import type { Submission } from '../submissions/submitted';
import type { DecideReply } from './messages';
import type { Referred, Referring } from './referred';

/**
 * The invoices of one account, kept by the account server or by this device. Whatever takes several steps
 * chooses its queue once (`invoiceQueue`) and keeps it: another account may be linked meanwhile.
 */
export interface InvoiceQueue {
  readonly keptBy: 'server' | 'device';
  /** Whose invoices they are, and whose settings hold for them. */
  readonly company: Company;
  /** As last read; none once another account is linked. */
  items(): Promise<readonly QueuedInvoice[]>;
  /** Reads anew what other devices and sources have done. */
  refresh(): Promise<RefreshReply>;
  /** Whether this device may enter any of them now; the pages know why not. */
  mayEnter(): Promise<boolean>;
  /** False where the server hangs that keeps two devices apart: nothing can be claimed. */
  isInReach(): boolean;
  /** The owner's decision about invoices. */
  decide(decision: Decision, ids: readonly string[]): Promise<DecideReply>;

  /** Hands out some of the wanted invoices for this run alone. */
  claim(wanted: WantedClaims): Promise<ClaimReply>;
  /** The same claim with more time; undefined when the invoice is no longer ours. */
  renew(claim: HeldClaim): Promise<ClaimedInvoice | undefined>;
  /** Whether a claim still stands, or its invoice is on its way to the portal, as far as this device knows. */
  standOf(id: string): Promise<'claimed' | 'leaving' | 'free'>;
  /** The invoice is about to leave for the portal; a refusal keeps it here. */
  announce(claim: HeldClaim): Promise<{ ok: true } | Failure>;
  /** It is certain that the portal got nothing, so the invoice may be entered again. */
  takeBack(claim: HeldClaim): Promise<void>;
  /** The run leaves these for later. Gives those that the next one renews; the others their owner may correct till then. */
  release(claims: readonly HeldClaim[]): Promise<readonly HeldClaim[]>;

  /** The portal has the invoice; with `wasLost` only its list told so. */
  reportSubmitted(submission: Submission, wasLost?: boolean): Promise<SubmittedReply>;
  /** Nobody can tell whether the portal has it: the owner has to look. */
  reportLost(submission: Submission): Promise<void>;
  /** False when the queue did not take the refusal. Without a claim only this device is told. */
  reportRejected(claim: HeldClaim, text: string): Promise<boolean>;
  /** The portal's verdict on what this device entered; the verdict that then holds. */
  reportVerdict(
    record: Pick<SubmittedRecord, 'claim_token' | 'likeness'>,
    report: VerdictReport,
  ): Promise<Verdict | 'refused' | 'later'>;
  /** What the portal found of another device's entry. */
  noteVerdict(report: VerdictReport): Promise<void>;
  /** Has those of these documents back among its items that were through, and had left it. */
  bringBack(documents: readonly { internalId: string; uuid: string }[]): Promise<void>;
  /** Why the queue did not take the cancellation; empty when it did. */
  reportCancelled(document: { id: string; uuid: string }, reason: string): Promise<string>;
  /** The owner has looked: the device that holds the sale never entered it. False when that could not be stored. */
  enterAnew(id: string): Promise<boolean>;
  /** What the portal, or the records of it, tell of an invoice to which a note refers. */
  noteReferred(id: string, number: string, referred: Referred): Promise<unknown>;
  /** The owner's codes on the portal, for invoices that came without; null where nobody picks one for them. */
  offerItemCodes(codes: readonly object[]): Promise<{ ok: true; body: Fields } | Failure | null>;

  /** Keeps other devices from sending these e-receipts; by id, those that this one may not send, and why. */
  claimReceipts(ids: readonly string[]): Promise<ReadonlyMap<string, Refusal>>;
  /** It is certain that the portal got none of them. */
  takeBackReceipts(ids: readonly string[]): Promise<void>;
  /** The portal took them; a failure is made good when they are next offered as approved. */
  reportReceipts(receipts: readonly { id: string; uuid: string }[]): Promise<void>;
  /** The documents of those that this device has sent, by their uuids in lower case. */
  sentReceipts(receipts: readonly ReceiptRef[]): Promise<ReadonlyMap<string, object>>;
  /** What the portal found of receipts that it took; gives the ids of those that the queue knows. */
  judgeReceipts(verdicts: readonly VerdictReport[]): Promise<ReadonlySet<string>>;
}

/** A receipt as the portal names it. */
export interface ReceiptRef {
  uuid: string;
  /** Its number. */
  internalId: string;
}

export type Decision = 'approve' | 'reject';

/** An invoice as far as the run reads it. */
export interface QueuedInvoice extends Referring {
  id: string;
  seq?: number;
  internal_id?: string;
  status?: string;
  legacy?: boolean;
  problems?: readonly Problem[];
  eta_uuid?: string;
  error_text?: string;
  doc_kind?: string;
  document?: object | null;
  issued_at?: string;
  /** Seconds or milliseconds since the epoch, or ISO 8601. */
  lease_expires_at?: string | number;
  was_contested?: true;
  former_numbers?: ClaimedInvoice['former_numbers'];
  /** As of a claim, where another device has had its number. */
  toldBy?: ClaimedInvoice['toldBy'];
}

export type RefreshReply =
  | { ok: true; local: true; total: number }
  | {
      ok: true;
      /** Invoices that had not been told of before. */
      new_count: number;
      /** Whether the current state of the queue could be read. */
      list_ok: boolean;
    }
  | Failure;

export interface WantedClaims {
  /** In the order in which they are to be entered. */
  ids: readonly string[];
  issuer: object;
  activity: string;
}

export type ClaimReply =
  | {
      ok: true;
      claimed: ClaimedInvoice[];
      refused: RefusedClaim[];
      /** All that need not be asked for again in this run. */
      asked: readonly string[];
    }
  | Failure;

export interface ClaimedInvoice extends HeldClaim {
  internal_id: string;
  document: Fields;
  /** The seller is still to be filled in. */
  issuer_from_portal?: boolean;
  /** Another device may have entered it as an e-receipt. */
  was_contested?: true;
  /** Another device may have entered it until then. */
  contested_at?: number;
  /** Another device may have entered it under one of these. */
  former_numbers?: readonly string[];
  /** The portal may have another sale of its number, buyer and total: when it was written or what is sold differs then. */
  toldBy?: 'time' | 'goods';
}

export interface Refusal {
  error: string;
  /** The other device may enter it as the other kind of document. */
  isOtherKind?: boolean;
  /** Another device has held it for a day. */
  isStuck?: boolean;
}

export interface RefusedClaim extends Refusal {
  id: string;
  problems?: readonly Problem[];
  /** The invoice, where another device may have entered it and only the portal can tell this queue. */
  elsewhere?: ClaimedInvoice;
}

export type SubmittedReply =
  | { ok: true }
  /** To be reported again. */
  | { ok: false; error: 'LATER' }
  /** Never to be reported again. */
  | { ok: false; error: 'SERVER_STATE_MISMATCH' }
  | { ok: false; error: 'REPORT_REFUSED'; refused: string }
  | { ok: false; error: 'PORTAL_DUPLICATE'; duplicate: NonNullable<SubmittedRecord['duplicate']> };

export type Verdict = 'valid' | 'invalid';

export interface VerdictReport {
  id: string;
  status: Verdict;
  uuid?: string;
  long_id?: string;
  errors?: string;
  client_version?: string;
}
