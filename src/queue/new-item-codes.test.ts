import { expect, test } from 'vitest';
import type { CodeRequest } from '../item-codes/requests/records';
import { newItemCodes } from './new-item-codes';
import type { QueueItem } from './records';

const invoice = (problem: string, ...invoiceLines: object[]) =>
  ({ id: '1', problems: [problem], document: { invoiceLines } }) as unknown as QueueItem;

test('each item without a code is offered once, under the name it was first met by', () => {
  const found = newItemCodes([
    invoice(
      'ITEM_CODE_UNMAPPED',
      { description: 'Steel Bolt', sku: 'B-1', unitType: 'KGM' },
      { description: 'steel bolt', sku: 'B-2' },
      { description: 'له كود', itemCode: 'EG-1' },
      { description: '  ' },
    ),
    { id: '2', problems: ['ITEM_CODE_PENDING_APPROVAL'], lines: [{ description: 'مسمار حديد' }] },
    invoice('DATE_INVALID', { description: 'فاتورة تانية' }),
    { ...invoice('ITEM_CODE_UNMAPPED', { description: 'اترفضت' }), status: 'rejected' },
  ]);
  expect(found).toMatchObject([
    { external_code: 'B-1', name_ar: 'Steel Bolt', name_en: 'Steel Bolt', unit: 'KGM' },
    { external_code: 'مسمار حديد', name_ar: 'مسمار حديد', name_en: 'Item مسمار حديد', unit: 'EA' },
  ]);
  for (const { parentCode } of found) expect(parentCode).toMatch(/^1000\d{4}$/);
});

test('an item that the authority was asked for is not offered again until it is refused', () => {
  const items = [invoice('ITEM_CODE_PENDING_APPROVAL', { description: 'شاي' }, { description: 'بن' })];
  const request = (codeNameAr: string, status: string) => ({ codeNameAr, status }) as CodeRequest;
  const found = newItemCodes(items, { requests: [request('شاي', 'Submitted'), request('بن', 'Rejected')] });
  expect(found.map(({ name_ar }) => name_ar)).toEqual(['بن']);
});
