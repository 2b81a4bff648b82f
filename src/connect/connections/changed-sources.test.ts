import '../../../tests/fakes/locks';
import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { leaveQueue } from '../../../tests/fakes/leave-queue';
import { fetchFrom } from '../../../tests/fakes/outside';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { shopDocument } from '../../../tests/fakes/shop-document';
import { CompanyState } from '../../../tests/world/account-server/company-state';
import { Odoo } from '../../../tests/world/odoo';
import { WooShop } from '../../../tests/world/woo-shop';
import { type AccountRecord, KEY_ACCOUNT, KEY_TOKEN } from '../../core/account/account-record';
import { editInvoice } from '../../localfirst/invoice/edit-invoice';
import { localFirstMessages } from '../../localfirst/message-handlers';
import type { LocalQueueItem } from '../../localfirst/queue/records';
import { ensureLocalAdapterForAccount } from '../../localfirst/queue/runtime';
import { deviceQueueInUse, useDeviceQueue } from '../../queue/chosen-queue';
import { tableOf } from '../../queue/records';
import { usePlatform } from '../../shared/platform';
import { type Fields, fieldsOf } from '../../shared/records';
import { connectionMessages } from './operations';
import { connectPollTick } from './poll';
import { type ConnectionRow, KEY_CONNECT_CONNS } from './records';

let platform: FakePlatform;
let odoo: Odoo;
let shop: WooShop;

const ACCOUNT: AccountRecord = {
  linked: true,
  email: 'a@b.example',
  company_id: '12',
  local_first: true,
  checked_at: 1,
};

beforeEach(async () => {
  platform = fakePlatform();
  usePlatform(platform);
  useDeviceQueue(null);
  platform.storage.local.records = { [KEY_ACCOUNT]: ACCOUNT, [KEY_TOKEN]: 'token' };
  odoo = new Odoo();
  shop = new WooShop();
  const state = new CompanyState();
  const account = { hosts: [], answer: ({ json }: { json: unknown }) => state.answer(json as Fields) };
  vi.stubGlobal('fetch', fetchFrom([odoo, shop], account));
  await ask('save', {
    ...{ kind: 'woo', store_url: shop.url, since: '2026-12-01' },
    ...{ consumer_key: shop.consumerKey, consumer_secret: shop.consumerSecret },
  });
  await ask('save', {
    ...{ kind: 'odoo', url: odoo.url, db: odoo.db, since: '2026-12-01' },
    ...{ user: odoo.user, api_key: odoo.apiKey },
  });
});

const ask = async (twin: 'save' | 'sync', params: Fields = {}) =>
  (await connectionMessages[`local-connect-${twin}`].handle({ params }, {})) as { body: Fields };
const items = () =>
  ensureLocalAdapterForAccount(ACCOUNT)
    .items()
    .toSorted(
      (a, b) => b.source.localeCompare(a.source) || a.id.localeCompare(b.id, 'en', { numeric: true }),
    );
const held = (id: string) => items().find((item) => item.id === id)!;
const decide = (decision: 'approve' | 'reject', ...ids: string[]) =>
  deviceQueueInUse()!.decide(decision, ids);
const orderId = (id: number) => `woo:loc-woocommerce:${id}`;
const moveId = (id: number) => `odoo:loc-odoo:${id}`;
const [day, next, last] = ['2026-12-02', '2026-12-03', '2026-12-04'].map((date) => `${date}T10:00:00`) as [
  string,
  string,
  string,
];

const product = (net: number, quantity = 1, tax = net * 0.14) => ({
  ...{ name: 'زيت', eta_item_code: 'EG-100200300-1', quantity, subtotal: net, total: net },
  ...{ subtotal_tax: tax, total_tax: tax, taxes: [{ id: 1, total: String(net * 0.14), subtotal: '' }] },
});
const gross = (net: number) => Math.round(net * 114) / 100;
const priced = (net: number) => ({ total: gross(net), line_items: [product(net)] });

/** Changes what an Odoo invoice comes to, as its accountant does in a draft that he posts anew. */
function repost(id: number, date: string, net: number, move: Fields = {}) {
  const write_date = date.replace('T', ' ');
  const line = odoo.models['account.move.line']!.rows.find((row) => row.id === id * 10)!;
  Object.assign(line, { price_unit: net, quantity: 1, price_subtotal: net, price_total: gross(net) });
  const row = odoo.models['account.move']!.rows.find((one) => one.id === id)!;
  Object.assign(row, { write_date, amount_total: gross(net), amount_total_signed: gross(net), ...move });
}
const coded = { product_id: [4, '[EG-100200300-1] زيت'] };
const post = (id: number) => odoo.post(id, '2026-12-02 10:00:00', coded);

/** An approved invoice of which the portal has judged. */
async function judged(id: string, status: 'valid' | 'invalid') {
  const queue = deviceQueueInUse()!;
  await decide('approve', id);
  await queue.claim({ ids: [id], issuer: {}, activity: '' });
  await queue.noteVerdict({ id, status, uuid: `UUID-${id}`, errors: 'Invalid' });
}

test('an order that its owner reopens or deletes is held until it stands again, as it stands then', async () => {
  const states = ['on-hold', 'pending', 'cancelled', 'failed', 'trash', 'shipped', 'deleted', 'completed'];
  for (const id of states.keys()) shop.sell(id + 1, day, priced(100));
  shop.sell(50, day, priced(100));
  await ask('sync');
  await judged(orderId(50), 'valid');
  shop.giveBack(50, 57, next);
  await ask('sync');
  await decide('approve', orderId(1));
  for (const [index, status] of states.entries()) shop.change(index + 1, next, { status });
  shop.orders = shop.orders.filter(({ status }) => status !== 'deleted');
  await ask('sync');
  const holds = () => items().map(({ status, problems }) => [status, ...problems]);
  const gone = ['review', 'INVOICE_WITHDRAWN'];
  const others = [['valid'], ['review']];
  expect(holds()).toEqual([gone, gone, gone, gone, gone, ['review'], gone, ['review'], ...others]);

  // As the rows tell him to. One that he had rejected before is none of those that come back.
  await decide('reject', orderId(1), orderId(2), orderId(6));
  shop.change(1, last, { status: 'completed', ...priced(150) });
  shop.change(2, last, { status: 'completed' });
  // It is being packed once more, and nobody has read what is in it now.
  shop.change(3, last, { status: 'processing' });
  shop.change(6, last, { status: 'completed' });
  await ask('sync');
  expect(holds().slice(0, 6)).toEqual([['review'], ['review'], gone, gone, gone, ['rejected']]);
  expect(held(orderId(1)).document).toMatchObject({ totalAmount: 171 });
});

