import { expect, test } from 'vitest';
import { entriesOf, without } from './entries';

const named = (name: string, id?: string) => ({ name, ...(id === undefined ? {} : { id }) });
const idsOf = (entries: { id?: string }[]) => entries.map(({ id }) => id);

test('every entry has an id of its own, and keeps it when another is added before it', () => {
  const stored = [named('a'), named('b', 'w1'), named('c', ' w1 '), named('d', '4'), named('e')];
  const entries = entriesOf(stored);
  expect(idsOf(entries)).toEqual(['0', 'w1', 'w1-', '4', '4-']);
  expect(idsOf(entriesOf([named('new', 'w2'), ...entries]))).toEqual(['w2', ...idsOf(entries)]);
});

test('of two entries alike the one that was meant is taken out', () => {
  const stored = [named('same'), named('same'), named('other')];
  expect(without(stored, '1')).toEqual([named('same', '0'), named('other', '2')]);
  expect(without(undefined, '1')).toEqual([]);
});
