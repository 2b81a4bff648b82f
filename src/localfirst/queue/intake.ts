import type { Company } from '../../company/company';
import type { Problem } from '../../documents/problem-codes';
import { type SourceTotal, standOfTotal, totalIn } from '../../documents/total-problem';
import { INVOICE_NUMBER_IN_USE, TOTALS_DO_NOT_ADD_UP } from '../../queue/status';
import { contentHashOf } from '../../shared/content-hash';
import { fieldsOf, textOf } from '../../shared/records';
import { completed } from './completed-item';
import { tieCopy } from './copies';
import { wasEntered } from './decisions';
import { type Delivery, isFormerHash, itemMap, recognise } from './delivered-sale';
import { asKind } from './fences';
import { cameTogether } from './item-identity';
import { type KnownSales, knownSales, noteNumber, sameNumber } from './known-sales';
import { isRecallable } from './recall';
import { freshItem, isCopy, type LocalQueueItem, type SourceNews } from './records';
import { isCreditedByOwner, recallNotes } from './references';
import type { PutReply } from './replies';
import { closedFences, freeNumber, isNumberTaken, isSameSale } from './shared-number';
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
  const known = await knownSales(given.map(freshItem), items, company);
  const offering = [...items.values()].filter(({ source_change }) => source_change?.content);
  const replies: PutReply[] = [];
  for (const raw of given)
    replies.push(await takeOne({ items, offering, raw, fresh: freshItem(raw), map }, known));
  return replies;
}

/** What became of a sale, and what it would be now. */
type Found = Record<'invoice' | 'item', LocalQueueItem>;

interface Taking extends Delivery {
  /** Cancelled ones that offered to copy what stood in their place, before these deliveries. */
  offering: readonly LocalQueueItem[];
}

async function takeOne(delivery: Taking, known: KnownSales): Promise<PutReply> {
  const { items, fresh } = delivery;
  if (!fresh.id || !fresh.internal_id) return { ok: false, error: 'BAD_ITEM' };
  fresh.content_hash ||= await contentHashOf(fresh.document);
  const sale = await recognise(delivery, known);
  switch (sale.is) {
    case 'new':
      return add(sale.item, delivery, known);
    case 'cancelled and anew':
      leadOn(sale.cancelled, sale.item, items);
      return add(sale.item, delivery, known);
    case 'changed':
      return add({ ...replacing(sale), ...entryOf(sale.invoice, sale.item.doc_kind) }, delivery, known);
    case 'renumbered': {
      const reply = add({ ...replacing(sale), ...formerNumbers(sale.invoice) }, delivery, known);
      freeNumber(items, sale.invoice);
      return reply;
    }
    case 'again':
    case 'read anew':
      return keep(sale.invoice, delivery);
    case 'back':
      return bringBack(sale.invoice, delivery, known);
    case 'under another id':
      noteOtherId(sale.first, sale.item, delivery);
      return follow(sale.invoice, delivery);
    case 'decided':
    case 'gone from the queue':
      return follow(sale.invoice, delivery);
    case 'given up by its source':
      return { ok: false, error: 'CANCELLED' };
  }
}

function add(item: LocalQueueItem, { items, offering, raw }: Taking, known: KnownSales): PutReply {
  // It is here now, and the owner may have copied it already.
  const offers = offering.filter(({ source_change }) => source_change?.content?.id === raw.id);
  for (const cancelled of offers) delete cancelled.source_change;
  if (offers.length > 0) item.recalled = true;
  tieCopy(items, item, textOf(raw.copy_of));
  items.set(item.id, item);
  noteNumber(known, item);
  return taken(item);
}

/** All later readings of a cancelled sale lead to the invoice that came after it. */
function leadOn(cancelled: LocalQueueItem, item: LocalQueueItem, items: Delivery['items']): void {
  cancelled.followed_by = item.id;
  delete cancelled.source_change;
  items.set(cancelled.id, cancelled);
  item.recalled = true;
  // A shop's order is less by now what was given back of it; other systems leave that to the notes.
  recallNotes(items, cancelled, cancelled.source !== 'woo');
}

/** One more change of the same invoice, which keeps its place in the table. */
function replacing({ invoice, item }: Found): LocalQueueItem {
  const { ver, seq, kept_total, left_fences, is_restored, former_numbers, recalled, status } = invoice;
  const changed = {
    ...{ ...item, ver, seq, kept_total, left_fences, is_restored },
    ...(former_numbers && { former_numbers }),
    ...((recalled || status !== 'review') && { recalled: true as const }),
  };
  return standOfTotal(changed, changed.document) === 'kept'
    ? { ...changed, problems: withoutTotal(changed) }
    : changed;
}