test.each([
  ['a plugin takes the question away', 2, () => shop.blocked.push('include')],
  ['a plugin gives other words for an answer', 2, () => answerFor(/./, { body: { blocked: true } })],
  ['the shop breaks off after the first hundred', 101, () => answerFor(/^101/, { status: 503 })],
  ['the shop gives ten at once', 11, () => limitTo(10)],
])('no order is held for want of an answer: %s', async (_what, count, trouble) => {
  for (let id = 1; id <= count; id++) shop.sell(id, day, priced(100));
  await ask('sync');
  trouble();
  await ask('sync');
  expect(items().filter(({ problems }) => problems.length > 0)).toEqual([]);
  expect(items()).toHaveLength(count);
});

/** What the shop says to questions of a form. */
function answerFor(query: RegExp, answer: { status?: number; body?: unknown }) {
  const own = shop.answer.bind(shop);
  shop.answer = (request) => (query.test(request.query.include ?? '') ? answer : own(request));
}
function limitTo(most: number) {
  const own = shop.answer.bind(shop);
  shop.answer = (request) => {
    const answer = own(request);
    return request.query.include ? { body: ((answer?.body ?? []) as unknown[]).slice(0, most) } : answer;
  };
}

test('what changes in its system after it left is told, and changes nothing of it', async () => {
  shop.sell(1, day, priced(100));
  post(2);
  await ask('sync');
  for (const id of [orderId(1), moveId(2)]) await judged(id, 'valid');
  const rows = () => {
    const table = tableOf(platform.storage.local.records);
    return [orderId(1), moveId(2)].map((id) => [table[id]?.total, table[id]?.source_change?.total]);
  };
  shop.change(1, next, priced(300));
  repost(2, next, 150);
  await ask('sync');
  expect(rows()).toEqual([
    [114, 342],
    [114, 171],
  ]);

  // The owner has seen the one, and the other is as it was.
  await localFirstMessages['local-source-seen'].handle({ id: orderId(1) }, {});
  repost(2, last, 100);
  await ask('sync');
  expect(rows()).toEqual([
    [114, undefined],
    [114, undefined],
  ]);
  shop.change(1, last, toHuda);
  await ask('sync');
  expect(rows()[0]).toEqual([114, undefined]);
  shop.change(1, last, priced(200));
  await ask('sync');
  expect(rows()[0]).toEqual([114, 228]);

  // The owner has charged the rest by another invoice, and then it is as it was.
  await localFirstMessages['local-source-seen'].handle({ id: orderId(1) }, {});
  shop.change(1, '2026-12-05T10:00:00', priced(100));
  await ask('sync');
  expect(rows()[0]).toEqual([114, 114]);
});

test.each([
  ['that an older version took in', ({ source_total: _, ...item }: LocalQueueItem) => item],
  ['that was cancelled on the portal', (item: LocalQueueItem) => ({ ...item, status: 'cancelled' as const })],
])('a change of an invoice %s is told, too', async (_what, change) => {
  odoo.post(1, '2026-12-02 10:00:00', { ...coded, quantity: 1, price_unit: 100 });
  await ask('sync');
  await judged(moveId(1), 'valid');
  await ensureLocalAdapterForAccount(ACCOUNT).updateAll(change);
  repost(1, next, 100);
  await ask('sync');
  expect(items()[0]!.source_change).toBeUndefined();
  repost(1, last, 150);
  await ask('sync');
  expect(items()[0]).toMatchObject({ source_change: { total: 171 }, document: { totalAmount: 114 } });
});

/** The portal has judged it, and then its owner cancelled it there. */
async function cancelled(id: string) {
  await judged(id, 'valid');
  await deviceQueueInUse()!.reportCancelled({ id, uuid: `UUID-${id}` }, 'wrong buyer');
}
const buyerOf = ({ document }: Pick<LocalQueueItem, 'document'>) => document?.receiver?.name;
/** Each with the buyer whom its source names now in the place of a cancelled one. */
const table = () =>
  items().map(({ internal_id, status, source_change, ...item }) => [
    ...[internal_id, status, buyerOf(item)],
    ...(source_change?.content ? [buyerOf(source_change.content)] : []),
  ]);
const REEM = 'شركة الريم للأغذية';
const toNile = (id: number, move: Fields = {}) => {
  odoo.models['res.partner']!.rows.push({ id: 5, name: 'النيل', vat: '400500600', is_company: true });
  repost(id, next, 100, { partner_id: [5, 'النيل'], commercial_partner_id: [5, 'النيل'], ...move });
};
const deleteMove = (id: number) => {
  for (const model of ['account.move', 'account.move.line']) {
    const held = odoo.models[model]!;
    held.rows = held.rows.filter((row) => row.id !== id && Math.floor(Number(row.id) / 10) !== id);
  }
};

test.each([
  ['corrected under its number', () => toNile(2), ['INV/2026/2 cancelled REEM النيل']],
  [
    'corrected under another number',
    () => toNile(2, { name: 'INV/2026/3' }),
    ['INV/2026/2 cancelled REEM', 'INV/2026/3 review النيل'],
  ],
  [
    'deleted, and written anew under its number',
    () => {
      deleteMove(2);
      post(4);
      toNile(4, { name: 'INV/2026/2' });
    },
    ['INV/2026/2 cancelled REEM النيل'],
  ],
  [
    'deleted, and written anew',
    () => {
      deleteMove(2);
      post(4);
      toNile(4);
    },
    ['INV/2026/2 cancelled REEM', 'INV/2026/4 review النيل'],
  ],
])('an invoice that was cancelled on the portal and then %s comes back', async (_how, correct, expected) => {
  post(2);
  await ask('sync');
  await cancelled(moveId(2));
  await ask('sync');
  expect(table()).toEqual([['INV/2026/2', 'cancelled', REEM]]);
  correct();
  await ask('sync');
  const told = expected.map((row) => row.split(' ').map((word) => (word === 'REEM' ? REEM : word)));
  expect(table()).toEqual(told);
  // The same is read again and again.
  await ask('sync');
  expect(table()).toEqual(told);
});

