import { expect, test } from 'vitest';
import type { QueueItem } from '../queue/records';
import { nextInvoiceNumber } from './next-number';

const NOON = new Date('2026-12-24T23:30:00+02:00');
const items = (...numbers: (string | [number: string, source: string])[]) =>
  numbers.map((entry, index): QueueItem => {
    const [internal_id, source] = typeof entry === 'string' ? [entry, 'manual'] : entry;
    return { id: String(index), internal_id, source };
  });

test.each([
  ['nothing known', [], [], '', 'INV-20261224-001'],
  ['the latest invoice', ['INV-0099', 'INV-0042'], [], '', 'INV-0100'],
  ['a taken successor, in other letters', ['INV-0099', 'inv-0100'], [], '', 'INV-0101'],
  ['a run that outgrows its length', ['A-999'], [], '', 'A-1000'],
  ['numbers that end in no digit', ['INV-7/B'], ['2026/12'], '', '2026/13'],
  ['a long run of digits', ['20261224000199'], [], '', '20261224000200'],
  ['the archive, for an empty queue', [], ['F-8', 'F-7'], '', 'F-9'],
  ['what the books propose', ['INV-1'], [], 'INV-50', 'INV-50'],
  ['a proposal that the queue has', ['inv-50'], [], 'INV-50', 'inv-51'],
  ["a shop's own series", [['WOO-55', 'woo'], 'INV-3'], ['WOO-54'], 'WOO-56', 'INV-4'],
] as const)('%s', (_what, queue, archived, proposed, next) => {
  expect(
    nextInvoiceNumber({ items: items(...(queue as unknown as string[])), archived, proposed }, NOON),
  ).toBe(next);
});
