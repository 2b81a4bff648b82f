/*
 * Runs registrations against a fake platform and a fake tax portal, and checks the outcome of each
 * item, what is stored under the product's external code, and how a later decision of the portal
 * reaches it. Both fakes are rebuilt before every test, so numbering starts afresh. Most tests go
 * through `register`, which flattens a result to short strings; those on stored links then read
 * the fake's local records. Decisions are made on the portal first and reach storage when
 * `followCodeRequests` runs.
 */
import { beforeEach, expect, test } from 'vitest';
import '../../../tests/fakes/locks';
import { fakePlatform } from '../../../tests/fakes/platform';
import { openPortalTab } from '../../../tests/fakes/portal-tab';
import { ownCode } from '../../../tests/world/tax-portal/gateway/item-codes';
import type { TaxPortal } from '../../../tests/world/tax-portal/tax-portal';
import { sellUnder } from '../../company/tax-numbers';
import { usePlatform } from '../../shared/platform';
import { type ItemMap, KEY_LOCAL_ITEM_MAP } from '../item-map';
import { KEY_CODE_EVENTS } from '../requests/records';
import { syncPortalCodeRequestStatuses } from '../requests/sync-requests';
import { followCodeRequests } from '../scan/run-scans';
import { type CodeRegisterResult, registerPortalItemCodes } from './register-codes';

let portal: TaxPortal;
let fake: ReturnType<typeof fakePlatform>;
beforeEach(() => {
  fake = fakePlatform();
  portal = openPortalTab(fake);
  usePlatform(fake);
});

/**
 * `more` is spread last, so a case can replace the classification as well as add a code. The
 * shared English name makes no duplicates, because `KnownCodes` looks names up by the Arabic one.
 */
const item = (name: string, more: object = {}) => ({
  name_ar: name,
  name_en: 'Some item',
  parentCode: '10007582',
  ...more,
});
/**
 * Lists sent codes first, then skipped, then failed, whatever the order of the items. A reply that
 * refuses the whole run has no lists, so the cast makes such a test throw here.
 */
const register = async (...items: object[]) => {
  const reply = await registerPortalItemCodes(items, { reuse: false, externalCode: '' });
  const { submitted, skipped, failed } = reply as CodeRegisterResult;
  return [
    ...submitted.map(({ itemCode }) => itemCode),
    ...skipped.map(({ reason, itemCode }) => `${reason} ${itemCode}`),
    ...failed.map(({ error }) => error),
  ];
};

// Every case starts with 900 waiting and 901 refused. The number 77 gets the taxpayer's prefix,
// while a whole code keeps its own and has "eg-" raised to "EG-". A refused request leaves both
// its name and its code free, so 901 can go out again. Shared codes skip the look-up by name and
// are sent as given.
test.each<[string, object, string]>([
  ['without a code is numbered', item('شاي'), 'EG-123456789-1001'],
  ['with a bare number', item('شاي', { itemCode: '77' }), 'EG-123456789-77'],
  ['with its whole code', item('شاي', { itemCode: 'eg-123456789-A1' }), 'EG-123456789-A1'],
  ['with nothing usable as a code', item('شاي', { itemCode: '###' }), 'ITEM_CODE_REQUIRED'],
  ['without a place in the classification', item('شاي', { parentCode: '1' }), 'GPC_BRICK_INVALID'],
  ['of a name that waits already', item(' قهوة '), 'DUPLICATE_NAME EG-123456789-900'],
  ['of a name that was refused', item('سكر'), 'EG-123456789-1001'],
  ['whose code was refused', item('شاي', { itemCode: 'EG-123456789-901' }), 'EG-123456789-901'],
  [
    'that shares a code of the owner',
    item('x', { reuse: true, codeType: 'EGS', itemCode: 'EG-123456789-900' }),
    'ALREADY_EXISTS EG-123456789-900',
  ],
  ['that shares a published code', item('x', { reuse: true, itemCode: '6221000000017' }), '6221000000017'],
])('an item %s', async (_, given, outcome) => {
  await register(item('قهوة', { itemCode: '900' }), item('سكر', { itemCode: '901' }));
  portal.itemCodes.decide('EG-123456789-901', 'Rejected');
  expect(await register(given)).toEqual([outcome]);
});

// The empty list of requests shows that the run stopped before anything was sent, not just that it
// answered with an error.
test('codes are registered for the company of the account alone', async () => {
  await sellUnder('987654321', { id: 'local', formerId: '' });
  const reply = await registerPortalItemCodes([item('شاي')], { reuse: false, externalCode: '' });
  expect([reply, portal.itemCodes.requests]).toEqual([{ ok: false, error: 'OTHER_COMPANY' }, []]);
});