test('what was corrected before its cancellation was known here comes back once it is', async () => {
  for (const id of [2, 3]) post(id);
  shop.sell(1, day, priced(100));
  await ask('sync');
  const ids = [orderId(1), moveId(2), moveId(3)];
  for (const id of ids) await judged(id, 'valid');
  shop.change(1, next, toHuda);
  toNile(2);
  toNile(3, { name: 'INV/2026/9' });
  // These move the reading on.
  shop.sell(5, last, priced(10));
  post(5);
  odoo.models['account.move']!.rows.at(-1)!.write_date = last.replace('T', ' ');
  await ask('sync');
  expect(items().filter(({ source_change }) => source_change)).toEqual([]);
  for (const id of ids) await deviceQueueInUse()!.reportCancelled({ id, uuid: '' }, 'wrong buyer');
  await connectPollTick();
  expect(table().filter(([number]) => !String(number).endsWith('5'))).toEqual([
    ['1', 'cancelled', 'منى السيد', 'هدى'],
    ['INV/2026/2', 'cancelled', REEM, 'النيل'],
    ['INV/2026/3', 'cancelled', REEM],
    ['INV/2026/9', 'review', 'النيل'],
  ]);
});

test('a cancelled order of which all was given back needs no other invoice', async () => {
  for (const id of [1, 2]) {
    shop.sell(id, day, priced(100));
    await ask('sync');
    await cancelled(orderId(id));
  }
  shop.giveBack(1, 114, next);
  shop.giveBack(2, 57, next);
  await ask('sync');
  const offered = () => [1, 2].map((id) => rowOf(orderId(id))?.source_change?.total);
  expect(offered()).toEqual([undefined, 57]);
  shop.giveBack(2, 57, last);
  await ask('sync');
  expect(offered()).toEqual([undefined, undefined]);
});

test.each([
  ['waits for its number', []],
  ['was rejected, as its row says,', [moveId(4)]],
])(
  'one that was written anew under its number and %s is offered once the cancellation is known',
  async (_what, rejected) => {
    post(2);
    shop.sell(1, day, priced(100));
    await ask('sync');
    for (const id of [moveId(2), orderId(1)]) await judged(id, 'valid');
    deleteMove(2);
    shop.orders = [];
    post(4);
    toNile(4, { name: 'INV/2026/2' });
    await ask('sync');
    expect(held(moveId(4)).problems).toEqual(['INVOICE_NUMBER_IN_USE']);
    await decide('reject', ...rejected);
    for (const id of [moveId(2), orderId(1)])
      await deviceQueueInUse()!.reportCancelled({ id, uuid: '' }, 'wrong buyer');
    const told = [
      ['1', 'cancelled', 'منى السيد'],
      ['INV/2026/2', 'cancelled', REEM, 'النيل'],
    ];
    expect(table()).toEqual(told);
    await ensureLocalAdapterForAccount(ACCOUNT).reload();
    await ask('sync');
    expect(table()).toEqual(told);
    // Nor are the deleted ones asked for again.
    expect(items()).toMatchObject([{ read_since: true }, { read_since: true }]);
  },
);

test('one that was written anew with other goods alone is offered, too, once the cancellation is known', async () => {
  post(2);
  await ask('sync');
  await judged(moveId(2), 'valid');
  deleteMove(2);
  odoo.post(4, '2026-12-03 10:00:00', { ...coded, name: 'سمن' }, { name: 'INV/2026/2' });
  // It moves the reading on.
  odoo.post(5, '2026-12-04 10:00:00', coded);
  await ask('sync');
  await deviceQueueInUse()!.reportCancelled({ id: moveId(2), uuid: '' }, 'wrong goods');
  await connectPollTick();
  expect(table()).toEqual([
    ['INV/2026/2', 'cancelled', REEM, REEM],
    ['INV/2026/5', 'review', REEM],
  ]);
  expect(items()[0]).toMatchObject({ read_since: true });
});

/** Copies it as its row offers to. */
async function copy(id: string, buyer_name = 'هدى', unitPrice = 100, more: Fields = {}) {
  const line = { description: 'زيت', itemCode: 'EG-100200300-1', quantity: 1, unitPrice };
  const invoice = {
    ...{ internal_id: `N-${items().length}`, buyer_type: 'P' as const, buyer_id: '', buyer_name },
    ...{ copy_of: id, lines: [line], ...more },
  };
  const request = { invoice, approve_now: false, sign_now: false };
  const answer = await localFirstMessages['local-quick-invoice-create'].handle(request, {});
  return String(fieldsOf(answer).id);
}
const rowOf = (id: string) => tableOf(platform.storage.local.records)[id];
const isOffered = (id: string) => rowOf(id)?.source_change?.document !== undefined;
const toHuda = { billing: { first_name: 'هدى', country: 'EG' } };

test('a cancelled sale is offered to be copied until that was done, and again once the copy is given up', async () => {
  shop.sell(1, day, priced(100));
  post(2);
  await ask('sync');
  const ids = [orderId(1), moveId(2)];
  for (const id of ids) await cancelled(id);
  shop.change(1, next, toHuda);
  toNile(2);
  await ask('sync');
  const offered = () => ids.map(isOffered);
  expect(offered()).toEqual([true, true]);
  const first = await copy(orderId(1));
  expect(offered()).toEqual([false, true]);
  await ask('sync');
  expect(offered()).toEqual([false, true]);
  await decide('reject', first);
  expect(offered()).toEqual([true, true]);

  // The portal refuses one of them, whose copy then takes its place.
  const refused = await copy(moveId(2), 'النيل');
  await judged(refused, 'invalid');
  const copies = [await copy(orderId(1)), await copy(refused, 'النيل')];
  for (const id of copies) await judged(id, 'valid');
  await decide('reject', refused);
  shop.change(1, last, {});
  repost(2, last, 100);
  await ask('sync');
  expect([...offered(), items().length]).toEqual([false, false, 6]);
  const [id = ''] = copies;
  await deviceQueueInUse()!.reportCancelled({ id, uuid: `UUID-${id}` }, 'wrong buyer');
  await ask('sync');
  expect(offered()).toEqual([true, false]);
});

