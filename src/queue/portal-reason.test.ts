import { expect, test } from 'vitest';
import { portalReasons } from './portal-reason';
import type { QueueItem } from './records';

const lines = (count: number) => ({ invoiceLines: Array.from({ length: count }, () => ({})) }) as never;
const reasons = (item: Partial<QueueItem>) =>
  portalReasons({ id: '1', status: 'failed', ...item }).map(({ text, field }) => [text, field]);

const answer = {
  error: {
    message: 'Validation Error',
    details: [
      { message: 'Invalid registration', propertyPath: 'document.receiver.id' },
      { message: 'Item code is not active', propertyPath: 'document.invoiceLines[1].itemCode' },
    ],
  },
};

test('an answer that the portal gave whole names each fault beside its field', () => {
  expect(
    reasons({ error_text: `"PORTAL_VALIDATION: ${JSON.stringify(answer)}"`, document: lines(2) }),
  ).toEqual([
    ['Invalid registration', 'inv-edit-bid'],
    ['Item code is not active', 'inv-edit-code-1'],
  ]);
});

test('of an answer that was cut the whole messages stay, at no field that is not certain', () => {
  const cut = `PORTAL_REJECTED: ${JSON.stringify(answer)}`.slice(0, -50);
  expect(reasons({ error_text: cut, document: lines(2) })).toEqual([
    ['Validation Error', ''],
    ['Invalid registration', ''],
    ['Item code is not active', ''],
  ]);
});

test('a verdict tells its steps; what stopped the run itself is no reason of the portal', () => {
  const error_text =
    'Taxpayer Validator: Buyer registration is closed ; Code Validator: Item code EG-1 is unknown';
  expect(reasons({ status: 'invalid', error_text, document: lines(1) })).toEqual([
    ['Taxpayer Validator: Buyer registration is closed', 'inv-edit-bid'],
    ['Code Validator: Item code EG-1 is unknown', 'inv-edit-code-0'],
  ]);
  const together =
    'Item Code Validator: Item code EG-1 is unknown | Quantity must not be 0 | The buyer has no name';
  expect(reasons({ status: 'invalid', error_text: together, document: lines(1) })).toEqual([
    ['Item Code Validator: Item code EG-1 is unknown', 'inv-edit-code-0'],
    ['Item Code Validator: Quantity must not be 0', 'inv-edit-quantity-0'],
    ['Item Code Validator: The buyer has no name', 'inv-edit-bname'],
  ]);
  expect(reasons({ status: 'invalid', error_text: 'Invalid' })).toEqual([]);
  expect(reasons({ status: 'invalid', error_text: 'Core Validator: Invalid' })).toEqual([
    ['Core Validator', ''],
  ]);
  expect(reasons({ error_text: 'VERIFY_FAILED: TOTALS' })).toEqual([]);
  expect(reasons({ status: 'approved', error_text })).toEqual([]);
});
