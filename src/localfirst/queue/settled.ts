import type { Company } from '../../company/company';
import { fieldsOf, isFields, textOf } from '../../shared/records';
import { localArea, storedKeys } from '../../shared/storage';
import { asText } from '../../shared/text';
import { spellingsOf } from '../../shared/typed-figure';
import { loadSubmitted } from '../../submissions/submitted';
import type { LocalQueue } from './local-queue';
import { type LocalQueueItem, storedItem } from './records';
import { hasNewsOfSource } from './source-change';

/**
 * Invoices that are through leave the queue, oldest first, each for a record of its own: the queue is
 * read at every start of the worker, and its table is handed to every open page.
 */
const KEEP = 100;
/** How many more there may be before the next ones leave together. */
const SLACK = 50;

export const SETTLED_PREFIX = 'quorvalen_local_settled_';

export type Named = Pick<LocalQueueItem, 'id' | 'internal_id' | 'doc_kind' | 'client'>;

export function leavingItems(items: Iterable<LocalQueueItem>): ReadonlySet<LocalQueueItem> {
  const through = [...items].filter(isThrough);
  return new Set(through.length > KEEP + SLACK ? through.slice(0, -KEEP) : []);
}

/** Nothing more happens to it here. Not every portal login is told what became of a receipt. */
function isThrough(item: LocalQueueItem): boolean {
  const { status, doc_kind } = item;
  const isSettled = status === 'valid' || status === 'cancelled';
  return (isSettled || (status === 'submitted' && doc_kind === 'receipt')) && !hasNewsOfSource(item);
}

/** Found by its number, and by its id and the number as its source knows it, which lead there. */
export function settledRecords(items: readonly LocalQueueItem[], { id }: Company): Record<string, unknown> {
  return Object.fromEntries(
    items.flatMap((item) => [
      [numberKey(id, { ...item, doc_kind: item.given_kind ?? item.doc_kind }), numberKey(id, item)],
      [idKey(id, item), numberKey(id, item)],
      // Last: the first of them mostly has the same key.
      [numberKey(id, item), item],
    ]),
  );
}

/** By which of these invoices has left the queue before, as their sources deliver them once more. */
export async function settledAmong(
  invoices: readonly Named[],
  { id, formerId }: Company,
): Promise<(invoice: Named) => LocalQueueItem | null> {
  const owners = [...new Set([id, formerId])];
  const keysOf = (invoice: Named) =>
    owners.flatMap((owner) => [
      idKey(owner, invoice),
      ...spellingsOf(invoice.internal_id).map((internal_id) => numberKey(owner, { ...invoice, internal_id })),
    ]);
  const found = fieldsOf(await localArea().get(invoices.flatMap(keysOf)));
  const named = Object.values(found).map(textOf).filter(Boolean);
  const all = { ...found, ...fieldsOf(named.length > 0 && (await localArea().get(named))) };
  return (invoice) => {
    const records = keysOf(invoice).map((key) => (isFields(all[key]) ? all[key] : all[textOf(all[key])]));
    return storedItem(records.find(isFields));
  };
}

/** Those that have left the queue, by the ids that the portal gave them, in capitals. */
export async function settledOnPortal(
  uuids: ReadonlySet<string>,
  company: Company,
): Promise<ReadonlyMap<string, LocalQueueItem>> {
  if (uuids.size === 0) return new Map();
  const entered = (await loadSubmitted()).filter(({ record }) =>
    uuids.has(asText(record.uuid).toUpperCase()),
  );
  const named = entered.map(({ internalId, record }) => ({
    id: record.item_id ?? '',
    internal_id: internalId,
    doc_kind: 'invoice' as const,
  }));
  const settled = await settledAmong(named, company);
  const left = named.flatMap((one) => settled(one) ?? []);
  return new Map(left.map((item) => [item.uuid.toUpperCase(), item]));
}

/** Invoices that were cancelled on the portal after they had left. */
export async function bringBack(
  { items, company }: Pick<LocalQueue, 'items' | 'company'>,
  documents: readonly { internalId: string; uuid: string }[],
): Promise<void> {
  const entered = new Map(
    (await loadSubmitted()).map(({ record }) => [record.uuid?.toLowerCase(), record.item_id]),
  );
  const named = documents.map(({ internalId, uuid }) => ({
    ...{ id: entered.get(uuid.toLowerCase()) ?? '', internal_id: internalId },
    doc_kind: 'invoice' as const,
  }));
  const settled = await settledAmong(named, company);
  for (const [index, { uuid }] of documents.entries()) {
    const item = settled(named[index]!);
    if (item?.status !== 'valid' || items.has(item.id)) continue;
    if (item.uuid.toLowerCase() !== uuid.toLowerCase()) continue;
    delete item.seq;
    items.set(item.id, item);
  }
}

/** Whether any whose id begins so has left the queue. */
export async function hasSettled(idStart: string, { id, formerId }: Company): Promise<boolean> {
  const starts = [id, formerId].map((owner) => idKey(owner, { id: idStart }));
  return (await storedKeys()).some((key) => starts.some((start) => key.startsWith(start)));
}

function idKey(owner: string, { id }: Pick<Named, 'id'>): string {
  return `${SETTLED_PREFIX}${owner}_id_${id}`;
}

function numberKey(owner: string, { internal_id, doc_kind, client }: Named): string {
  return `${SETTLED_PREFIX}${owner}_${client ? `${client}_` : ''}${doc_kind}_${internal_id}`;
}
