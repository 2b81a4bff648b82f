import type { Company } from '../../company/company';
import { ownRecord } from '../../company/own-records';
import { withoutFalseId } from '../../documents/buyer';
import { documentProblems, documentWarnings } from '../../documents/checks/document-problems';
import { equationProblems } from '../../documents/checks/equation-problems';
import { isNote } from '../../documents/note';
import { type Problem, problemsGiven } from '../../documents/problem-codes';
import { standOfTotal } from '../../documents/total-problem';
import { type ItemMap, KEY_LOCAL_ITEM_MAP } from '../../item-codes/item-map';
import { isCodePending, linesOf } from '../../item-codes/line-codes';
import { isPulled } from '../../queue/item';
import {
  INVOICE_NUMBER_IN_USE,
  ITEM_CODE_PENDING_APPROVAL,
  ITEM_CODE_UNMAPPED,
  NOTE_AS_RECEIPT,
  TOTALS_DO_NOT_ADD_UP,
} from '../../queue/status';
import { type Fields, fieldsOf, isFields } from '../../shared/records';
import { completeDocument } from '../document/complete-document';
import { saidTotal } from '../document/said-total';
import { wasEntered } from './decisions';
import { asKind } from './fences';
import { contentHashOf } from './item-identity';
import { isRecallable } from './recall';
import { freshItem, isWaiting, type LocalQueueItem } from './records';
import type { PutReply } from './replies';
import { settledAmong } from './settled';
import { closedFences, freeNumber, isGivenUp, isOtherSale } from './shared-number';
import { followSource } from './source-change';

/**
 * Takes invoices in, to wait for the owner. One that is here already stays as the owner and the run
 * left it, however often its source delivers it; only new content replaces one that still waits or was refused, or
 * is still with its system although it was approved.
 */
export async function takeIn(
  items: Map<string, LocalQueueItem>,
  raws: readonly unknown[],
  company: Company,
): Promise<PutReply[]> {
  const given = raws.map(fieldsOf);
  const known = await knownFor(given, company);
  const replies: PutReply[] = [];
  for (const raw of given) replies.push(await takeOne(items, raw, known));
  return replies;
}

/** The invoice that a delivered sale became, also under the id that it had on another server. */
export async function invoiceOf(
  raw: Fields,
  items: readonly LocalQueueItem[],
  company: Company,
): Promise<LocalQueueItem | undefined> {
  const { map, settled } = await knownFor([raw], company);
  const fresh = freshItem(raw);
  const item = { ...fresh, ...completed(fresh, raw, map) };
  const held = items.find(({ id }) => id === fresh.id);
  return held ?? sameNumber(items, item, settled).findLast((other) => !isOtherSale(other, item));
}

interface Known {
  map: ItemMap;
  settled(invoice: LocalQueueItem): LocalQueueItem | null;
}

async function knownFor(given: readonly Fields[], company: Company): Promise<Known> {
  return {
    map: (await ownRecord(KEY_LOCAL_ITEM_MAP, company)) ?? {},
    settled: await settledAmong(given.map(freshItem), company),
  };
}