test('an order whose number another invoice has is given up for its copy, to which its refund then refers', async () => {
  odoo.post(7, '2026-12-02 10:00:00', coded, { name: '1' });
  await ask('sync');
  shop.sell(1, day, priced(100));
  await ask('sync');
  expect(held(orderId(1)).problems).toEqual(['INVOICE_NUMBER_IN_USE']);
  const id = await copy(orderId(1));
  expect(held(orderId(1))).toMatchObject({ status: 'rejected', copied_as: held(id).internal_id });
  await judged(id, 'valid');
  shop.giveBack(1, 57, last);
  await ask('sync');
  expect(held(orderId(101)).referred).toEqual({ 1: { uuid: held(id).uuid } });
  // Of one that could go itself its owner may write another like it.
  await copy(moveId(7));
  expect(held(moveId(7)).status).toBe('review');
});

test('what its source changes and gives back of a copied sale is told of the copy', async () => {
  shop.sell(1, day, priced(100));
  post(2);
  await ask('sync');
  for (const id of [orderId(1), moveId(2)]) await cancelled(id);
  shop.change(1, next, toHuda);
  toNile(2);
  await ask('sync');
  const [ofOrder, ofMove] = [await copy(orderId(1)), await copy(moveId(2), 'النيل')];
  for (const id of [ofOrder, ofMove]) await judged(id, 'valid');

  shop.giveBack(1, 57, last);
  odoo.post(3, '2026-12-04 10:00:00', coded, {
    ...{ move_type: 'out_refund', reversed_entry_id: [2, 'INV/2026/2'] },
    ...{ partner_id: [5, 'النيل'], commercial_partner_id: [5, 'النيل'] },
  });
  await ask('sync');
  const notes = items().filter(({ document }) => fieldsOf(document).documentType === 'c');
  expect(notes.map(({ problems, referred }) => [problems, Object.values(referred!)])).toEqual([
    [[], [{ uuid: `UUID-${ofOrder}` }]],
    [[], [{ uuid: `UUID-${ofMove}` }]],
  ]);
  shop.change(1, '2026-12-05T10:00:00', priced(90));
  repost(2, '2026-12-05T10:00:00', 90);
  await ask('sync');
  expect([ofOrder, ofMove].map((id) => held(id).source_change?.total)).toEqual([102.6, 102.6]);
});

test('a copy for the right buyer stands for its sale also where that comes under another number since', async () => {
  post(2);
  await ask('sync');
  await cancelled(moveId(2));
  await judged(await copy(moveId(2), 'النيل'), 'valid');
  toNile(2);
  repost(2, last, 100, { name: 'INV/2026/3' });
  await ask('sync');
  expect(items().map(({ status }) => status)).toEqual(['cancelled', 'valid']);
});

test('a change of which a copy’s form had the total alone, as an older version kept it, is told of the copy', async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await judged(orderId(1), 'valid');
  shop.change(1, next, priced(200));
  await ask('sync');
  await ensureLocalAdapterForAccount(ACCOUNT).updateAll(({ source_document: _, ...item }) => item);
  await deviceQueueInUse()!.reportCancelled({ id: orderId(1), uuid: '' }, 'wrong total');
  const id = await copy(orderId(1), 'منى السيد');
  expect(rowOf(id)?.source_change?.total).toBe(gross(200));
});

test("a file's own sale with the number of a cancelled order takes nothing of what the shop has corrected", async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await cancelled(orderId(1));
  shop.change(1, next, toHuda);
  await ask('sync');
  const sale = { id: 'sheet-1', internal_id: '1', source: 'excel', document: shopDocument('1') };
  await ensureLocalAdapterForAccount(ACCOUNT).put(sale);
  expect(isOffered(orderId(1))).toBe(true);
});

const ID = 'A'.repeat(26);
/** As the portal gives them. */
const takeId = (id: string) =>
  ensureLocalAdapterForAccount(ACCOUNT).updateItem(id, (item) => ({ ok: true, item: { ...item, uuid: ID } }));

test.each(['cancelled', 'credited in full'])(
  'a sale that was %s is offered with its latest total at once when its copy is cancelled, too',
  async (way) => {
    shop.sell(1, day, priced(100));
    await ask('sync');
    await judged(orderId(1), 'valid');
    await takeId(orderId(1));
    shop.change(1, next, priced(200));
    await ask('sync');
    if (way === 'cancelled') await deviceQueueInUse()!.reportCancelled({ id: orderId(1), uuid: ID }, way);
    else await judged(await copy(orderId(1), 'منى السيد', 100, { doc_type: 'C', references: [ID] }), 'valid');
    const first = await copy(orderId(1), 'منى السيد', 200);
    await judged(first, 'valid');
    shop.change(1, last, priced(300));
    await ask('sync');
    await deviceQueueInUse()!.reportCancelled({ id: first, uuid: '' }, 'wrong total');
    expect(rowOf(orderId(1))?.source_change?.total).toBe(gross(300));
    await ask('sync');
    expect(rowOf(orderId(1))?.source_change?.document?.totalAmount).toBe(gross(300));
  },
);

test('the copy of a copy tells what its owner has yet to know, also once the sale is back at its first total', async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await cancelled(orderId(1));
  const first = await copy(orderId(1));
  shop.change(1, next, priced(200));
  await ask('sync');
  await cancelled(first);
  const second = await copy(first, 'هدى', 200);
  await judged(second, 'valid');
  shop.change(1, last, priced(100));
  await ask('sync');
  expect(rowOf(second)?.source_change?.total).toBe(gross(100));
});

const creditHalf = () => copy(orderId(1), 'منى السيد', 50, { doc_type: 'C', references: [ID] });

test('a copy stands for its sale also where its owner had to credit that, and the refund is given back from it', async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await judged(orderId(1), 'valid');
  await takeId(orderId(1));
  shop.change(1, next, priced(200));
  shop.giveBack(1, 57, next);
  // It moves the reading on.
  shop.sell(2, last, priced(100));
  await ask('sync');
  await judged(await creditHalf(), 'valid');
  // Like a part of it, for the same customer.
  await judged(await copy(orderId(1), 'منى السيد', 50), 'valid');
  expect(rowOf(orderId(1))?.source_change).toMatchObject({ total: 171 });
  await decide('approve', await creditHalf());
  expect(rowOf(orderId(1))?.source_change?.document).toMatchObject({ totalAmount: 228 });
  const id = await copy(orderId(1), 'منى السيد', 200);
  await judged(id, 'valid');
  expect(rowOf(orderId(1))?.source_change).toBeUndefined();
  await ask('sync');
  expect(held(orderId(101))).toMatchObject({ problems: [], referred: { 1: { uuid: `UUID-${id}` } } });
});

