import { findGpcBrick, searchGpcBricks } from '../documents/catalog/bricks';
import type { CodeRegisterItem } from '../item-codes/messages';
import { fieldsOf } from '../shared/records';
import { asText, cut } from '../shared/text';
import type { QueueItem } from './records';
import { ITEM_CODE_PENDING_APPROVAL, ITEM_CODE_UNMAPPED } from './status';

/** Computer and technology services: stands in where the classification has nothing closer. */
const FALLBACK_BRICK = '10007582';
const LATIN_NAME = /^[A-Za-z0-9 ._-]+$/;

/** Every item without an item code in these invoices, once, as it would be registered on the portal. */
export function newItemCodes(items: readonly QueueItem[]): CodeRegisterItem[] {
  const found = new Map<string, CodeRegisterItem>();
  for (const line of items.filter(waitsForCode).flatMap(linesOf)) {
    const { itemCode, description, name, externalCode, sku, unitType } = fieldsOf(line);
    const names = [description, name, externalCode, sku].map((value) => asText(value).trim());
    const called = names.find(Boolean) ?? '';
    if (itemCode || !called || found.has(called.toLowerCase())) continue;
    found.set(called.toLowerCase(), {
      external_code: asText(externalCode) || asText(sku) || called,
      name_ar: called,
      name_en: LATIN_NAME.test(called) ? called : `Item ${cut(called, 40)}`,
      parentCode: closestBrick(called),
      unit: asText(unitType) || 'EA',
      tax_type: 'T1',
      tax_subtype: 'V009',
    });
  }
  return [...found.values()];
}

function linesOf({ document, lines }: QueueItem): readonly unknown[] {
  return document?.invoiceLines ?? lines ?? [];
}

function waitsForCode({ problems = [] }: QueueItem): boolean {
  return problems.includes(ITEM_CODE_UNMAPPED) || problems.includes(ITEM_CODE_PENDING_APPROVAL);
}

function closestBrick(name: string): string {
  const [closest = findGpcBrick(FALLBACK_BRICK)] = searchGpcBricks(name, 1);
  return closest?.brick ?? FALLBACK_BRICK;
}
