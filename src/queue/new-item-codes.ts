import { searchGpcBricks } from '../documents/catalog/bricks';
import type { CodeRegisterItem } from '../item-codes/messages';
import type { PortalCodesState } from '../item-codes/requests/records';
import { fieldsOf } from '../shared/records';
import { asText, cut, oneLine } from '../shared/text';
import type { QueueItem } from './records';
import { ITEM_CODE_PENDING_APPROVAL, ITEM_CODE_UNMAPPED, isGivenUp } from './status';

/** Computer and technology services: stands in where the classification has nothing closer. */
const FALLBACK_BRICK = '10007582';
const LATIN_NAME = /^[A-Za-z0-9 ._-]+$/;

/** An item as it would be registered on the portal. */
export interface NewItemCode extends CodeRegisterItem {
  /** The classification knows the name. Where it doesn't, only the owner can tell the item's place in it. */
  isKnown: boolean;
}

/**
 * Every item without an item code in these invoices, once. What the authority was asked for already
 * waits for its answer.
 */
export function newItemCodes(
  items: readonly QueueItem[],
  asked?: Pick<PortalCodesState, 'requests'>,
): NewItemCode[] {
  const found = new Map<string, NewItemCode>();
  const waiting = new Set(
    asked?.requests.filter(({ status }) => status === 'Submitted').map(({ codeNameAr }) => keyOf(codeNameAr)),
  );
  for (const line of items.filter(waitsForCode).flatMap(linesOf)) {
    const { itemCode, description, name, externalCode, sku, unitType } = fieldsOf(line);
    const names = [description, name, externalCode, sku].map((value) => oneLine(asText(value)));
    const called = names.find(Boolean) ?? '';
    if (itemCode || !called || found.has(keyOf(called)) || waiting.has(keyOf(called))) continue;
    const [closest] = searchGpcBricks(called, 1);
    found.set(keyOf(called), {
      external_code: oneLine(asText(externalCode) || asText(sku)) || called,
      name_ar: called,
      name_en: LATIN_NAME.test(called) ? called : `Item ${cut(called, 40)}`,
      parentCode: closest?.brick ?? FALLBACK_BRICK,
      unit: asText(unitType) || 'EA',
      tax_type: 'T1',
      tax_subtype: 'V009',
      isKnown: closest !== undefined,
    });
  }
  return [...found.values()];
}

function keyOf(name: string): string {
  return name.trim().toLowerCase();
}

function linesOf({ document, lines }: QueueItem): readonly unknown[] {
  return document?.invoiceLines ?? lines ?? [];
}

function waitsForCode({ status, problems = [], client }: QueueItem): boolean {
  const lacksCode = problems.includes(ITEM_CODE_UNMAPPED) || problems.includes(ITEM_CODE_PENDING_APPROVAL);
  return lacksCode && !client && !isGivenUp(status);
}
