import { expect, test } from 'vitest';
import { formatMoney, formatTotal } from './amounts';

test.each([
  [1.005, '1.01'],
  [-1.005, '-1.01'],
  [-0.001, '0.00'],
  [1234567.895, '1,234,567.90'],
  ['', '—'],
  [null, '—'],
  [Number.NaN, '—'],
])('%o is written %s', (amount, text) => {
  expect(formatMoney(amount)).toBe(text);
});

test('amounts of a tax document are pounds, whatever currency was sold', () => {
  const item = { id: '1', total: 50_000, currency: 'USD' };
  expect(formatTotal({ ...item, document: { totalAmount: 50_000 } })).toBe('50,000.00 EGP');
  // Its source gave it in dollars, and it waits for somebody who can tell the rate.
  expect(formatTotal({ ...item, document: { invoiceLines: [] } })).toBe('50,000.00 USD');
  expect(formatTotal(item)).toBe('50,000.00 USD');
});
