/*
 * Checks the news made from stored requests and decision events: the pill text for several mixes
 * of the two, then the order and names of the rows.
 */
import { expect, test } from 'vitest';
import { itemCodeNews } from './item-code-news';

const requests = (...statuses: string[]) => ({
  requests: statuses.map((status) => ({ itemCode: 'EG-1', codeName: 'Oil', status })),
});
const event = (status: string) => ({ itemCode: 'EG-2', name_ar: 'زيت', status, reason: '' });

test.each([
  ['only settled requests', requests('Approved', 'Rejected'), [], undefined],
  ['waiting requests', requests('Submitted', 'pending', ''), undefined, '3 بانتظار موافقة الضرائب'],
  ['an approval', undefined, [event('Approved')], 'تمت الموافقة ✓'],
  ['an approval beside a waiting request', requests(''), [event('Approved')], '1 بانتظار موافقة الضرائب'],
  ['a refusal among approvals', requests(''), [event('Approved'), event('Rejected')], 'يوجد كود مرفوض'],
])('%s', (_name, state, events, pill) => {
  // Settled requests without an event give null, which the optional chain turns into the undefined
  // of the first case.
  expect(itemCodeNews(state, events)?.pill.text).toBe(pill);
});

test('decisions stand before what waits, each by the best name it has', () => {
  const rows = itemCodeNews(requests(''), [event('Approved')])?.rows;
  // The event comes first although its request counterpart was passed in earlier; "Oil" is used
  // because that request has no codeNameAr.
  expect(rows?.map(({ state, name }) => [state, name])).toEqual([
    ['approved', 'زيت'],
    ['pending', 'Oil'],
  ]);
});
