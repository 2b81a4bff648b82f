/*
 * Covers reading a version from the query, then looking up, filtering and registering notes.
 */
import { expect, test } from 'vitest';
import { parseWhatsNew, RELEASES, registerRelease, releaseFor } from './releases';

// The rejected rows cover an empty value, too many digits, too many parts, a letter, a broken
// escape and a longer parameter name.
test.each([
  ['?a=1&whatsnew=0.1.9#x', '0.1.9'],
  ['?whatsnew=0%2E1', '0.1'],
  ['?whatsnew=', ''],
  ['?whatsnew=12345', ''],
  ['?whatsnew=1.2.3.4.5', ''],
  ['?whatsnew=1.x', ''],
  ['?whatsnew=%E0%A4', ''],
  ['?notwhatsnew=1.2', ''],
])('the query %s asks about "%s"', (query, version) => {
  expect(parseWhatsNew(query)).toBe(version);
});

test('a version has its own notes or the common ones, and an item may wait for its flag', () => {
  expect(releaseFor('0.1.12')).toMatchObject({ date: '8 ديسمبر 2026', items: [{}, {}] });
  expect(releaseFor('2.0')).toMatchObject({ version: '2.0', date: '', items: [{ icon: 'list' }] });

  const item = { tone: 'need', chip: 'مطلوب', title: 'تحديث', text: '', needs: 'macUpdate' } as const;
  registerRelease('9.9', { items: [item] });
  registerRelease('*', { items: [] });
  // This has a valid version but no array, so it must leave 9.8 on the common notes, which hold
  // one item.
  registerRelease('9.8', { items: 'none' } as never);
  expect(releaseFor('9.9').items).toEqual([]);
  // A truthy 1 is not enough; the flag must be true itself.
  expect(releaseFor('9.9', { macUpdate: 1 }).items).toEqual([]);
  expect(releaseFor('9.9', { macUpdate: true }).items).toEqual([item]);
  expect(releaseFor('9.8').items).toHaveLength(1);
  // RELEASES is shared by the whole module, so the entry is taken out again.
  RELEASES.delete('9.9');
});