test('what its owner has credited for a change that is taken back is told, of an invoice and of a copy', async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await cancelled(orderId(1));
  const copied = await copy(orderId(1), 'منى السيد');
  shop.sell(2, day, priced(100));
  await ask('sync');
  const ids = [copied, orderId(2)];
  for (const [index, id] of ids.entries()) {
    await judged(id, 'valid');
    const uuid = 'AB'[index]!.repeat(26);
    await ensureLocalAdapterForAccount(ACCOUNT).updateItem(id, (item) => ({
      ok: true,
      item: { ...item, uuid },
    }));
  }
  const told = () => ids.map((id) => rowOf(id)?.source_change?.total);
  const sellAgain = async (time: string, net: number) => {
    for (const id of [1, 2]) shop.change(id, time, priced(net));
    await ask('sync');
    return told();
  };
  expect(await sellAgain(next, 50)).toEqual([57, 57]);
  expect(await sellAgain(last, 100)).toEqual([undefined, undefined]);
  await sellAgain('2026-12-05T10:00:00', 50);
  for (const [index, id] of ids.entries())
    await decide(
      'approve',
      await copy(id, 'منى السيد', 50, { doc_type: 'C', references: ['AB'[index]!.repeat(26)] }),
    );
  expect(await sellAgain('2026-12-06T10:00:00', 100)).toEqual([114, 114]);
});

test('a copy that was credited and copied itself asks for no more', async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await cancelled(orderId(1));
  const first = await copy(orderId(1), 'منى السيد');
  await judged(first, 'valid');
  await takeId(first);
  shop.change(1, next, priced(200));
  await ask('sync');
  expect(rowOf(first)?.source_change).toMatchObject({ total: 228 });
  await judged(await copy(first, 'منى السيد', 100, { doc_type: 'C', references: [ID] }), 'valid');
  await copy(first, 'منى السيد', 200);
  expect(rowOf(first)?.source_change).toBeUndefined();
});

test('a refund that waits stays with its invoice, of which its owner has credited the rest', async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await judged(orderId(1), 'valid');
  await takeId(orderId(1));
  shop.giveBack(1, 57, next);
  await ask('sync');
  await decide('approve', orderId(101));
  await judged(await creditHalf(), 'valid');
  await judged(await copy(orderId(1), 'منى السيد', 50), 'valid');
  expect(held(orderId(101))).toMatchObject({
    status: 'approved',
    problems: [],
    referred: { 1: { uuid: ID } },
  });
});

test('a refund keeps the invoice and the buyer that its owner names', async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await judged(orderId(1), 'valid');
  await takeId(orderId(1));
  for (const _ of [1, 2]) await judged(await creditHalf(), 'valid');
  const id = await copy(orderId(1), 'النيل', 100, { copy_of: undefined });
  await judged(id, 'valid');
  shop.giveBack(1, 20, next);
  await ask('sync');
  expect(held(orderId(101)).problems).toEqual(['CREDIT_EXCEEDS_REFERENCED']);
  const { internal_id } = held(id);
  await editInvoice(ACCOUNT, orderId(101), { buyer_name: 'النيل' });
  expect(held(orderId(101)).problems).toEqual(['REFERENCE_PARTY_MISMATCH']);
  await editInvoice(ACCOUNT, orderId(101), { references: [internal_id] });
  await decide('approve', orderId(101));
  await ask('sync');
  expect(held(orderId(101))).toMatchObject({
    ...{ status: 'approved', problems: [] },
    document: { references: [internal_id], receiver: { name: 'النيل' } },
  });
});

test('a credit note waits for its owner again once he rejects its invoice, which may have left elsewhere without that', async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await decide('approve', orderId(1));
  await deviceQueueInUse()!.claim({ ids: [orderId(1)], issuer: {}, activity: '' });
  shop.giveBack(1, 57, next);
  await ask('sync');
  await decide('approve', orderId(101));
  await decide('reject', orderId(1));
  expect(held(orderId(101))).toMatchObject({ status: 'review', recalled: true });
  await decide('approve', orderId(101));
  expect(held(orderId(101)).status).toBe('approved');
});

test('a copy that was made before its sale was corrected stands for it, and a second one for another', async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await cancelled(orderId(1));
  const [first, second] = [await copy(orderId(1)), await copy(orderId(1), 'منى')];
  for (const id of [first, second]) await judged(id, 'valid');
  shop.change(1, next, toHuda);
  shop.giveBack(1, 57, next);
  await ask('sync');
  expect(isOffered(orderId(1))).toBe(false);
  expect(items().flatMap(({ referred = {} }) => Object.values(referred))).toEqual([
    { uuid: `UUID-${first}` },
  ]);
  // Its correction was never offered, and is now.
  await deviceQueueInUse()!.reportCancelled({ id: first, uuid: '' }, 'wrong buyer');
  await ask('sync');
  expect(isOffered(orderId(1))).toBe(true);
});

test('what becomes of a sale while its copy waits is told of that, and what it gives back has a credit note', async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await cancelled(orderId(1));
  shop.change(1, next, toHuda);
  await ask('sync');
  // Another total than the order's is his own wish.
  const id = await copy(orderId(1), 'هدى', 101);
  await ask('sync');
  expect(rowOf(id)?.source_change).toBeUndefined();
  await decide('approve', id);
  shop.giveBack(1, 57, last);
  await ask('sync');
  const note = () => items().find(({ internal_id }) => internal_id === '1-101')!;
  expect([note().problems, Object.values(note().referred!)]).toEqual([
    [],
    [{ code: 'REFERENCE_NOT_VALID_YET' }],
  ]);
  expect(held(id).status).toBe('approved');
  shop.change(1, '2026-12-05T10:00:00', { status: 'cancelled' });
  await ask('sync');
  expect(held(id)).toMatchObject({ status: 'review', recalled: true });
  expect(rowOf(id)?.source_change).toEqual({ before: 115.14, total: 57, currency: 'EGP', isCancelled: true });
  await decide('reject', id);
  expect([id, orderId(1)].map((one) => rowOf(one)?.source_change)).toEqual([undefined, undefined]);
});

