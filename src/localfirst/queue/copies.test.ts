import { expect, test } from 'vitest';
import { followCopies } from './copies';
import type { LocalQueueItem } from './records';

test.each([
  ['rejected', true],
  ['valid', undefined],
])('a cancelled copy is offered anew where what its sale came as since is %s: %s', (status, offered) => {
  const [sale, anew, copy] = [
    { id: 'woo:1', source: 'woo', status: 'cancelled', followed_by: 'woo:1#W-1' },
    { id: 'woo:1#W-1', source: 'woo', status },
    { id: 'quick:1', source: 'manual', source_id: 'woo:1', status: 'cancelled' },
  ].map((item) => ({ uuid: '', problems: [], ...item }) as unknown as LocalQueueItem);
  followCopies(new Map([sale!, anew!, copy!].map((item) => [item.id, item])));
  expect([sale!.awaits_copy, copy!.awaits_copy]).toEqual([undefined, offered]);
});
