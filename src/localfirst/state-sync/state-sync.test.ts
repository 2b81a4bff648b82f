/*
 * Pins down by example and by random trial how synced values are written as text, checked, joined,
 * ordered and planned for upload. Tables fix single cases of `canon`, `normalize`, `join` and
 * `planChange`. Between them, a property test feeds random values to the collections that can be
 * joined and compares the results through `canon`, so that the order of an object's keys plays no
 * part. The last tests cover comparing versions and cursors, deletion times, and the step that
 * follows when a device meets the server's version.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { cmpCursor } from './order';
import { alive, canon, collections, join, mergeEntry, normalize, planChange, versionCmp } from './state-sync';

test.each([
  [{ b: 1, a: [true, null], gone: undefined }, '{"a":[true,null],"b":1}'],
  ['"\\\n/é', '"\\"\\\\\\u000a/é"'],
  [[2.5, 1e-7, -0, 1e21, 123456789012345680000], '[2.5,1e-7,0,1e+21,123456789012345680000]'],
  [{ aa: 1, a: 2, ك: 3, '\u{10000}': 4, '\uffee': 5 }, '{"a":2,"aa":1,"ك":3,"\uffee":5,"\u{10000}":4}'],
])('the one text of %j', (value, text) => {
  expect(canon(value)).toBe(text);
});

// Undefined is refused inside an array, where leaving it out would shift the later items; as an
// object's property it is merely dropped, as the table above shows.
test('a value without a text of its own is refused', () => {
  expect(() => canon([Number.NaN])).toThrow('CANON_NUMBER');
  expect(() => canon([undefined])).toThrow('CANON_TYPE');
  expect(() => canon({ a: () => 1 })).toThrow('CANON_TYPE');
});

/**
 * Listed from 'gggg' down to 'aaaa', so that a result in rising order proves that `normalize`
 * sorted it.
 */
const UUIDS = ['g', 'f', 'e', 'd', 'c', 'b', 'a'].map((letter) => letter.repeat(4));

// Null as the third item means that the value must be refused. The first row keeps five of seven
// uuids, 'aaaa' to 'eeee', takes the smallest as `uuid` and sets `dup`. The row 'constructor'
// guards against a name that every plain object inherits being taken for a collection.
test.each([
  [
    'submitted',
    { state: 'submitted', uuids: UUIDS },
    { uuid: 'aaaa', uuids: UUIDS.slice(2).toReversed(), dup: true },
  ],
  ['submitted', { state: 'done' }, null],
  ['submitted', { state: 'posting', gen: 1_000_001 }, null],
  ['submitted', { state: 'posting', uuid: 'abc' }, null],
  ['submitted', { state: 'posting', uuid: '' }, null],
  ['halts', { at: 1, code: 'PIN', tries_left: 101 }, null],
  ['halts', { at: 1, code: 'PIN', reason: '', cleared_at: 0 }, { at: 1, code: 'PIN' }],
  ['receipt_chain', { device_serial: 'S', next_number: 1 }, { last_uuid: '' }],
  ['receipt_chain', { device_serial: 'S', next_number: 1, last_uuid: 'AB0' }, { last_uuid: 'ab0' }],
  ['receipt_chain', { device_serial: 'S', next_number: 1, last_uuid: 'abg' }, null],
  [
    'queue',
    { status: 'review', f: () => 1, n: Number.NaN },
    { status: 'review', attempt: 1, at: 0, n: null },
  ],
  ['mode', { mode: 'manual' }, null],
  ['connect_ui', { sample: '0', view: '' }, null],
  ['feedback_hint', { seen: 0 }, null],
  ['skipped', { code: 'A' }, null],
  ['uploads', { at: 1, name: 'a\nb' }, null],
  ['constructor', { at: 1 }, null],
])('in "%s" %j', (collection, value, normalized) => {
  const result = normalize(collection, value);
  // Only the fields that a row names are compared; the result may hold more.
  if (normalized) expect(result).toMatchObject(normalized);
  else expect(result).toBeNull();
});

// Each collection settles ties its own way. In "submitted" a higher `gen` wins whole, so the 9 of
// the lower one is not carried over; within one `gen` the further state wins, and two different
// uuids set `dup`. "halts" keeps the earlier halt but the lower `tries_left`. "auto_retried" takes
// the greatest `ver` and the latest `at` separately, whereas in "cursors" `at` stays with the
// winning cursor: 1, not 5.
test.each([
  [
    'submitted',
    { state: 'posting', gen: 2 },
    { state: 'submitted', gen: 1, at: 9 },
    { state: 'posting', at: 0 },
  ],
  [
    'submitted',
    { state: 'posting', at: 9, uuid: 'bbbb' },
    { state: 'submitted', uuid: 'aaaa' },
    { state: 'submitted', at: 9, uuid: 'aaaa', dup: true },
  ],
  [
    'halts',
    { at: 1, code: 'A', tries_left: 3 },
    { at: 2, code: 'B', tries_left: 1 },
    { at: 1, code: 'A', tries_left: 1 },
  ],
  [
    'skipped',
    { at: 100, code: 'BEFORE_INVOICE_START' },
    { at: 200, code: 'A' },
    { at: 200, code: 'BEFORE_INVOICE_START' },
  ],
  ['skipped', { at: 200, code: 'A' }, { at: 200, code: 'B' }, { code: 'B' }],
  ['queue', { status: 'valid', attempt: 1, at: 9 }, { status: 'review', attempt: 2 }, { attempt: 2 }],
  ['queue', { status: 'other', at: 9 }, { status: 'review' }, { status: 'review' }],
  ['auto_retried', { ver: '1.9', at: 2 }, { ver: '1.10', at: 1 }, { ver: '1.10', at: 2 }],
  ['cursors', { cursor: 'x|9', at: 5 }, { cursor: 'x|10', at: 1 }, { cursor: 'x|10', at: 1 }],
])('in "%s" %j and %j become one', (collection, a, b, joined) => {
  expect(join(collection, a, b)).toMatchObject(joined);
  expect(join(collection, b, a)).toMatchObject(joined);
});

