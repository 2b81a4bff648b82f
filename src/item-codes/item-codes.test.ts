/*
 * Runs the item code modules together on small made-up data: merging requests with what the portal
 * lists, trimming the kept requests, ordering the mapping table, marking ready items, joining
 * portal rows and searching with folded letters. Most tests are tables whose rows give the inputs
 * and a short text or list as the expected outcome.
 */
import { expect, test } from 'vitest';
import { searchActivities } from '../documents/catalog/activities';
import { ACTIVITY_CHAINS } from '../documents/catalog/activity-chains';
import { hydrateFullData } from '../documents/catalog/installed';
import { searchTwice } from './folded-search';
import { codesView, type MapFilter } from './map-rows';
import { normalizePortalCode } from './portal-code';
import { portalRows } from './portal-rows';
import { readyItems } from './ready-items';
import { mergePortalCodeRequests } from './requests/merge-requests';
import { keptRequests } from './requests/records';

const code = (itemCode: string, more: object = {}) => normalizePortalCode({ itemCode, ...more });
/**
 * Shortens each merged request to one text such as "A Submitted local", so that a case can name
 * its whole outcome.
 */
const merged = (...given: Parameters<typeof mergePortalCodeRequests>) =>
  mergePortalCodeRequests(...given).map(
    ({ itemCode, status, local }) => `${itemCode} ${status}${local ? ' local' : ''}`,
  );

// Each case gives the stored requests, the portal's requests, the portal's codes and the single
// row expected. "a" settles the request for "A" because letter case does not count, and it loses
// its local mark then. An inactive code settles nothing. In the last case two entries go in and
// one comes out, since the second has no code.
test.each<[string, object[], object[], ReturnType<typeof code>[], string]>([
  [
    'a request that the portal does not list yet',
    [{ itemCode: 'A', local: true }],
    [],
    [],
    'A Submitted local',
  ],
  ['one whose code is in use already', [{ itemCode: 'A', local: true }], [], [code('a')], 'A Approved'],
  ['one whose code is not active', [{ itemCode: 'A' }], [], [code('A', { active: false })], 'A Submitted'],
  [
    'a portal word for refusal',
    [{ itemCode: 'A' }],
    [{ itemCode: 'A', status: 'DECLINED' }],
    [],
    'A Rejected',
  ],
  ['a portal word for approval', [], [{ itemCode: 'A', status: ' Active ' }], [], 'A Approved'],
  ['an unknown word', [], [{ itemCode: 'A', status: 'pending' }, { status: 'x' }], [], 'A Submitted'],
])('%s', (_, stored, live, codes, row) => {
  expect(merged(stored, live, codes)).toEqual([row]);
});

test('of more requests than are kept, those that wait for their decision stay', () => {
  // C0 to C254 are approved; the last five, C255 to C259, have no status and so still wait.
  const live = Array.from({ length: 260 }, (_, index) => ({
    itemCode: `C${index}`,
    status: index < 255 ? 'approved' : '',
  }));
  const kept = keptRequests(mergePortalCodeRequests([], live, []));
  // A plain cut after 250 would end with C249. Ending with C259 shows that approved requests were
  // dropped instead.
  expect([kept.length, kept[0]?.itemCode, kept.at(-1)?.itemCode]).toEqual([250, 'C0', 'C259']);
});

const MAP = {
  unmapped: [{ external_code: 'SKU-9', channels: ['file', 'api'] }, { external_code: 'B' }],
  mapped: [{ external_code: 'M1', description: 'Oil' }, { external_code: 'M2' }],
};
// Codes that were asked for lead their own group, and unmapped rows stand before mapped ones,
// hence "B SKU-9 M2 M1". Under the unmapped filter, mapped codes that were asked for are still put
// on top, in reverse: M1, m2 gives M2 M1. An unknown code counts as unmapped, so "new" is absent
// under the mapped filter. A search does not hide B when it was asked for.
test.each<[MapFilter, string, string[], string]>([
  ['unmapped', '', ['sku-9', 'new'], 'SKU-9 new B'],
  ['unmapped', '', ['M1', 'm2'], 'M2 M1 SKU-9 B'],
  ['mapped', '', ['new', 'M2'], 'M2 M1'],
  ['all', '', ['M2', 'B'], 'B SKU-9 M2 M1'],
  ['all', ' oil ', ['B'], 'B M1'],
])('filter %s, search "%s", asked for %j: %s', (filter, search, focus, codes) => {
  const { rows } = codesView(MAP, filter, search, focus);
  expect(rows.map(({ row }) => row.external_code).join(' ')).toBe(codes);
});

const [item] = ACTIVITY_CHAINS[0].items;
/**
 * The leading blank and the doubled first space make sure that names are matched whatever their
 * spacing.
 */
const request = (status: string) => ({
  itemCode: status,
  codeNameAr: ` ${item!.name_ar.replace(' ', '  ')}`,
  status,
});
// An active code outweighs a waiting request, and its English name matches in capitals too. A new
// request after a refusal makes the item pending again.
test.each<[string, object[], ReturnType<typeof code>[], string | undefined]>([
  ['nothing of the name', [], [code('X')], undefined],
  ['an inactive code', [], [code('X', { codeNameAr: item!.name_ar, active: false })], undefined],
  [
    'an active code',
    [request('Submitted')],
    [code('X', { codeName: item!.name_en.toUpperCase() })],
    'approved',
  ],
  ['a refusal, then a new request', [request('Rejected'), request('Submitted')], [], 'pending'],
  ['a refusal alone', [request('Rejected')], [], 'rejected'],
])('a ready item with %s', (_, requests, codes, state) => {
  const portal = { requests: mergePortalCodeRequests([], requests, []), codes };
  const [ready] = readyItems([item!], portal);
  // Approved and pending items are locked; after a refusal the item stays open, so it can be asked
  // for again.
  expect([ready?.mark?.state, ready?.locked]).toEqual([state, state === 'approved' || state === 'pending']);
});

test('a request and its code are one row', () => {
  const requests = mergePortalCodeRequests([], [{ itemCode: 'eg-1' }], []);
  // "eg-1" and "EG-1" are one code, and the row keeps the request's spelling. The inactive EG-2 is
  // still of the approved kind; its tone alone sets it apart here.
  const rows = portalRows({ requests, codes: [code('EG-1'), code('EG-2', { active: false })] });
  expect(rows.map((row) => `${row.code} ${row.kind} ${row.tone}`)).toEqual([
    'eg-1 pending wait',
    'EG-2 approved muted',
  ]);
});

test('a search that finds nothing looks once more past the spelling of letters', () => {
  hydrateFullData({
    activities: [
      ['1811', 'الطباعة', 'Printing'],
      ['2640', 'صناعة الأجهزة', 'Devices'],
    ],
  });
  const find = (query: string) =>
    searchTwice(query, searchActivities, ({ desc_ar }) => desc_ar, 24).map((activity) => activity.code);
  // The first query ends in another letter than its entry and the second lacks the hamza, so both
  // need the folded pass. "print" must come from the first search, because the second pass is
  // given Arabic texts alone. An empty query returns the first search's full list.
  expect(['طباعه', 'اجهزة', 'print', 'لا شيء', ''].map(find)).toEqual([
    ['1811'],
    ['2640'],
    ['1811'],
    [],
    ['1811', '2640'],
  ]);
});