async function takeOne(
  items: Map<string, LocalQueueItem>,
  raw: Fields,
  { map, settled }: Known,
): Promise<PutReply> {
  const fresh = freshItem(raw);
  if (!fresh.id || !fresh.internal_id) return { ok: false, error: 'BAD_ITEM' };
  fresh.content_hash ||= await contentHashOf(fresh.document);

  const held = items.get(fresh.id);
  const sameKind = (held?.given_kind ?? held?.doc_kind) === fresh.doc_kind;
  const isRenumbered = held?.internal_id !== fresh.internal_id;
  const sameContent =
    sameKind && !isRenumbered && held?.content_hash === fresh.content_hash && !isReadAnew(held, fresh);
  const isOpen = held && (isWaiting(held) || (raw.recallable === true && isRecallable(held)));
  if (held && isOpen && sameContent && takeTotal(held, fresh))
    return { ok: true, id: held.id, problems: held.problems };
  if (held && (!isOpen || sameContent)) return known(items, held, fresh);

  const item = { ...fresh, ...completed(fresh, raw, map) };
  const isDecided = held && (held.given_kind !== undefined || held.status === 'approved');
  const isSameAsDecided = isDecided && held.content_hash === raw.former_hash;
  if (held && (isSameAsDecided || (raw.formerly_read === true && (await isCorrected(held, item, fresh))))) {
    held.content_hash = fresh.content_hash;
    return duplicate(held, fresh);
  }
  const alike = sameNumber(items.values(), item, settled);
  const same = alike.findLast((other) => !isOtherSale(other, item));
  if (same) return known(items, same, fresh);
  if (!alike.every(isGivenUp)) item.problems = [...item.problems, INVOICE_NUMBER_IN_USE];
  if (item.doc_kind === 'receipt' && isNote(item.document))
    item.problems = [...item.problems, NOTE_AS_RECEIPT];
  // It is one more change of the same invoice, which keeps its place in the table.
  if (held) {
    const isRecalled = held.recalled || held.status !== 'review';
    const { ver, seq, kept_total, left_fences } = held;
    Object.assign(item, { ver, seq, kept_total, left_fences, ...(isRecalled && { recalled: true }) });
    if (!isRenumbered) Object.assign(item, entryOf(held, item.doc_kind));
    else if (wasEntered(held)) item.left_fences = [...(left_fences ?? []), ...closedFences(held)];
    if (standOfTotal(item, item.document) === 'kept') item.problems = withoutTotal(item);
  }
  items.set(item.id, item);
  if (held && isRenumbered) freeNumber(items, held);
  return { ok: true, id: item.id, problems: item.problems };
}

/** An older version took it in, and nobody has touched it since: that one read deductions as charges. */
function isReadAnew(held: LocalQueueItem, { source_total }: LocalQueueItem): boolean {
  return held.status === 'review' && !held.given_kind && !held.source_total && source_total !== undefined;
}

/**
 * Money that was given back, or a gift card, may change the total and nothing else. True when the owner's approval
 * doesn't hold for it.
 */
function takeTotal(held: LocalQueueItem, { source_total }: LocalQueueItem): boolean {
  delete held.source_change;
  // One that an older version took in, and its owner approved, goes on as he saw it.
  const isAsked = held.source_total !== undefined || held.status === 'review';
  if (!source_total || !isAsked || source_total.total === held.source_total?.total) return false;
  held.source_total = source_total;
  held.problems = withoutTotal(held);
  if (standOfTotal(held, held.document) !== 'differs') return false;
  held.problems = [...held.problems, TOTALS_DO_NOT_ADD_UP];
  if (held.status !== 'approved') return false;
  Object.assign(held, { status: 'review', recalled: true });
  return true;
}

function withoutTotal({ problems }: LocalQueueItem): Problem[] {
  return problems.filter((code) => code !== TOTALS_DO_NOT_ADD_UP);
}

/**
 * Only this program reads the invoice differently now. What the owner has corrected stays, unless it was read wrongly
 * before.
 */
async function isCorrected(held: LocalQueueItem, item: LocalQueueItem, { document }: LocalQueueItem) {
  if ((await contentHashOf(held.document)) === (await contentHashOf(item.document))) return false;
  return (
    held.content_hash === (await contentHashOf(document)) || (await taxedAs(held)) === (await taxedAs(item))
  );
}

/** What an invoice comes to for the tax authority, and for which kind of buyer. */
function taxedAs({ document }: LocalQueueItem): Promise<string> {
  const { totalAmount, taxTotals, receiver } = fieldsOf(document);
  const { type, address } = fieldsOf(receiver);
  return contentHashOf([totalAmount, taxTotals, type, fieldsOf(address).country]);
}

