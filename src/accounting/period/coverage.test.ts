import { expect, test } from 'vitest';
import { coverageOf, isOutOfReach, unreadMonths } from './coverage';

const NOW = new Date('2026-08-05T09:00:00Z');
const at = (day: string) => Date.parse(`${day}T12:00:00Z`);
const july = { key: '2026-07', documents: 9, valid: 9, ofPortal: 4, lacking: 0, rest: 0 };
const NOTHING = { outline: { months: [], doubts: [] }, syncedAt: at('2026-08-05'), readings: {} };

test.each<
  [string, string, { outline?: object; syncedAt?: number; readings?: Record<string, number> }, string]
>([
  ['a month that was never fetched', '2026-07', {}, 'partial'],
  [
    'a month that was read whole and is empty',
    '2026-07',
    { readings: { '2026-07': at('2026-08-01') } },
    'whole',
  ],
  ['one that was read before its end', '2026-07', { readings: { '2026-07': at('2026-07-31') } }, 'partial'],
  ['the present month', '2026-08', { readings: { '2026-08': at('2026-08-05') } }, 'under way'],
  ['documents from before readings were noted', '2026-07', { outline: { months: [july] } }, 'whole'],
  [
    'such documents, last fetched before the end',
    '2026-07',
    { outline: { months: [july] }, syncedAt: at('2026-07-31') },
    'partial',
  ],
  [
    'a document that may be there twice',
    '2026-07',
    { outline: { months: [july], doubts: [{ uuid: 'man-1', months: ['2026-06', '2026-07'] }] } },
    'doubtful',
  ],
  [
    'documents of a month that never came whole',
    '2026-07',
    { outline: { months: [july] }, readings: { '2026-07': 0 } },
    'partial',
  ],
  [
    'one of which its owner wrote down the rest',
    '2026-07',
    { outline: { months: [{ ...july, rest: 1 }] }, readings: { '2026-07': 0 } },
    'whole',
  ],
  [
    'the owner’s own documents alone',
    '2026-07',
    { outline: { months: [{ ...july, ofPortal: 0 }] } },
    'partial',
  ],
  [
    'the same in books that never read the portal',
    '2026-07',
    { outline: { months: [{ ...july, ofPortal: 0 }] }, syncedAt: 0 },
    'written',
  ],
  [
    'a document without its amounts',
    '2026-07',
    { outline: { months: [{ ...july, lacking: 1 }] } },
    'partial',
  ],
  [
    'a quarter of which one month is missing',
    '2026-Q2',
    { readings: { '2026-04': at('2026-07-01'), '2026-06': at('2026-07-01') } },
    'partial',
  ],
])('%s', (_name, period, known, coverage) => {
  expect(
    coverageOf(
      'vat10',
      period,
      { ...NOTHING, ...known, outline: { ...NOTHING.outline, ...known.outline } },
      NOW,
    ),
  ).toBe(coverage);
});

test('a VAT return waits for what may be twice in an earlier one, whose credit it goes on from', () => {
  const doubts = [{ uuid: 'man-1', months: ['2026-03'] }];
  const readings = Object.fromEntries(
    ['2026-04', '2026-05', '2026-06'].map((key) => [key, at('2026-07-01')]),
  );
  const known = { outline: { months: [july], doubts }, syncedAt: 0, readings };
  const ofForm = (form: 'vat10' | 'wht41') => coverageOf(form, '2026-Q2', known, NOW);
  expect([ofForm('vat10'), ofForm('wht41')]).toEqual(['doubtful', 'whole']);
});

test('the notice names the months that are over and were never read whole, and none in books written by hand', () => {
  const months = ['2026-05', '2026-06', '2026-07', '2026-08'];
  const readings = { '2026-05': at('2026-06-02'), '2026-06': at('2026-06-20') };
  const outline = { months: [july], doubts: [] };
  expect(unreadMonths(months, { outline, syncedAt: at('2026-07-20'), readings }, NOW)).toEqual([
    '2026-06',
    '2026-07',
  ]);
  const written = { outline: { months: [{ ...july, ofPortal: 0 }], doubts: [] }, syncedAt: 0, readings: {} };
  expect(unreadMonths(months, written, NOW)).toEqual([]);
});

test.each([
  ['asked for after its end', '2026-07', at('2026-08-01'), true],
  ['not asked for since', '2026-07', at('2026-07-30'), false],
  ['of which all receipts are here', '2026-08', at('2026-09-01'), false],
])('of a month %s the portal gives no more: %s', (_what, month, askedAt, isSo) => {
  const known = { attempts: { [month]: askedAt }, receiptsSince: '2026-07-12' };
  expect(isOutOfReach(month, known)).toBe(isSo);
});
