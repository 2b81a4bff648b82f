import { expect, test } from 'vitest';
import { fakePlatform } from '../../tests/fakes/platform';
import { usePlatform } from '../shared/platform';
import { getRun, setRun } from './run-record';
import { formatPortalDuplicateText } from './run-text';

test('200 changes at once all hold, and the portal hears each without learning more than it may', async () => {
  const fake = fakePlatform();
  const sent: unknown[][] = [];
  Object.assign(fake.tabs, { sendMessage: async (...given: unknown[]) => void sent.push(given) });
  usePlatform(fake);
  await setRun({ phase: 'entering', at: 5, held: [{ id: '1', claim_token: 'secret' }] });
  expect(sent).toEqual([]);
  await setRun({ tabId: 7 });
  await Promise.all(
    Array.from({ length: 200 }, (_, index) => setRun(JSON.parse(`{"field${index}":${index}}`))),
  );
  const run = await getRun();
  expect(Object.keys(run).filter((name) => name.startsWith('field'))).toHaveLength(200);
  expect(run).toMatchObject({ phase: 'entering', tabId: 7 });
  expect(run.at).toBeGreaterThan(5);
  expect(sent).toHaveLength(201);
  expect(sent[200]).toMatchObject([7, { type: 'qv-portal-hud', state: { phase: 'entering' } }]);
  expect(JSON.stringify(sent)).not.toMatch(/secret|tabId|field/);
});

test.each([
  [' A ', 'B', 'مرتين (الأولى A، والتانية B)'],
  ['A', '', 'بالفعل (A). راجع'],
  ['', ' ', 'بالفعل. راجع'],
])('a document that stands twice is named with the copies known: %j, %j', (first, second, part) => {
  expect(formatPortalDuplicateText('INV-1', first, second)).toContain(part);
});