/** The fence knows a refused invoice by its number, and has closed: only an approval of what was entered opens it. */
function entryOf(held: LocalQueueItem, doc_kind: LocalQueueItem['doc_kind']): Partial<LocalQueueItem> {
  const entry = { ...held, ...asKind(held, doc_kind) };
  return Object.fromEntries(
    ENTRY.filter((name) => entry[name] !== undefined).map((name) => [name, entry[name]]),
  );
}

const ENTRY = [
  'attempt',
  'claim_token',
  'other_fence',
  'was_contested',
  'claimed_at',
  'uuid',
  'uuid_h',
] as const;

/** It is here, or was: what its source says of it now leads it back to the top of the table where that is news. */
function known(items: Map<string, LocalQueueItem>, item: LocalQueueItem, fresh: LocalQueueItem): PutReply {
  if (followSource(item, fresh.source_total)) {
    delete item.seq;
    items.delete(item.id);
    items.set(item.id, item);
  }
  return duplicate(item, fresh);
}

function duplicate({ id, status, problems, content_hash }: LocalQueueItem, fresh: LocalQueueItem): PutReply {
  const same_content = content_hash === fresh.content_hash;
  return { ok: true, id, duplicate: true, same_content, status, problems };
}

/** Here or gone before. Compares the short text first: a file of thousands of invoices asks this for each. */
function sameNumber(
  items: Iterable<LocalQueueItem>,
  fresh: LocalQueueItem,
  settled: Known['settled'],
): LocalQueueItem[] {
  const { id, internal_id, doc_kind } = fresh;
  const others = [...items].filter(
    (other) =>
      other.internal_id === internal_id &&
      [other.doc_kind, other.given_kind].includes(doc_kind) &&
      other.id !== id,
  );
  const left = settled(fresh);
  return left ? [left, ...others] : others;
}

function completed(fresh: LocalQueueItem, raw: Fields, map: ItemMap) {
  const { document, problems, warnings } = fresh;
  if (!isFields(document)) return { problems: withPending(problems, isCodePending(raw)), warnings };
  const { document: complete, problems: found } = completeDocument(
    isPulled(fresh) ? withBuyer(document, raw) : document,
    map,
  );
  const wantsCheck = raw.validate === true || Boolean(raw.normalized);
  const checked = wantsCheck ? evaluateProblems(complete) : { problems: [], warnings: [] };
  const isPending = isCodePending(raw) || linesOf(complete).some(isCodePending);
  const all = withPending([...problems, ...found, ...checked.problems], isPending);
  // A code that the tax authority still has to approve is not one that the owner has yet to choose.
  const told = isPending ? all.filter((code) => code !== ITEM_CODE_UNMAPPED) : all;
  const source_total = saidTotal(fresh, complete, told);
  return {
    document: complete as LocalQueueItem['document'],
    ...(source_total && { source_total }),
    problems: [...new Set(told)],
    warnings: [...new Set([...warnings, ...checked.warnings])],
  };
}

/** The buyer as far as his system knows him; this counts for no change of its invoice. */
function withBuyer(document: Fields, { buyer_address }: Fields): Fields {
  if (!isFields(document.receiver)) return document;
  const receiver = withoutFalseId(document.receiver);
  const address = { ...fieldsOf(receiver.address), ...fieldsOf(buyer_address) };
  return { ...document, receiver: isFields(buyer_address) ? { ...receiver, address } : receiver };
}

function withPending(problems: readonly Problem[], isPending: boolean): readonly Problem[] {
  return isPending && !problems.includes(ITEM_CODE_PENDING_APPROVAL)
    ? [...problems, ITEM_CODE_PENDING_APPROVAL]
    : problems;
}

function evaluateProblems(document: unknown) {
  return {
    problems: [...problemsGiven(equationProblems(document)), ...documentProblems(document)],
    warnings: documentWarnings(fieldsOf(document)),
  };
}
