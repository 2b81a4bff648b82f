import { isApprovedEtaItemCode } from '../documents/catalog/item-codes';
import { itemTypeOfCode } from '../documents/line';
import { type Fields, fieldsOf, isFields, listOf } from '../shared/records';
import { asText, oneLine } from '../shared/text';
import type { ItemMap, ItemMapEntry } from './item-map';

/** How the lines of a queued invoice come to the tax authority's item codes. */

/** A finished document has "invoiceLines", a connector's "lines", a receipt may have "itemData". */
function lineMember(document: Fields): string {
  return ['invoiceLines', 'lines', 'itemData'].find((name) => Array.isArray(document[name])) ?? '';
}

export function linesOf(document: unknown): readonly Fields[] {
  const fields = fieldsOf(document);
  return listOf(fields[lineMember(fields)]).map(fieldsOf);
}

/** The document with other lines in place of its own. */
export function withLines<D extends object>(document: D, lines: readonly Fields[]): D {
  const member = lineMember(fieldsOf(document));
  return member ? { ...document, [member]: lines } : document;
}

export function itemCodeOf(line: Fields): string {
  return (asText(line.itemCode) || asText(line.item_code)).trim();
}

/** The owner's own code of a line, else what else tells its product. */
export function externalCodeOf({ externalCode, sku, description }: Fields): string {
  return oneLine(asText(externalCode) || asText(sku) || asText(description));
}

export function lacksCode(line: Fields): boolean {
  return itemCodeOf(line) === '';
}

export function entryOf(map: ItemMap, externalCode: string): ItemMapEntry | undefined {
  const code = oneLine(externalCode);
  return Object.hasOwn(map, code) ? map[code] : formerEntries(map).get(code);
}

const former = new WeakMap<ItemMap, ReadonlyMap<string, ItemMapEntry>>();

/** Earlier versions linked codes as their cells held them, with line breaks. */
function formerEntries(map: ItemMap): ReadonlyMap<string, ItemMapEntry> {
  const known = former.get(map);
  if (known) return known;
  const entries = new Map(
    Object.entries(map).flatMap(([code, entry]) => (oneLine(code) === code ? [] : [[oneLine(code), entry]])),
  );
  former.set(map, entries);
  return entries;
}

/** The portal refuses a code that the tax authority has not approved. */
export function isUsable({ egs_code, portal_status }: ItemMapEntry): boolean {
  return egs_code !== '' && (!portal_status || portal_status === 'approved');
}

/**
 * The line with the item code that the owner's code stands for; itself when there is nothing to change. A code
 * that its owner typed or its source gave stays, while one that the map gave follows the map.
 */
export function codedLine(line: Fields, map: ItemMap): Fields {
  const external = externalCodeOf(line);
  const entry = entryOf(map, external);
  if (entry && !isUsable(entry)) {
    const item_code_pending = entry.portal_status === 'submitted';
    return !lacksCode(line) || isCodePending(line) === item_code_pending
      ? line
      : { ...line, item_code_pending };
  }
  const isOpen = lacksCode(line) || line.mapped_code === line.itemCode;
  if (entry && isOpen && entry.egs_code !== line.itemCode)
    return {
      ...line,
      ...codeMembers(entry.egs_code),
      mapped_code: entry.egs_code,
      ...(entry.unit_type && { unitType: entry.unit_type }),
    };
  return lacksCode(line) && isApprovedEtaItemCode(external) ? { ...line, ...codeMembers(external) } : line;
}

function codeMembers(itemCode: string) {
  return {
    itemCode,
    itemType: itemTypeOfCode(itemCode),
    item_code_pending: false,
    item_code_status: undefined,
  };
}

export function isCodePending({ item_code_pending, item_code_status }: Fields): boolean {
  return item_code_pending === true || item_code_status === 'pending';
}

/** What only the queue knows of a line; the tax authority's document has no place for it. */
const QUEUE_MEMBERS = [
  'externalCode',
  'sku',
  'mapped_code',
  'item_code_pending',
  'item_code_status',
  'is_downpayment',
  'unclear_taxes',
];

/** A queued document as it is signed. */
export function documentToSign<D>(document: D): D {
  if (!isFields(document) || linesOf(document).length === 0) return document;
  const lines = linesOf(document).map((line) =>
    Object.fromEntries(Object.entries(line).filter(([name]) => !QUEUE_MEMBERS.includes(name))),
  );
  return withLines(document, lines);
}