test.each([
  ['waits', []],
  ['is approved', [orderId(101)]],
])(
  'a credit note that %s is held once a copy of its invoice leaves out what it gives back',
  async (_how, approved) => {
    shop.sell(1, day, priced(100));
    await ask('sync');
    await judged(orderId(1), 'valid');
    shop.giveBack(1, 57, next);
    await ask('sync');
    const note = () => held(orderId(101));
    await decide('approve', ...approved);
    await deviceQueueInUse()!.reportCancelled({ id: orderId(1), uuid: '' }, 'wrong buyer');
    expect(note()).toMatchObject({ status: 'review', problems: ['REFERENCE_CANCELLED'] });
    await ask('sync');
    const id = await copy(orderId(1), 'منى السيد', 50);
    await judged(id, 'valid');
    // Until its source has been read again only he can tell.
    expect(note()).toMatchObject({ status: 'review', recalled: true });
    await ask('sync');
    expect(note().problems).toEqual(['CREDIT_EXCEEDS_REFERENCED']);
  },
);

test.each([
  ['is back where the copy was offered with what it gives back', false, 91.2, 80, 'review', []],
  ['is held where the copy leaves that out', false, 91.2, 30, 'review', ['CREDIT_EXCEEDS_REFERENCED']],
  ['stays so where the copy was offered without that', true, 34.2, 30, 'rejected', ['REFERENCE_CANCELLED']],
])(
  'a credit note that was rejected because its invoice was cancelled %s',
  async (_what, isReadAgain, offered, copied, status, problems) => {
    shop.sell(1, day, priced(100));
    await ask('sync');
    await judged(orderId(1), 'valid');
    shop.change(1, next, priced(80));
    shop.giveBack(1, 57, next);
    await ask('sync');
    await deviceQueueInUse()!.reportCancelled({ id: orderId(1), uuid: '' }, 'wrong buyer');
    await decide('reject', orderId(101));
    if (isReadAgain) await ask('sync');
    expect(rowOf(orderId(1))?.source_change?.total).toBe(offered);
    await judged(await copy(orderId(1), 'منى السيد', copied), 'valid');
    await ask('sync');
    expect(held(orderId(101))).toMatchObject({ status, problems });
  },
);

test.each(['is copied', 'comes anew under another number'])(
  'a rejected credit note of a system that takes it off no invoice is back once its cancelled one %s',
  async (way) => {
    post(2);
    await ask('sync');
    await judged(moveId(2), 'valid');
    const refund = { move_type: 'out_refund', reversed_entry_id: [2, 'INV/2026/2'] };
    odoo.post(3, '2026-12-03 10:00:00', coded, refund);
    await ask('sync');
    await deviceQueueInUse()!.reportCancelled({ id: moveId(2), uuid: '' }, 'wrong buyer');
    await decide('reject', moveId(3));
    if (way !== 'is copied') repost(2, last, 100, { name: 'INV/2026/9' });
    await ask('sync');
    const anew = items().find(({ internal_id }) => internal_id === 'INV/2026/9')?.id;
    const id = anew ?? (await copy(moveId(2), 'منى السيد'));
    await judged(id, 'valid');
    const referred = Object.values(held(moveId(3)).referred!);
    expect([held(moveId(3)), referred]).toMatchObject([
      { status: 'review', problems: [] },
      [{ uuid: `UUID-${id}` }],
    ]);
  },
);

test('a credit note finds its invoice, also where its system calls that otherwise by now', async () => {
  shop.sell(1, day, priced(100));
  post(2);
  await ask('sync');
  for (const id of [orderId(1), moveId(2)]) await judged(id, 'valid');
  shop.change(1, next, { number: 'DLT-1' });
  shop.giveBack(1, 57, next);
  repost(2, next, 100, { name: 'DLT/2' });
  odoo.post(3, '2026-12-03 10:00:00', coded, {
    move_type: 'out_refund',
    reversed_entry_id: [2, 'DLT/2'],
  });
  await ask('sync');
  const notes = items().filter(({ document }) => fieldsOf(document).documentType === 'c');
  expect(notes.map(({ referred }) => Object.values(referred!))).toEqual([
    [{ uuid: `UUID-${orderId(1)}` }],
    [{ uuid: `UUID-${moveId(2)}` }],
  ]);
});

test('a refund that an earlier version couldn’t tie to its order is tied once this one reads the shop', async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await judged(orderId(1), 'valid');
  shop.change(1, next, { number: 'DLT-1' });
  shop.giveBack(1, 57, next);
  // It moves the reading on.
  shop.sell(2, last, priced(100));
  await ask('sync');
  const queue = ensureLocalAdapterForAccount(ACCOUNT);
  const problems = ['REFERENCE_NOT_FOUND'] as const;
  const sought = { 'DLT-1': { code: problems[0], looked_at: 1 } };
  await queue.updateAll(({ original_id, ...item }) =>
    original_id ? { ...item, problems, referred: sought } : null,
  );
  const note = () => items().find(({ internal_id }) => internal_id === 'DLT-1-101')!;
  expect(note().problems).toEqual(problems);
  platform.runtime.manifest.version = '9.9.9';
  await connectPollTick();
  expect([note().problems, Object.values(note().referred!)]).toEqual([[], [{ uuid: `UUID-${orderId(1)}` }]]);
});

test('what its system cancels after it was entered is told; what it gave back before has a credit note', async () => {
  for (const id of [1, 2, 3, 4]) shop.sell(id, day, priced(100));
  for (const id of [5, 6]) post(id);
  await ask('sync');
  for (const id of [orderId(1), orderId(2), moveId(5)]) await judged(id, 'valid');
  await decide('approve', orderId(3));
  shop.giveBack(2, 57, next);
  for (const id of [1, 2, 3]) shop.change(id, next, { status: 'cancelled' });
  // It never came before.
  shop.sell(9, next, { ...priced(100), status: 'cancelled' });
  for (const id of [5, 6]) repost(id, next, 100, { state: 'cancel' });
  await ask('sync');
  const told = () =>
    items().map(({ internal_id, status, problems, source_change }) => [
      ...[internal_id, status, ...problems],
      ...(source_change ? [source_change.total] : []),
    ]);
  expect(told()).toEqual([
    ['1', 'valid', 0],
    ['2', 'valid', 57],
    ['3', 'review', 'INVOICE_WITHDRAWN'],
    ['4', 'review'],
    ['2-201', 'review'],
    ['INV/2026/5', 'valid', 0],
    ['INV/2026/6', 'review', 'INVOICE_WITHDRAWN'],
  ]);
  shop.change(1, last, { status: 'completed' });
  repost(5, last, 100, { state: 'posted' });
  await ask('sync');
  expect([orderId(1), moveId(5)].map((id) => held(id).source_change)).toEqual([undefined, undefined]);
});

