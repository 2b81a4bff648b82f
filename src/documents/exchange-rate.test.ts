import { expect, it } from 'vitest';
import { type FxOptions, resolveFxRate } from './exchange-rate';

const cbeLookup = (currency: string) => (currency === 'USD' ? ' 48.5 ' : undefined);

it.each<[FxOptions, string]>([
  [{ currency: 'egp', rate: '3' }, '1'],
  [{}, '1'],
  [{ currency: 'usd', rate: ' 49.1 ', fxSource: 'cbe', cbeLookup }, '49.1'],
  [{ currency: 'usd', rate: ' ', fxSource: 'cbe', cbeLookup }, '48.5'],
  [{ currency: 'EUR', fxSource: 'cbe', cbeLookup }, ''],
  [{ currency: 'USD', cbeLookup }, ''],
])('the rate for %o is %j', (options, rate) => expect(resolveFxRate(options)).toBe(rate));
