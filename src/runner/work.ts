import type { QueuedInvoice } from '../queue/invoice-queue';
import { mustWait } from '../queue/item';
import type { SkipEntry } from '../queue/records';
import { isPutOff } from '../queue/skipped';
import { ITEM_CODE_PENDING_APPROVAL } from '../queue/status';
import { isRecent } from '../shared/recent';
import { fieldsOf, isFields, listOf } from '../shared/records';
import { parseTime } from '../shared/server-time';
import { westernDigits } from '../shared/typed-figure';
import { isOwned, type Submission } from '../submissions/submitted';
import { areDifferent, isOfAnother, likenessOf } from './portal/likeness';
import { LIST_LAG_MS } from './portal/recent-documents';

const LONGEST_LEASE_MS = 60 * 60_000;

/** A refused invoice is among them: the worker may have ended before the refusal was through. */
const MAY_BE_OPEN = ['approved', 'signing', 'posting', 'attention', 'failed', 'rejected'];

export interface Work {
  /** Invoices to claim and enter. */
  candidates: QueuedInvoice[];
  receiptCandidates: QueuedInvoice[];
  /** Invoices that may have reached the portal; only the portal can tell. */
  unresolved: { item: QueuedInvoice; submission: Submission }[];
  /** Documents on the portal of which the queue's owner doesn't know yet. */
  toReport: Submission[];
}

/**
 * What there is to do. Before the login nobody knows whose company it will be (`rin` null), and a record
 * then counts only for the very item that it was made for. `formerNumbers` are others of the account's.
 */
export function collectWork(
  items: readonly QueuedInvoice[],
  submissions: readonly Submission[],
  skipped: Readonly<Record<string, SkipEntry>>,
  rin: string | null = null,
  formerNumbers: readonly string[] = [],
): Work {
  const work: Work = { candidates: [], receiptCandidates: [], unresolved: [], toReport: [] };
  const byNumber = new Map<string, Submission[]>();
  for (const one of submissions) {
    const number = westernDigits(one.internalId);
    byNumber.set(number, [...(byNumber.get(number) ?? []), one]);
  }
  const ids = new Set(items.map(({ id }) => id));
  const now = Date.now();
  for (const item of items) {
    const records = byNumber.get(westernDigits(item.internal_id ?? '')) ?? [];
    const submission = records.find(
      (one) => belongsTo(one, item, rin) && !isOfAnother(one.record, item, ids),
    );
    // The portal's list may have caught up, and then nobody has to look for it.
    if (submission && isLostReceipt(submission)) work.receiptCandidates.push(item);
    const isElsewhere = submission !== undefined && isOpenElsewhere(submission, item);
    // No row here asks about what another device has lost.
    const isAsked = submission?.record.problem && !isElsewhere;
    if (isAsked || records.some((one) => isUnder(formerNumbers, one, item))) continue;
    const changed = records.find((one) => isOtherKind(one, item, rin));
    if (changed) {
      // Its queue could not store that the sale went as the receipt that it was before.
      if (changed.record.state === 'submitted' && item.status === 'approved' && isReceipt(changed))
        work.receiptCandidates.push(item);
      continue;
    }
    if (submission && isOpen(submission) && item.doc_kind !== 'receipt') {
      const isGivenUp = isElsewhere && item.status === 'rejected';
      if (MAY_BE_OPEN.includes(item.status ?? '') && !isGivenUp) work.unresolved.push({ item, submission });
      continue;
    }
    if (hasPendingItemCode(item) || mustWait(item) || isPutOff(skipped, item.id, now)) continue;
    const isFree = item.status === 'approved' || (item.status === 'signing' && leaseExpired(item, now));
    if (!isFree) continue;
    if (item.doc_kind !== 'receipt') work.candidates.push(item);
    else if (item.document) work.receiptCandidates.push(item);
  }
  // Another account's documents are told of once it is linked again; two shops may give their orders the same ids.
  work.toReport = submissions.filter(
    (one) =>
      isUnreported(one) && ids.has(one.record.item_id ?? '') && (rin === null || isOwned(one, { rin })),
  );
  for (const list of [work.candidates, work.receiptCandidates])
    list.sort((a, b) => (a.seq ?? 0) - (b.seq ?? 0));
  return work;
}

export function isEmpty({ candidates, receiptCandidates, unresolved, toReport }: Work): boolean {
  return [candidates, receiptCandidates, unresolved, toReport].every(({ length }) => length === 0);
}

function belongsTo(submission: Submission, { id, doc_kind }: QueuedInvoice, rin: string | null): boolean {
  const kind = doc_kind === 'receipt' ? doc_kind : undefined;
  const { rin: owner = '', item_id } = submission.record;
  return isOwned(submission, { rin: rin ?? owner, kind }) && (rin !== null || !owner || item_id === id);
}

/** The owner has made a receipt of an invoice, or the reverse, and the portal may have it as what it was. */
function isOtherKind(submission: Submission, { id, doc_kind }: QueuedInvoice, rin: string | null): boolean {
  const { record } = submission;
  const isOther = isReceipt(submission) !== (doc_kind === 'receipt');
  const isOwn = record.item_id === id && (rin === null || !record.rin || record.rin === rin);
  return isOther && isOwn && record.final !== 'invalid';
}

/** The invoice may stand on the portal under a tax number that its account had before. */
function isUnder(
  numbers: readonly string[],
  { record }: Submission,
  { id, document }: QueuedInvoice,
): boolean {
  if (!numbers.includes(record.rin ?? '') || record.item_id !== id || record.final === 'invalid')
    return false;
  return !record.likeness || !areDifferent(record.likeness, likenessOf(document));
}

const isReceipt = ({ record }: Submission) => record.doc_kind === 'receipt';

function isLostReceipt(submission: Submission): boolean {
  const { problem, at } = submission.record;
  return isReceipt(submission) && problem === 'NEEDS_ATTENTION' && isRecent(at, LIST_LAG_MS);
}

/** Another device has it under way, or a sale of its own that has its number. */
export function isOpenElsewhere(submission: Submission, { id, doc_kind }: QueuedInvoice): boolean {
  const { item_id = id } = submission.record;
  return item_id !== id && isOpen(submission) && doc_kind !== 'receipt';
}

const isOpen = ({ record }: Submission) => record.state === 'posting' || record.state === 'unknown';

/** Receipts are told of by those who send them. */
function isUnreported({ record }: Submission): boolean {
  const { state, reported, problem, doc_kind } = record;
  return state === 'submitted' && !reported && !problem && doc_kind !== 'receipt';
}

/** Whether one of the item's codes still waits for the tax authority. */
function hasPendingItemCode(item: QueuedInvoice): boolean {
  const document = fieldsOf(item.document);
  const lines = listOf(document.invoiceLines ?? document.itemData);
  return Boolean(item.problems?.includes(ITEM_CODE_PENDING_APPROVAL)) || [item, ...lines].some(isPending);
}

function isPending(part: unknown): boolean {
  return isFields(part) && (part.item_code_pending === true || part.item_code_status === 'pending');
}

/** Whether nobody holds the item, or its queue has to tell; a time that can't be read holds it. */
function leaseExpired({ lease_expires_at: end }: QueuedInvoice, now: number): boolean {
  const time = parseTime(end);
  // A clock that has been set back makes a lease look long.
  return !end || time <= now || time > now + LONGEST_LEASE_MS;
}