test('an invoice that came anew under another number is one, whatever happens to it', async () => {
  post(2);
  await ask('sync');
  await cancelled(moveId(2));
  repost(2, next, 100, { name: 'INV/2026/3' });
  await ask('sync');
  const anew = () => items()[1]!;
  expect(anew()).toMatchObject({ status: 'review', recalled: true });
  const move = odoo.models['account.move']!.rows[0]!;
  move.state = 'draft';
  await ask('sync');
  expect(anew().problems).toEqual(['INVOICE_WITHDRAWN']);
  repost(2, last, 150, { state: 'posted' });
  await ask('sync');
  expect(anew()).toMatchObject({ problems: [], document: { totalAmount: 171 } });

  // Once it counts on the portal no further number makes another one of it.
  await judged(anew().id, 'valid');
  repost(2, '2026-12-05T10:00:00', 150, { name: 'INV/2026/4' });
  await ask('sync');
  expect(table().map(([number]) => number)).toEqual(['INV/2026/2', 'INV/2026/3']);
  await deviceQueueInUse()!.reportCancelled({ id: anew().id, uuid: '' }, 'wrong buyer');
  await ask('sync');
  expect(table().map(([number]) => number)).toEqual(['INV/2026/2', 'INV/2026/3', 'INV/2026/4']);

  // All three have left the queue.
  await leaveQueue(ensureLocalAdapterForAccount(ACCOUNT));
  repost(2, '2026-12-06T10:00:00', 150, { name: 'INV/2026/5' });
  await ask('sync');
  expect(items().filter(({ source }) => source === 'odoo')).toEqual([]);
});

test("a refund's note is asked about once its cancelled order came anew, less what it gave back", async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await judged(orderId(1), 'valid');
  shop.giveBack(1, 57, next);
  await ask('sync');
  await cancelled(orderId(1));
  shop.change(1, last, { number: 'W-1' });
  await ask('sync');
  expect(items().map(({ internal_id, status, recalled }) => [internal_id, status, recalled])).toEqual([
    ['1', 'cancelled', undefined],
    ['W-1', 'review', true],
    ['W-1-101', 'review', true],
  ]);
});

test('a deduction that an older version took for a charge is one, unless its owner has touched the invoice', async () => {
  const fee_lines = [{ name: 'كوبون', total: -10, total_tax: -1.4, taxes: [{ id: 1, total: '-1.4' }] }];
  for (const id of [1, 2]) shop.sell(id, day, { ...priced(100), total: '102.60', fee_lines });
  await ask('sync');
  await editInvoice(ACCOUNT, orderId(2), { buyer_name: 'هدى' });
  await ensureLocalAdapterForAccount(ACCOUNT).updateAll(({ source_total: _, ...item }) => ({
    ...item,
    document: { ...item.document, totalAmount: 125.4 } as LocalQueueItem['document'],
  }));
  await ask('sync');
  expect(items().map(({ document }) => fieldsOf(document).totalAmount)).toEqual([102.6, 125.4]);
});

test('a refund is no change of the sale, and a change is told beside its refund', async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await judged(orderId(1), 'valid');
  shop.giveBack(1, 57, next);
  await ask('sync');
  expect(items()).toMatchObject([{ status: 'valid' }, { internal_id: '1-101' }]);
  expect(items()[0]!.source_change).toBeUndefined();
  shop.change(1, last, priced(90));
  await ask('sync');
  expect(items()).toMatchObject([{ source_change: { total: 102.6 } }, {}]);
});

test('an invoice that had left the queue is back with its change, on top, until its owner has seen it', async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await leaveQueue(ensureLocalAdapterForAccount(ACCOUNT));
  const all = () => tableOf(platform.storage.local.records);
  shop.change(1, next, {});
  shop.sell(2, next, priced(100));
  await ask('sync');
  expect(Object.keys(all())).toHaveLength(101);
  shop.change(1, last, priced(300));
  await ask('sync');
  const { seq = 0, source_change } = all()[orderId(1)]!;
  expect([source_change?.total, Math.max(...Object.values(all()).map((row) => row.seq ?? 0))]).toEqual([
    342,
    seq,
  ]);
});

test('a refused invoice takes what its source has corrected, and its approval opens its fence anew', async () => {
  shop.sell(1, day, priced(100));
  post(2);
  await ask('sync');
  await judged(orderId(1), 'invalid');
  await editInvoice(ACCOUNT, orderId(1), { buyer_name: 'منى' });
  const queue = deviceQueueInUse()!;
  await decide('approve', moveId(2));
  const claim = async () => await queue.claim({ ids: items().map(({ id }) => id), issuer: {}, activity: '' });
  const refuse = async (text: string) => {
    const answer = await claim();
    for (const invoice of answer.ok ? answer.claimed : []) await queue.reportRejected(invoice, text);
  };
  await refuse('NUMBER_TAKEN');
  await ask('sync');
  expect(items().map(({ status }) => status)).toEqual(['invalid', 'rejected']);

  shop.change(1, next, priced(150));
  repost(2, next, 100, { name: 'INV/2026/3' });
  await ask('sync');
  expect(items()).toMatchObject([
    { status: 'review', recalled: true, uuid: 'UUID-woo:loc-woocommerce:1', document: { totalAmount: 171 } },
    { status: 'review', internal_id: 'INV/2026/3', problems: [] },
  ]);
  await decide('approve', orderId(1), moveId(2));
  expect(await claim()).toMatchObject({ claimed: [{ internal_id: '1' }, { internal_id: 'INV/2026/3' }] });
  expect(items().map(({ attempt }) => attempt)).toEqual([2, 1]);

  // Another invoice gets the number that the refused one has left.
  odoo.post(4, last.replace('T', ' '), coded, { name: 'INV/2026/2' });
  await ask('sync');
  await decide('approve', moveId(4));
  expect(await claim()).toMatchObject({ claimed: [{ internal_id: 'INV/2026/2' }] });
});