test("the portal's own refusal is told in its words, and the next item still goes out", async () => {
  let calls = 0;
  const refusal = { failedItems: [{ errors: ['Name is taken', 'Try again'] }] };
  // The first call gets the refusal; later ones return undefined and are left to the fake portal.
  // The refused item has used up 1001, so the next one goes out as 1002, and it is listed first
  // because it was sent.
  portal.gateway.override(/requests\/codes$/, () => (calls++ ? undefined : { body: refusal }));
  expect(await register(item('شاي'), item('قهوة'))).toEqual([
    'EG-123456789-1002',
    'Name is taken · Try again',
  ]);
});

test("a product whose name has a code already takes that one, in the code's own state", async () => {
  portal.itemCodes.codes = [ownCode('EG-123456789-1001', 'Tea', 'شاي')];
  await register(item('قهوة'));
  // Neither product needs a new request: tea finds the portal's approved 1001 by its name, coffee
  // the 1002 sent a moment ago. Each link takes over the status of the code found.
  await register(item('شاي', { external_code: 'TEA-1' }), item('قهوة', { external_code: 'COF-1' }));
  expect(fake.storage.local.records[KEY_LOCAL_ITEM_MAP]).toMatchObject({
    'TEA-1': { egs_code: 'EG-123456789-1001', portal_status: 'approved' },
    'COF-1': { egs_code: 'EG-123456789-1002', portal_status: 'submitted' },
  });
});

test('a product keeps the code that works until the new one is approved', async () => {
  const link = { external_code: 'TEA-1', egs_code: 'EG-123456789-5' };
  fake.storage.local.records[KEY_LOCAL_ITEM_MAP] = { 'TEA-1': link };
  const held = () => (fake.storage.local.records[KEY_LOCAL_ITEM_MAP] as ItemMap)['TEA-1'];
  // Both items carry the same external code, so the second request, 1002, replaces 1001 under
  // `requested`, while code 5 stays in use.
  await register(item('شاي', { external_code: 'TEA-1' }), item('شاي أخضر', { external_code: 'TEA-1' }));
  expect(held()).toMatchObject({ ...link, requested: { egs_code: 'EG-123456789-1002' } });
  portal.itemCodes.decide('EG-123456789-1002', 'Approved');
  await followCodeRequests();
  expect(held()).toMatchObject({ egs_code: 'EG-123456789-1002', portal_status: 'approved' });
  // Once approved, the requested code takes the place of the old one, and nothing is left waiting.
  expect(held()).not.toHaveProperty('requested');
});

test('a code whose answer was lost is linked all the same', async () => {
  // The portal takes the request, but the answer is a 502. From 500 up `sendItems` asks the portal
  // for its lists again, finds 1001 there and counts it as submitted.
  portal.gateway.override(/requests\/codes$/, (_request, taken) => {
    taken();
    return { status: 502 };
  });
  expect(await register(item('شاي', { external_code: 'TEA-1' }))).toEqual(['EG-123456789-1001']);
  expect(fake.storage.local.records[KEY_LOCAL_ITEM_MAP]).toMatchObject({
    'TEA-1': { egs_code: 'EG-123456789-1001', portal_status: 'submitted' },
  });
});

test('codes and requests of one company are not those of the next', async () => {
  portal.itemCodes.codes = [ownCode('EG-123456789-1001', 'Tea', 'شاي')];
  expect(await register(item('قهوة'))).toEqual(['EG-123456789-1002']);
  portal.itemCodes.codes = [];
  portal.itemCodes.requests = [];
  // The first company's request for 1002 is still in storage, yet a sync under another tax number
  // must not carry it over.
  const { codes, requests } = await syncPortalCodeRequestStatuses(7, { taxRin: '200300400' });
  expect([codes, requests]).toEqual([[], []]);
});

test("a decision is noticed though the portal showed another company's codes in between", async () => {
  await register(item('شاي', { external_code: 'TEA-1' }));
  // Holds on to the array itself; the next line gives the portal a new empty one, so the request
  // can be put back later.
  const { requests } = portal.itemCodes;
  portal.itemCodes.requests = [];
  await syncPortalCodeRequestStatuses(7, { taxRin: '200300400' });

  portal.itemCodes.requests = requests;
  portal.itemCodes.decide('EG-123456789-1001', 'Approved');
  await followCodeRequests();
  // A nested array has to match in length too, so the approval must leave exactly one event.
  expect(fake.storage.local.records).toMatchObject({
    [KEY_LOCAL_ITEM_MAP]: { 'TEA-1': { portal_status: 'approved' } },
    [KEY_CODE_EVENTS]: [{ itemCode: 'EG-123456789-1001', status: 'Approved' }],
  });
});