// The last case shows that one invalid side makes `join` throw instead of returning the valid one.
test('what is settled by compare-and-set is never joined', () => {
  expect(() => join('mode', {}, {})).toThrow('REGISTER_IS_CAS');
  expect(() => join('receipt_chain', {}, {})).toThrow('CHAIN_IS_CAS');
  expect(() => join('other', {}, {})).toThrow('UNKNOWN_COLLECTION');
  expect(() => join('queue', {}, { status: 'review' })).toThrow('INVALID_VALUE');
});

/** Values of every collection out of few parts, so that ties are frequent. */
const at = fc.constantFrom(0, 1, 2);
const word = fc.constantFrom('a', 'b', 'ab', 'BEFORE_INVOICE_START');
/**
 * One record carries the fields of all joinable collections; those outside `requiredKeys` are
 * missing at random. '1.2' and '1.2.0', like 'a|10' and 'a|010', are equal by number but differ as
 * text, so a join that fell back on the order of its arguments would be caught here.
 */
const value = fc.record(
  {
    state: fc.constantFrom('posting', 'unknown', 'submitted', 'final'),
    gen: fc.constantFrom(0, 1),
    uuids: fc.subarray(UUIDS, { maxLength: 4 }),
    at,
    ts: at,
    cleared_at: at,
    tries_left: at,
    attempt: fc.constantFrom(1, 2),
    status: fc.constantFrom('review', 'approved', 'other'),
    decision: fc.constantFrom('review', 'rejected'),
    doc_key: word,
    content_hash: word,
    code: word,
    reason: word,
    name: word,
    problem: fc.constantFrom('A', 'B'),
    ver: fc.constantFrom('1.2', '1.2.0', '1.10'),
    cursor: fc.constantFrom('a|9', 'a|10', 'a|010', 'b', 'a'),
    cursor_page: at,
    pin_forgotten: fc.boolean(),
    reported: fc.boolean(),
    seen: fc.constant(true),
  },
  {
    requiredKeys: [
      'state',
      'at',
      'ts',
      'status',
      'decision',
      'doc_key',
      'content_hash',
      'code',
      'name',
      'ver',
      'cursor',
      'seen',
    ],
  },
);
/**
 * `join` throws for these two kinds. Any other collection that is added later is tested without a
 * change here.
 */
const joinable = Object.entries(collections()).filter(
  ([, { kind }]) => kind !== 'register' && kind !== 'chain',
);

test.each(joinable.map(([name]) => name))('in "%s" the order of meeting changes nothing', (name) => {
  fc.assert(
    fc.property(value, value, value, (a, b, c) => {
      expect(canon(join(name, a, b))).toBe(canon(join(name, b, a)));
      // Compared with the normalized value, not with `a` itself, because `join` returns the
      // normalized form.
      expect(canon(join(name, a, a))).toBe(canon(normalize(name, a)));
      // Joined values go back into `join`, so its result must itself be a valid value.
      expect(canon(join(name, join(name, a, b), c))).toBe(canon(join(name, a, join(name, b, c))));
    }),
    { numRuns: 300 },
  );
});

test('versions and cursors compare by their numbers', () => {
  // Missing pieces count as 0, and so do pieces that are no number: 'x' becomes [0] and equals [0,
  // 0].
  expect([versionCmp('1.2', '1.2.0'), versionCmp('1.10', '1.9'), versionCmp('x', '0.0')]).toEqual([0, 1, 0]);
  expect(cmpCursor('b|1', 'a|99')).toBeGreaterThan(0);
  // With nothing before the bar the number rule does not apply, and the texts are compared: '9' is
  // above '1'.
  expect(cmpCursor('|9', '|10')).toBeGreaterThan(0);
});

test('an entry is there when it was written after its deletion', () => {
  expect(alive({ v: { at: 50 }, d: 100 })).toBe(false);
  expect(alive({ v: { ts: 150 }, d: 100 })).toBe(true);
  expect(alive({ v: {}, d: 0 })).toBe(true);
  // The deletion at 6 must survive the merge and outweigh the write at 5.
  expect(alive(mergeEntry('item_map', { v: { at: 5 }, d: 0 }, { v: null, d: 6 }))).toBe(false);
});

// Only a differing value on the known version may be put. Once the server has moved on to version
// 2, "mode" gives way to it, while "item_map", which can be joined, tries again.
test.each([
  ['mode', 1, undefined, 'insert'],
  ['mode', 1, { ver: 1, mode: 'auto' }, 'noop'],
  ['mode', 1, { ver: 1, mode: 'review' }, 'put'],
  ['mode', 1, { ver: 2, mode: 'review' }, 'take-remote'],
  ['item_map', 1, { ver: 2, mode: 'review' }, 'retry'],
])('in "%s" a device that knows version %j and meets %j goes on with "%s"', (name, baseVer, remote, op) => {
  const local = { baseVer, entry: { v: { mode: 'auto' }, d: 0 } };
  const met = remote && { ver: remote.ver, entry: { v: { mode: remote.mode }, d: 0 } };
  // The plan carries the version just met, not the one the device knew, and 0 where the server has
  // nothing.
  expect(planChange(name, local, met)).toMatchObject({ op, baseVer: remote?.ver ?? 0 });
});