test('an invoice that changed on its way, and was refused long after, takes what it missed', async () => {
  shop.sell(1, day, priced(100));
  post(2);
  await ask('sync');
  const ids = [orderId(1), moveId(2)];
  const queue = deviceQueueInUse()!;
  await decide('approve', ...ids);
  await queue.claim({ ids, issuer: {}, activity: '' });
  shop.change(1, next, priced(150));
  repost(2, next, 150);
  // These move the reading on.
  shop.sell(3, last, priced(10));
  odoo.post(4, last.replace('T', ' '));
  await ask('sync');
  expect(ids.map((id) => fieldsOf(held(id).document).totalAmount)).toEqual([114, 114]);
  for (const id of ids)
    await queue.noteVerdict({ id, status: 'invalid', uuid: `UUID-${id}`, errors: 'Invalid' });
  await connectPollTick();
  expect(ids.map((id) => fieldsOf(held(id).document).totalAmount)).toEqual([171, 171]);
});

test('an approval holds for the two totals that its owner saw, and for no later ones', async () => {
  post(1);
  const move = odoo.models['account.move']!.rows[0]!;
  move.amount_total = 120;
  await ask('sync');
  await editInvoice(ACCOUNT, moveId(1), { kept_total: { total: 114, source: 120 } });
  await decide('approve', moveId(1));
  await ask('sync');
  expect(items()).toMatchObject([{ status: 'approved', problems: [] }]);
  Object.assign(move, { amount_total: 125, write_date: next.replace('T', ' ') });
  await ask('sync');
  expect(items()).toMatchObject([{ status: 'review', recalled: true, problems: ['TOTALS_DO_NOT_ADD_UP'] }]);
});

test('what its owner had corrected before he sent it is no news once its system says the same', async () => {
  for (const id of [1, 2]) shop.sell(id, day, priced(150));
  await ask('sync');
  const lines = [{ line: 0, unitPrice: 100 }];
  for (const id of [1, 2]) {
    await editInvoice(ACCOUNT, orderId(id), { lines, kept_total: { total: 114, source: 171 } });
    await judged(orderId(id), 'valid');
  }
  const told = async (net: number, at: string) => {
    shop.change(1, at, priced(net));
    await ask('sync');
    return rowOf(orderId(1))?.source_change;
  };
  expect(await told(200, next)).toMatchObject({ before: 171, total: 228 });
  expect(await told(100, last)).toBeUndefined();
  expect(await told(50, '2026-12-05T10:00:00')).toMatchObject({ before: 114, total: 57 });
  // Of a sale that was called off only what he sent is given back.
  shop.change(2, '2026-12-06T10:00:00', { status: 'cancelled' });
  await ask('sync');
  expect(rowOf(orderId(2))?.source_change).toMatchObject({ before: 114, total: 0 });
});

test('a credit note on a refused invoice is not taken off it, too', async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await decide('approve', orderId(1));
  shop.giveBack(1, 57, next);
  await ask('sync');
  await judged(orderId(1), 'invalid');
  shop.change(1, last, priced(200));
  await ask('sync');
  shop.change(1, last, {});
  await ask('sync');
  expect(items()).toMatchObject([
    { status: 'review', problems: [], document: { totalAmount: 228 } },
    { internal_id: '1-101', document: { totalAmount: 57 } },
  ]);
});

test('an approved order that changes before it left waits for its owner again', async () => {
  shop.sell(1, day, priced(100));
  await ask('sync');
  await decide('approve', orderId(1));
  shop.change(1, next, priced(150));
  await ask('sync');
  expect(items()).toMatchObject([{ status: 'review', recalled: true, document: { totalAmount: 171 } }]);
});

test.each([
  ['of each line', 33, 304, []],
  ['of each line, of an order with a voucher', 33, 301, ['TOTALS_DO_NOT_ADD_UP']],
  ['of each line, which changes nothing, of an order with a voucher', 100, 908, ['TOTALS_DO_NOT_ADD_UP']],
  ['once for the order', 33, 301, []],
  ['out of the prices that include it', 34 / 1.14, 272, []],
  ['out of the prices that include it, of an order with a voucher', 34 / 1.14, 262, ['TOTALS_DO_NOT_ADD_UP']],
])('a shop of whole pounds rounds the tax %s', async (what, net, total, problems) => {
  shop.decimals = 0;
  shop.roundsTaxOnce = what.startsWith('once');
  shop.pricesIncludeTax = what.startsWith('out of the prices');
  shop.sell(1, day, { total, line_items: Array.from({ length: 8 }, () => product(net)) });
  await ask('sync');
  await editInvoice(ACCOUNT, orderId(1), { buyer_name: 'منى' });
  expect(items()[0]!.problems).toEqual(problems);
});

test('an order that an earlier version held for its rounding is freed by itself, as its owner has corrected it', async () => {
  Object.assign(shop, { decimals: 0, pricesIncludeTax: true });
  shop.sell(1, day, { total: 272, line_items: Array.from({ length: 8 }, () => product(34 / 1.14)) });
  await ask('sync');
  await editInvoice(ACCOUNT, orderId(1), { buyer_name: 'هدى' });
  const content_hash = '33b48fbea7e36d3dc3bf25c62d57802f2869954f5e665d4c22d02da09065d0cb';
  const queue = ensureLocalAdapterForAccount(ACCOUNT);
  await queue.updateAll((item) => ({
    ...{ ...item, content_hash, problems: ['TOTALS_DO_NOT_ADD_UP'] },
    source_total: { total: 272, currency: 'EGP', rounded: { added: -1.40350832, rest: 0.5 } },
  }));
  platform.runtime.manifest.version = '0.1.14';
  await connectPollTick();
  expect(items()).toMatchObject([{ problems: [], document: { receiver: { name: 'هدى' } } }]);

  await cancelled(orderId(1));
  await queue.updateAll((item) => ({ ...item, content_hash }));
  await connectPollTick();
  expect(items()).toMatchObject([{ read_since: true }]);
  expect(items()[0]!.source_change).toBeUndefined();
});

test('a cancelled invoice that an earlier version had read otherwise has not changed', async () => {
  post(1);
  await ask('sync');
  await cancelled(moveId(1));
  await ensureLocalAdapterForAccount(ACCOUNT).updateAll((item) => ({ ...item, content_hash: 'former' }));
  const rows = platform.storage.local.records[KEY_CONNECT_CONNS] as ConnectionRow[];
  rows.find(({ kind }) => kind === 'odoo')!.cursor = '2026-12-03 10:00:00';
  await ask('sync');
  odoo.models['account.move']!.rows[0]!.write_date = '2026-12-04 10:00:00';
  await ask('sync');
  expect(items()[0]!.source_change).toBeUndefined();
});
