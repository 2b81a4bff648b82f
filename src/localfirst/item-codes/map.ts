/*
 * Keeps the owner's table of item codes and sets it against the device's queue. Reading goes
 * through one company's map and queued invoices to list the codes that still have no entry.
 * Writing turns loose message fields into entries, refuses a malformed item code before anything
 * is saved, and ends in one shared save. That save answers with the new size of the map and the
 * number of queued invoices that changed with it.
 */
import { companyOf } from '../../company/company';
import { ownRecord } from '../../company/own-records';
import type { AccountRecord } from '../../core/account/account-record';
import { isItemCode } from '../../documents/catalog/item-codes';
import {
  changeItemMap,
  type ItemMap,
  type ItemMapEntry,
  KEY_LOCAL_ITEM_MAP,
} from '../../item-codes/item-map';
import { entryOf, externalCodeOf, lacksCode, linesOf } from '../../item-codes/line-codes';
import type { Failure } from '../../shared/messages';
import { type Fields, fieldsOf } from '../../shared/records';
import { asText, oneLine } from '../../shared/text';
import type { LocalQueueItem } from '../queue/records';
import { loadItems } from '../queue/store';

/** The owner's map from his product codes to item codes, and what the queue still lacks of it. */

export interface ItemMapList {
  ok: true;
  unmapped: UnmappedRow[];
  mapped: ItemMapEntry[];
  counts: { unmapped: number; mapped: number };
}

interface UnmappedRow {
  external_code: string;
  name: string;
  /** How many queued invoices use the code. */
  invoices: number;
  /** Where those come from. */
  channels: string[];
}

export async function localItemMapGet(account: AccountRecord | undefined): Promise<ItemMapList> {
  const company = companyOf(account);
  const map = (await ownRecord(KEY_LOCAL_ITEM_MAP, company)) ?? {};
  const { items } = await loadItems(company);
  const unmapped = unmappedCodes([...items.values()], map);
  const mapped = Object.entries(map).map(([external_code, entry]) => ({ ...entry, external_code }));
  return { ok: true, unmapped, mapped, counts: { unmapped: unmapped.length, mapped: mapped.length } };
}

/**
 * Gathers one row per missing code over the whole queue, in the order in which the codes first
 * turn up.
 */
function unmappedCodes(items: readonly LocalQueueItem[], map: ItemMap): UnmappedRow[] {
  const rows = new Map<string, UnmappedRow>();
  for (const item of items) {
    const lines = linesOf(item.document).filter(lacksCode);
    // Keyed by code, so an invoice with two lines of OIL adds 1 to the row's invoices, not 2; the
    // later line's description wins.
    const names = new Map(lines.map((line) => [externalCodeOf(line), oneLine(asText(line.description))]));
    const awaited = oneLine(item.pending_item_code);
    // A code that the invoice waits for may stand on none of its uncoded lines. It is listed all
    // the same, and the empty name lets the row fall back to the code.
    if (awaited && !names.has(awaited)) names.set(awaited, '');
    for (const [code, name] of names) {
      // An entry that exists but cannot be used yet also keeps its code off this list.
      if (!code || entryOf(map, code)) continue;
      const row = rows.get(code) ?? { external_code: code, name: name || code, invoices: 0, channels: [] };
      row.invoices += 1;
      const channel = item.source || 'local';
      if (!row.channels.includes(channel)) row.channels.push(channel);
      rows.set(code, row);
    }
  }
  return [...rows.values()];
}

/** Entries without a code on either side are passed over; a text that is no item code is refused. */
export async function setItemMapEntries(given: readonly unknown[]) {
  const entries = given.map(fieldsOf).flatMap((fields) => {
    const external_code = (asText(fields.external_code) || asText(fields.code)).trim();
    const egs_code = asText(fields.egs_code).trim();
    if (!external_code || !egs_code) return [];
    const unit_type = asText(fields.unit_type) || 'EA';
    return [
      { ...taxOf(fields), external_code, egs_code, unit_type, description: asText(fields.description) },
    ];
  });
  // Checked for the whole batch before saving: one malformed code among ten good ones leaves the
  // map untouched.
  if (!entries.every(({ egs_code }) => isItemCode(egs_code))) return NO_ITEM_CODE;
  return { ok: true as const, body: { ok: true as const, ...(await store(entries)) } };
}

const NO_ITEM_CODE = { ok: false, error: 'EGS_CODE_INVALID' } as const satisfies Failure;

/** An item code that the owner has settled on, for one of his own codes or for itself. */
export async function approveItemCode(fields: Fields) {
  const code = (asText(fields.egs_code) || asText(fields.code)).trim();
  if (!code) return { ok: false, error: 'EGS_CODE_REQUIRED' } satisfies Failure;
  if (!isItemCode(code)) return NO_ITEM_CODE;
  // With egs_code X and code OIL, OIL is mapped to X; with X alone, X is mapped to itself.
  const external_code = (asText(fields.external_code) || asText(fields.code)).trim() || code;
  const doc_kind = fields.doc_kind === 'receipt' ? ('receipt' as const) : ('invoice' as const);
  return {
    ok: true as const,
    code,
    ...(await store([{ ...taxOf(fields), external_code, egs_code: code, doc_kind }])),
  };
}

function taxOf({ tax_type, tax_subtype }: Fields) {
  return {
    tax_type: asText(tax_type) || 'T1',
    tax_subtype: asText(tax_subtype) || 'V009',
    updated_at: new Date().toISOString(),
  };
}

/**
 * The map is read again after the change, so count is the size of the whole map and not the number
 * of entries given.
 */
async function store(entries: readonly ItemMapEntry[]): Promise<{ count: number; reevaluated: number }> {
  const reevaluated = await changeItemMap(() => entries);
  const map = (await ownRecord(KEY_LOCAL_ITEM_MAP)) ?? {};
  return { count: Object.keys(map).length, reevaluated };
}