/** Another device may have entered it under one of them, and this one has closed the fence of each that it entered. */
function formerNumbers(invoice: LocalQueueItem): Partial<LocalQueueItem> {
  const { internal_id, former_numbers = [], left_fences = [] } = invoice;
  return {
    former_numbers: [...new Set([...former_numbers, internal_id])],
    ...(wasEntered(invoice) && { left_fences: [...left_fences, ...closedFences(invoice)] }),
  };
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
  'western_fences',
  'was_contested',
  'contested_at',
  'claimed_at',
  'uuid',
  'uuid_h',
] as const;

/** Its content is as it was, or only read otherwise; its total may be another one. */
function keep(held: LocalQueueItem, delivery: Delivery): PutReply {
  const { content_hash, original_id } = delivery.fresh;
  Object.assign(held, { content_hash, ...(original_id && { original_id }) });
  return takeTotal(held, delivery.fresh) ? taken(held) : follow(held, delivery);
}

function bringBack(held: LocalQueueItem, { items, fresh }: Delivery, known: KnownSales): PutReply {
  const { content_hash } = fresh;
  Object.assign(held, { status: 'review', recalled: true, content_hash });
  takeTotal(held, fresh);
  if (isNumberTaken(sameNumber(items, held, known)))
    held.problems = [...held.problems, INVOICE_NUMBER_IN_USE];
  return taken(held);
}

/**
 * Money that was given back, or a gift card, may change the total and nothing else. True when the owner's approval
 * doesn't hold for it.
 */
export function takeTotal(held: LocalQueueItem, { source_total }: LocalQueueItem): boolean {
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

function noteOtherId(invoice: LocalQueueItem, item: LocalQueueItem, { raw, fresh }: Delivery): void {
  if (cameTogether(invoice, fresh)) invoice.source_id = textOf(raw.id);
  // Its number in other digits makes no other content.
  if (invoice.internal_id !== item.internal_id && isSameSale(invoice, item))
    fresh.content_hash = invoice.content_hash;
}

/** It stays as it is; what its source says of it now is told. */
function follow(item: LocalQueueItem, delivery: Delivery): PutReply {
  const { items, fresh } = delivery;
  const saidOther = item.source_document !== undefined;
  const isNews = tellChange(items, item, newsOf(item, delivery), () => isCreditedByOwner(item, items));
  // Should it be refused, another device may have entered it under its new number by then.
  if (fresh.id === item.id && fresh.internal_id !== item.internal_id)
    item.former_numbers = [...new Set([...(item.former_numbers ?? []), fresh.internal_id])];
  // The source changes no copy, so its owner has to, who didn't know when he approved it.
  if (isNews && isCopy(item) && item.status === 'approved' && isRecallable(item))
    Object.assign(item, { status: 'review', recalled: true });
  const { id, status, problems, content_hash } = item;
  // It may say again what it said first, and the owner has corrected the invoice meanwhile.
  const same_content = content_hash === fresh.content_hash && !(saidOther && isForOtherTotal(item, delivery));
  return { ok: true, id, duplicate: true, same_content, status, problems };
}

function isForOtherTotal(item: LocalQueueItem, delivery: Delivery): boolean {
  const { document } = { ...delivery.fresh, ...completed(delivery) };
  return totalIn('EGP', item.document) !== totalIn('EGP', document);
}

/**
 * What a source says of an invoice that it gave before; for one that was cancelled on the portal also other content. Of
 * one that counts that is kept for its copy.
 */
function newsOf(item: LocalQueueItem, delivery: Delivery): SourceNews | undefined {
  const { raw, fresh } = delivery;
  const news = fresh.source_total && {
    ...fresh.source_total,
    ...(raw.cancelled === true && { isCancelled: true as const }),
  };
  // A file may number a sale of its own like that.
  if (item.source !== fresh.source) return news;
  const isOther = item.content_hash !== fresh.content_hash;
  delete item.source_document;
  if (!isOther) {
    // A file that names no totals is back at what was cancelled.
    if (!news && item.source_change?.content) delete item.source_change;
    return news;
  }
  if (raw.formerly_read === true || isFormerHash(item.content_hash, raw)) {
    item.content_hash = fresh.content_hash;
    return news;
  }
  const { source_total, document } = { ...fresh, ...completed(delivery) };
  if (item.status !== 'cancelled') {
    item.source_document = document;
    return news;
  }
  const content = { id: textOf(raw.id), hash: fresh.content_hash, document };
  return source_total && { ...source_total, ...news, content };
}

function taken({ id, problems }: LocalQueueItem): PutReply {
  return { ok: true, id, problems };
}
