import { companyOf } from '../company/company';
import { KEY_TAX_NUMBERS, presentNumber } from '../company/tax-numbers';
import { KEY_ACCOUNT } from '../core/account/account-record';
import { isNote } from '../documents/note';
import { KEY_ITEM_CODES } from '../item-codes/records';
import { KEY_CODE_REQUESTS } from '../item-codes/requests/records';
import { fieldsOf, listOf } from '../shared/records';
import type { Stored } from '../shared/storage';
import { asText, isolated } from '../shared/text';
import { KEY_RUN, KEY_SUBMITTED } from '../submissions/records';
import { r2 } from '../tax-engine/cents';
import { cancellableUuid, canSelect, namedSeller, sortItems } from './item';
import { type Reason, reasonsOf } from './reasons';
import {
  KEY_LEFT_BEHIND,
  KEY_MODE,
  KEY_Q_APPROVE_WAIT,
  KEY_Q_SKIPPED,
  KEY_Q_SYNC,
  Q_ITEM_KEYS,
  type QueueItem,
  type QueueStatus,
  tableOf,
} from './records';
import { skippedOf } from './skipped';
import {
  enteredItems,
  type FilterKey,
  filterOf,
  HELD_ELSEWHERE,
  LISTED_TWICE,
  localRecordOf,
  type QueueStatusLabel,
  statusOf,
} from './status';

/** Everything that the queue view is painted from. */
export const QUEUE_KEYS = [
  ...Q_ITEM_KEYS,
  KEY_ACCOUNT,
  KEY_TAX_NUMBERS,
  KEY_LEFT_BEHIND,
  KEY_SUBMITTED,
  KEY_Q_SKIPPED,
  KEY_RUN,
  KEY_MODE,
  KEY_Q_SYNC,
  KEY_ITEM_CODES,
  KEY_CODE_REQUESTS,
  KEY_Q_APPROVE_WAIT,
] as const;

export type QueueRecords = Stored<(typeof QUEUE_KEYS)[number]>;

/** The table draws the newest of the invoices that the filter lets through; the counts see all. */
export const SHOW_MAX = 200;

export interface QueueRow {
  item: QueueItem;
  label: QueueStatusLabel;
  reasons: Reason[];
  /** It was sent and got no answer, here or elsewhere, and the portal doesn't list it: the owner has to look. */
  isLost: boolean;
  /** Another device has announced it, and never came back for it. */
  isHeldElsewhere: boolean;
  /** The portal has two copies of it. */
  isTwice: boolean;
  /** By which the portal shows it, where that is known of a lost one. */
  lostUuid: string;
  /** The portal's id while the portal can cancel the invoice; else empty. */
  cancellable: string;
  /** A credit or debit note on it stands, which would be left alone if it was cancelled. */
  hasNotes: boolean;
}

export interface QueueTable {
  /** The newest that the filter lets through, newest first. */
  rows: QueueRow[];
  /** How many it lets through, and how many of those are new. */
  found: number;
  fresh: number;
  counts: Record<FilterKey, number>;
}

/** An e-receipt stays approved while it is sent: it may be on the portal, and nothing changes it before that is known. */
export function isUnderWay({ label, isLost }: QueueRow): boolean {
  return label.key === 'entering' || isLost;
}

/** What another device holds hasn't left from here: its owner may also give it up, as when he has written it anew. */
export function canReject(row: QueueRow): boolean {
  return canSelect(row.item) && (row.isHeldElsewhere || !isUnderWay(row));
}

let last = { records: {} as QueueRecords, items: {} as Record<string, QueueItem> };

/** The invoices by id: the same table until one of them changes, since a page looks often and they may be thousands. */
export function itemsOf(records: QueueRecords): Record<string, QueueItem> {
  if (Q_ITEM_KEYS.some((key) => records[key] !== last.records[key]))
    last = { records, items: tableOf(records) };
  return last.items;
}

