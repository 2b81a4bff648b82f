import type { Company } from '../../company/company';
import { ownRecord } from '../../company/own-records';
import { withoutFalseId } from '../../documents/buyer';
import { documentProblems, documentWarnings } from '../../documents/checks/document-problems';
import { equationProblems } from '../../documents/checks/equation-problems';
import { isNote } from '../../documents/note';
import { type Problem, problemsGiven } from '../../documents/problem-codes';
import { type SourceTotal, standOfTotal } from '../../documents/total-problem';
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
import { type Fields, fieldsOf, isFields, listOf, textOf } from '../../shared/records';
import { completeDocument } from '../document/complete-document';
import { saidTotal } from '../document/said-total';
import { isCopy, tieCopy } from './copies';
import { wasEntered } from './decisions';
import { asKind } from './fences';
import { cameTogether, contentHashOf, idAnew } from './item-identity';
import { isAnew, type KnownSales, knownSales, lastOf, noteNumber, sameNumber } from './known-sales';
import { isRecallable, isSetAside } from './recall';
import { freshItem, isWaiting, type LocalQueueItem, type SourceContent } from './records';
import type { PutReply } from './replies';
import { closedFences, freeNumber, isGivenUp, isOtherSale, isSameSale, standsFor } from './shared-number';
import { tellChange } from './source-change';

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
  const map = await itemMap(company);
  const known = await knownSales(given, items, company);
  const offering = [...items.values()].filter(({ source_change }) => source_change?.content);
  const replies: PutReply[] = [];
  for (const raw of given)
    replies.push(await takeOne({ items, offering, raw, fresh: freshItem(raw), map }, known));
  return replies;
}

/** The invoice that a delivered sale became, also under the id that it had on another server. */
export async function invoiceOf(
  raw: Fields,
  here: readonly LocalQueueItem[],
  company: Company,
): Promise<LocalQueueItem | undefined> {
  const items = new Map(here.map((item) => [item.id, item]));
  const known = await knownSales([raw], items, company);
  const fresh = freshItem(raw);
  const last = await lastOf(fresh, items, known);
  if (last && !isAnew(fresh, last)) return last;
  const item = { ...fresh, ...completed({ raw, fresh, map: await itemMap(company) }) };
  return sameNumber(items, item, known).findLast((other) => !isOtherSale(other, item));
}

async function itemMap(company: Company): Promise<ItemMap> {
  return (await ownRecord(KEY_LOCAL_ITEM_MAP, company)) ?? {};
}

/** One invoice as its source gives it. */
interface Delivery {
  /** All that are here. */
  items: Map<string, LocalQueueItem>;
  /** Cancelled ones that offered to copy what stood in their place, before these deliveries. */
  offering: readonly LocalQueueItem[];
  raw: Fields;
  fresh: LocalQueueItem;
  map: ItemMap;
}

async function takeOne(delivery: Delivery, known: KnownSales): Promise<PutReply> {
  const { items, raw, fresh } = delivery;
  if (!fresh.id || !fresh.internal_id) return { ok: false, error: 'BAD_ITEM' };
  fresh.content_hash ||= await contentHashOf(fresh.document);
  const last = await lastOf(fresh, items, known);
  const cancelled = last && isAnew(fresh, last) ? last : undefined;
  fresh.id = cancelled ? idAnew(fresh.id, fresh.internal_id) : (last?.id ?? fresh.id);

  const held = items.get(fresh.id);
  // It has left the queue.
  if (last && !cancelled && !held) return follow(last, delivery);
  const isBack = held !== undefined && raw.recallable === true && isSetAside(held);
  if (isBack) Object.assign(held, { status: 'review', recalled: true });
  const sameKind = (held?.given_kind ?? held?.doc_kind) === fresh.doc_kind;
  const isRenumbered = held?.internal_id !== fresh.internal_id;
  const sameContent =
    sameKind && !isRenumbered && held?.content_hash === fresh.content_hash && !isReadAnew(held, fresh);
  const isOpen =
    held && !isCopy(held) && (isWaiting(held) || (raw.recallable === true && isRecallable(held)));
  if (held && !isOpen) return follow(held, delivery);
  if (raw.cancelled === true) return { ok: false, error: 'CANCELLED' };

  const item = { ...fresh, ...(!sameContent && completed(delivery)) };
  if (held && (sameContent || (await isOnlyReadAnew(held, item, delivery)))) {
    held.content_hash = fresh.content_hash;
    const isRecalled = takeTotal(held, fresh);
    if (isBack && !sameNumber(items, held, known).every(isGivenUp))
      held.problems = [...held.problems, INVOICE_NUMBER_IN_USE];
    return isRecalled || isBack ? taken(held) : follow(held, delivery);
  }
  const alike = sameNumber(items, item, known);
  const same = alike.findLast((other) => (standsFor(item, other) ? !held : !isOtherSale(other, item)));
  if (same) {
    if (cameTogether(same, fresh)) same.source_id = textOf(raw.id);
    // Its number in other digits makes no other content.
    if (same.internal_id !== item.internal_id && isSameSale(same, item))
      fresh.content_hash = same.content_hash;
    return follow(same, delivery);
  }
  if (!alike.every(isGivenUp)) item.problems = [...item.problems, INVOICE_NUMBER_IN_USE];
  if (item.doc_kind === 'receipt' && isNote(item.document))
    item.problems = [...item.problems, NOTE_AS_RECEIPT];
  // It is one more change of the same invoice, which keeps its place in the table.
  if (held) {
    const isRecalled = held.recalled || held.status !== 'review';
    const { ver, seq, kept_total, left_fences, is_restored, former_numbers = [] } = held;
    const kept = { ver, seq, kept_total, left_fences, is_restored };
    Object.assign(item, { ...kept, ...(isRecalled && { recalled: true }) });
    const numbers = isRenumbered ? [...new Set([...former_numbers, held.internal_id])] : former_numbers;
    if (numbers.length > 0) item.former_numbers = numbers;
    if (!isRenumbered) Object.assign(item, entryOf(held, item.doc_kind));
    else if (wasEntered(held)) item.left_fences = [...(left_fences ?? []), ...closedFences(held)];
    if (standOfTotal(item, item.document) === 'kept') item.problems = withoutTotal(item);
  }
  if (replacesCancelled(delivery, cancelled)) item.recalled = true;
  tieCopy(items, item, textOf(raw.copy_of));
  items.set(item.id, item);
  noteNumber(known, item);
  if (held && isRenumbered) freeNumber(items, held);
  return taken(item);
}

