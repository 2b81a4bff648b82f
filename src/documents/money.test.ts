import fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import { encode, encodeText, money, parseScaled, toPlain, toScaledOrNull } from './money';

describe('reading a figure', () => {
  it.each<[unknown, bigint]>([
    ['0.000005', 1n],
    ['0.0000049', 0n],
    ['-0.000005', -1n],
    ['1.234565', 123457n],
    ['1.2345649', 123456n],
    ['99999.999995', 10_000_000_000n],
    ['-2.25', -225_000n],
    [' +12.5\u00a0', 1_250_000n],
    ['.5', 50_000n],
    ['5.', 500_000n],
    ['007', 700_000n],
    ['-', 0n],
    ['+', 0n],
    ['.', 0n],
    ['', 0n],
    ['-0', 0n],
    ['9007199254740993.00001', 900_719_925_474_099_300_001n],
    [0.1, 10_000n],
    [0.000001, 0n],
    [money(7n), 7n],
  ])('%o counts %d', (value, scaled) => {
    expect(parseScaled(value)).toBe(scaled);
    expect(toScaledOrNull(value)).toBe(scaled);
  });

  it.each([
    '1,000',
    '1e3',
    '1.2.3',
    '--1',
    '- 1',
    '0x10',
    '٥',
    0.0000001,
    1e21,
    NaN,
    Infinity,
    true,
    {},
    [5],
    { e5: 5 },
  ])('refuses %o', (value) => {
    expect(() => parseScaled(value)).toThrow('bad amount');
    expect(toScaledOrNull(value)).toBeNull();
  });

  it('takes an absent figure for 0 when building and for missing when checking', () => {
    expect([parseScaled(undefined), parseScaled(null)]).toEqual([0n, 0n]);
    expect([toScaledOrNull(undefined), toScaledOrNull(null)]).toEqual([null, null]);
  });
});

describe('writing a figure', () => {
  it.each([
    [150_000n, '1.5'],
    [100_000n, '1'],
    [5n, '0.00005'],
    [123_450n, '1.2345'],
    [-150_000n, '-1.5'],
    [-5n, '-0.00005'],
    [0n, '0'],
    [1_000_000_000n, '10000'],
  ])('%d is %s', (scaled, text) => expect(encodeText(scaled)).toBe(text));

  it('comes back the same, as text and, up to 68 thousand million pounds, as a plain number', () => {
    const limit = 6_800_000_000_000_000n;
    fc.assert(
      fc.property(fc.bigInt({ min: -limit, max: limit }), (scaled) => {
        expect(parseScaled(encodeText(scaled))).toBe(scaled);
        expect(parseScaled(toPlain(money(scaled)))).toBe(scaled);
      }),
    );
  });

  it('encodes money and bare figures and nothing else', () => {
    expect([money(150_000n), 150_000n, 1.5, null].map(encode)).toEqual(['1.5', '1.5', '', '']);
  });

  it('turns money at any depth into plain numbers and leaves the rest', () => {
    const record = { a: money(150_000n), b: [{ c: money(-1n) }], d: null, e: 'x', f: true, g: undefined };
    expect(toPlain(record)).toStrictEqual({
      a: 1.5,
      b: [{ c: -0.00001 }],
      d: null,
      e: 'x',
      f: true,
      g: undefined,
    });
  });
});