export function queueTable(records: QueueRecords, filter: FilterKey): QueueTable {
  const entered = enteredItems(records[KEY_SUBMITTED] ?? {});
  const skipped = skippedOf(records[KEY_Q_SKIPPED], companyOf(records[KEY_ACCOUNT]));
  const itemCodes = records[KEY_ITEM_CODES];
  const held = new Set(records[KEY_RUN]?.held?.map(({ id }) => id));
  const counts: QueueTable['counts'] = { all: 0, waiting: 0, map: 0, done: 0, failed: 0 };
  const rows: QueueRow[] = [];
  let found = 0;
  let fresh = 0;
  const items = sortItems(itemsOf(records));
  const noted = notedInvoices(items);
  for (const item of items) {
    const local = localRecordOf(item, entered, skipped);
    // Its claim is kept for as long as the run waits: nobody is entering it.
    const label = statusOf(held.has(item.id) ? { ...item, status: 'approved' } : item, local);
    const own = filterOf(label);
    counts.all += 1;
    if (own) counts[own] += 1;
    if (filter !== 'all' && filter !== own) continue;
    found += 1;
    if (label.key === 'new') fresh += 1;
    if (rows.length === SHOW_MAX) continue;
    const reasons = [...reasonsOf(item, label, local, itemCodes), ...otherCompany(item, own, records)];
    const isHeldElsewhere = local?.problem === HELD_ELSEWHERE;
    const isLost = local?.problem === 'NEEDS_ATTENTION' || isHeldElsewhere;
    const isTwice = local?.problem === LISTED_TWICE;
    const lostUuid = (isLost && local?.uuid) || '';
    const uuid = cancellableUuid(item, local);
    const notes = noted.get(uuid.toLowerCase());
    const hasNotes = notes !== undefined;
    const cancellable = hasNotes ? '' : uuid;
    rows.push({
      item: withCredited(item, notes ?? NOTHING_NOTED),
      label,
      reasons,
      isLost,
      isHeldElsewhere,
      isTwice,
      lostUuid,
      cancellable,
      hasNotes,
    });
  }
  return { rows, found, fresh, counts };
}

/** It has yet to leave, and names another company than the one as which the portal is open, or will be. */
function otherCompany(item: QueueItem, filter: FilterKey | '', records: QueueRecords): Reason[] {
  const seller = namedSeller(item);
  const numbers = records[KEY_TAX_NUMBERS];
  const open = records[KEY_RUN]?.taxRin || presentNumber(numbers, companyOf(records[KEY_ACCOUNT]));
  if (!seller || seller === open || (filter !== 'waiting' && filter !== 'map')) return [];
  const { name = '' } = numbers?.[seller] ?? {};
  const company = name ? `${name} (${isolated(seller)})` : `الشركة رقم ${isolated(seller)}`;
  const text = `دي باسم ${company}. بتتدخل لما البوابة تبقى مفتوحة بالشركة دي وفلاشتها في الجهاز.`;
  return [{ text, tone: 'wait' }];
}

/** The portal has these notes, or gets them as soon as it can. */
const STANDING: readonly (QueueStatus | undefined)[] = [
  'approved',
  'signing',
  'posting',
  'submitted',
  'valid',
];

/** What credit notes give back of an invoice, in pounds. */
interface Noted {
  byOwner: number;
  bySystem: number;
}

const NOTHING_NOTED: Noted = { byOwner: 0, bySystem: 0 };

/** By the portal's ids. */
function notedInvoices(items: readonly QueueItem[]): ReadonlyMap<string, Noted> {
  const noted = new Map<string, Noted>();
  for (const { status, problems = [], document, referred = {}, source, total } of items) {
    if (!STANDING.includes(status) || problems.length > 0 || !isNote(document)) continue;
    const credited = /^e?c$/i.test(asText(document?.documentType)) ? Number(total) || 0 : 0;
    const by = source === 'manual' ? 'byOwner' : 'bySystem';
    for (const name of listOf(fieldsOf(document).references).map(asText)) {
      const uuid = (referred[name]?.uuid ?? name).toLowerCase();
      const before = noted.get(uuid) ?? NOTHING_NOTED;
      noted.set(uuid, { ...before, [by]: before[by] + credited });
    }
  }
  return noted;
}

/**
 * Of what its system has changed, the owner may have given back a part or all by a credit note that he wrote. What it gave
 * back itself is no change; but a copy of an invoice of which nothing is left is for the rest of the sale.
 */
function withCredited(item: QueueItem, { byOwner, bySystem }: Noted): QueueItem {
  const { source_change: change, ...unchanged } = item;
  if (change?.currency !== 'EGP') return item;
  if (item.awaits_copy && bySystem > 0) {
    const total = r2(change.total - bySystem);
    return total < 0.01 ? unchanged : { ...item, source_change: { ...change, total } };
  }
  if (change.document) return item;
  const before = r2(change.before - byOwner);
  // Of a cancelled sale, its total is what has credit notes: they may give back more than the invoice came to. Where
  // nothing is left of another one and no copy is offered, another invoice stands for the sale.
  const isOver = change.isCancelled ? before - change.total < 0.01 : before < 0.01 && !item.awaits_copy;
  const isSettled = isOver || Math.abs(before - change.total) < 0.01;
  return isSettled ? unchanged : { ...item, source_change: { ...change, before } };
}
