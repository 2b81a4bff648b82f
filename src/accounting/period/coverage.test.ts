import { expect, test } from 'vitest';
import { coverageOf } from './coverage';

const NOW = new Date('2026-08-05T09:00:00Z');
const at = (day: string) => Date.parse(`${day}T12:00:00Z`);
const july = { key: '2026-07', documents: 9, valid: 9, ofPortal: 4, lacking: 0 };
const NOTHING = { outline: { months: [] }, syncedAt: at('2026-08-05'), readings: {} };

test.each([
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
    'documents of a month that never came whole',
    '2026-07',
    { outline: { months: [july] }, readings: { '2026-07': 0 } },
    'partial',
  ],
  [
    'the owner’s own documents alone',
    '2026-07',
    { outline: { months: [{ ...july, ofPortal: 0 }] } },
    'partial',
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
  expect(coverageOf(period, { ...NOTHING, ...known }, NOW)).toBe(coverage);
});