/**
 * Ends the offers to copy what stood at the source in the place of a cancelled invoice: that is here now, and the owner
 * may have copied it already.
 */
function replacesCancelled({ items, offering, raw, fresh }: Delivery, cancelled?: LocalQueueItem): boolean {
  if (cancelled) {
    cancelled.followed_by = fresh.id;
    items.set(cancelled.id, cancelled);
  }
  const others = offering.filter((item) => item !== cancelled && item.source_change?.content?.id === raw.id);
  const replaced = cancelled ? [cancelled, ...others] : others;
  for (const item of replaced) delete item.source_change;
  return replaced.length > 0;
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
  if (!source_total || !isAsked || isTold(held, source_total)) return false;
  held.source_total = source_total;
  held.problems = withoutTotal(held);
  if (standOfTotal(held, held.document) !== 'differs') return false;
  held.problems = [...held.problems, TOTALS_DO_NOT_ADD_UP];
  if (held.status !== 'approved') return false;
  Object.assign(held, { status: 'review', recalled: true });
  return true;
}

/** One that is held for its total may only have been rounded wrongly. */
function isTold({ source_total, problems }: LocalQueueItem, { total }: SourceTotal): boolean {
  return source_total?.total === total && !problems.includes(TOTALS_DO_NOT_ADD_UP);
}

function withoutTotal({ problems }: LocalQueueItem): Problem[] {
  return problems.filter((code) => code !== TOTALS_DO_NOT_ADD_UP);
}

/**
 * Only this program reads the invoice differently now. What the owner has decided or corrected stays, unless it was read
 * wrongly before.
 */
async function isOnlyReadAnew(held: LocalQueueItem, item: LocalQueueItem, { raw, fresh }: Delivery) {
  const isDecided = held.given_kind !== undefined || held.status === 'approved';
  if (isDecided && isFormerHash(held.content_hash, raw)) return true;
  if (raw.formerly_read !== true) return false;
  if ((await contentHashOf(held.document)) === (await contentHashOf(item.document))) return false;
  return (
    held.content_hash === (await contentHashOf(fresh.document)) ||
    (await taxedAs(held)) === (await taxedAs(item))
  );
}

/** An older version read the same content otherwise. */
function isFormerHash(hash: string, { former_hashes }: Fields): boolean {
  return listOf(former_hashes).includes(hash);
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

/** It is here, or was. */
function follow(item: LocalQueueItem, delivery: Delivery): PutReply {
  const { source_total, content } = anewAtSource(item, delivery);
  tellChange(delivery.items, item, source_total, content);
  return duplicate(item, delivery.fresh);
}

/** What a source says of an invoice that it gave before; for one that was cancelled on the portal also other content. */
function anewAtSource(
  item: LocalQueueItem,
  delivery: Delivery,
): Pick<LocalQueueItem, 'source_total'> & { content?: SourceContent } {
  const { raw, fresh } = delivery;
  const isOther = item.content_hash !== fresh.content_hash && item.source === fresh.source;
  if (item.status !== 'cancelled' || !isOther) return fresh;
  if (raw.formerly_read === true || isFormerHash(item.content_hash, raw)) {
    item.content_hash = fresh.content_hash;
    return fresh;
  }
  const { source_total, document } = { ...fresh, ...completed(delivery) };
  return { source_total, content: { id: textOf(raw.id), hash: fresh.content_hash, document } };
}

function taken({ id, problems }: LocalQueueItem): PutReply {
  return { ok: true, id, problems };
}

function duplicate({ id, status, problems, content_hash }: LocalQueueItem, fresh: LocalQueueItem): PutReply {
  const same_content = content_hash === fresh.content_hash;
  return { ok: true, id, duplicate: true, same_content, status, problems };
}

function completed({ fresh, raw, map }: Pick<Delivery, 'raw' | 'fresh' | 'map'>) {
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
