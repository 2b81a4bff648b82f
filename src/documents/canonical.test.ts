/*
 * Pins down the canonical text with fixed examples, then compares it with an independent second
 * computation on random documents. The examples cover repeated list names, number spelling, nulls,
 * unescaped text and the top signatures. For the random part, walk reads the same JSON text from
 * left to right with one shared position, so its steps must run in exactly the order of the text.
 */
import fc from 'fast-check';
import { expect, it } from 'vitest';
import { etaCanonicalJson } from './canonical';

it.each<[string, unknown, string]>([
  [
    'names, lists and empty values',
    { a: 1, b: [1, { c: 'x' }], d: null, e: {} },
    '"A""1""B""B""1""B""C""x""E"',
  ],
  [
    'numbers as they are written',
    '{"a":10.50,"b":[1e5,-0.10],"c":"7 and 8.0"}',
    '"A""10.50""B""B""1e5""B""-0.10""C""7 and 8.0"',
  ],
  ['numbers of a record in short', { a: 10.5 }, '"A""10.5"'],
  [
    'the top signatures left out',
    { signatures: [{ value: 'x' }], issuer: { signatures: 'y' } },
    '"ISSUER""SIGNATURES""y"',
  ],
  [
    'an empty text, a boolean and a null in a list',
    { uuid: '', ok: true, list: [null], none: [] },
    '"UUID""""OK""true""LIST""LIST""""NONE"',
  ],
  ['texts unescaped', { description: 'a "b"\n\\ 5' }, '"DESCRIPTION""a "b"\n\\ 5"'],
])('writes %s', (_, document, text) => expect(etaCanonicalJson(document)).toBe(text));

it('refuses a text that is not JSON', () => expect(() => etaCanonicalJson('{"a":')).toThrow());

/** The same form computed apart: one walk along the JSON text, which never reads a number. */
function walk(json: string): string {
  let at = 0;
  // Matches only at the current position and moves past what it found. A miss gives an empty text
  // and moves nothing, so callers can use the result as a test.
  const token = (pattern: RegExp): string => {
    const sticky = new RegExp(pattern, 'y');
    sticky.lastIndex = at;
    const found = sticky.exec(json)?.[0] ?? '';
    at += found.length;
    return found;
  };
  const text = (): string => JSON.parse(token(/"(\\.|[^"\\])*"/)) as string;
  const value = (name: string): string | null => {
    if (token(/\{/)) {
      let out = '';
      while (!token(/\}/)) {
        const member = `"${text().toUpperCase()}"`;
        token(/:/);
        // Looked up before value moves the position. A list writes its own name, so {"a":[1]}
        // gives "A""A""1" and not a third "A".
        const isList = json[at] === '[';
        const written = value(member);
        if (written !== null) out += isList ? written : member + written;
        token(/,/);
      }
      return out;
    }
    if (token(/\[/)) {
      let out = name;
      while (!token(/\]/)) {
        // A null in a list still counts as an empty text, while a null member of a record is
        // dropped with its name.
        out += `${name}${value('') ?? '""'}`;
        token(/,/);
      }
      return out;
    }
    if (json[at] === '"') return `"${text()}"`;
    const literal = token(/[^,\]}]+/);
    return literal === 'null' ? null : `"${literal}"`;
  };
  return value('') ?? '""';
}

it('agrees with a second computation on any document', () => {
  // Digits alone as a name would change places when the text is read.
  const name = fc.string({ minLength: 1 }).filter((text) => !/^\d+$/.test(text) && text !== 'signatures');
  const { value } = fc.letrec<{ value: unknown }>((tie) => ({
    value: fc.oneof(
      { depthSize: 'small' },
      fc.string({ unit: 'grapheme' }),
      fc.double({ noNaN: true, noDefaultInfinity: true }),
      fc.boolean(),
      fc.constant(null),
      fc.array(tie('value')),
      fc.dictionary(name, tie('value')),
    ),
  }));
  fc.assert(
    fc.property(fc.dictionary(name, value), (document) => {
      // Both sides get this one text, so they see the same spelling of each number. It has no
      // spaces between tokens, which walk relies on.
      const json = JSON.stringify(document);
      expect(etaCanonicalJson(json)).toBe(walk(json));
    }),
  );
});
