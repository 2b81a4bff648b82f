import { expect, it } from 'vitest';
import { encodeText, parseScaled as p } from './money';
import { divRound, mul, percent, percentClose, productClose } from './rounding';

it.each([
  ['3', '0.33333', '0.99999'],
  ['2.5', '0.00001', '0.00003'],
  ['-2.5', '0.00001', '-0.00003'],
  ['10.5', '48.12345', '505.29623'],
])('%s × %s = %s', (a, b, product) => expect(encodeText(mul(p(a), p(b)))).toBe(product));

it.each([
  ['14', '100', '14'],
  ['14', '0.00003', '0'],
  ['14', '0.00004', '0.00001'],
  ['14', '10.00003', '1.4'],
  ['50', '0.00001', '0.00001'],
  ['50', '-0.00001', '-0.00001'],
])('%s %% of %s is %s', (rate, base, amount) => expect(encodeText(percent(p(base), p(rate)))).toBe(amount));

it('sends exact halves away from zero', () => {
  expect([250_000n, -250_000n, 249_999n].map((n) => divRound(n, 100_000n))).toEqual([3n, -3n, 2n]);
});

it.each([
  ['13.99', true],
  ['14.01', true],
  ['14.01001', false],
  ['13.98999', false],
])('%s beside an exact 14: %s', (amount, close) => {
  expect(percentClose(p('100'), p('14'), p(amount))).toBe(close);
  expect(productClose(p('4'), p('3.5'), p(amount))).toBe(close);
});
