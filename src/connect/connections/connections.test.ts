import '../../../tests/fakes/locks';
import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { fetchFrom } from '../../../tests/fakes/outside';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { shopDocument } from '../../../tests/fakes/shop-document';
import { CompanyState } from '../../../tests/world/account-server/company-state';
import { Odoo } from '../../../tests/world/odoo';
import { WooShop } from '../../../tests/world/woo-shop';
import { changeOwnRecord } from '../../company/own-records';
import { type AccountRecord, KEY_ACCOUNT, KEY_TOKEN } from '../../core/account/account-record';
import { documentFromSpec } from '../../documents/document-from-spec';
import { linesOf } from '../../item-codes/line-codes';
import { editInvoice } from '../../localfirst/invoice/edit-invoice';
import { KEY_LOCAL_QUEUE, type LocalQueueItem } from '../../localfirst/queue/records';
import { SETTLED_PREFIX } from '../../localfirst/queue/settled';
import { qAutoApprove } from '../../queue/approval/auto-approve';
import { deviceQueueInUse, useDeviceQueue } from '../../queue/chosen-queue';
import { KEY_CONNECTOR_RULES } from '../../queue/records';
import { usePlatform } from '../../shared/platform';
import type { Fields } from '../../shared/records';
import { sourcesPart } from './backup-part';
import { connectionMessages } from './operations';
import { registerLeasedPoll } from './poll';
import { type ConnectionRow, KEY_CONNECT_CONNS, KEY_CONNECT_SOURCES } from './records';

let platform: FakePlatform;
let odoo: Odoo;
let shop: WooShop;
let state: CompanyState;

beforeEach(() => {
  platform = fakePlatform();
  usePlatform(platform);
  useDeviceQueue(null);
  platform.storage.local.records = {
    [KEY_ACCOUNT]: { linked: true, email: 'a@b.example', company_id: '12', local_first: true, checked_at: 1 },
    [KEY_TOKEN]: 'token',
  };
  odoo = new Odoo();
  shop = new WooShop();
  state = new CompanyState();
  const account = { hosts: [], answer: ({ json }: { json: unknown }) => state.answer(json as Fields) };
  vi.stubGlobal('fetch', fetchFrom([odoo, shop, feed], account));
});

type Twin = 'list' | 'test' | 'save' | 'disconnect' | 'sync';
const ask = async (twin: Twin, params: Fields = {}) =>
  (await connectionMessages[`local-connect-${twin}`].handle({ params }, {})) as {
    ok: boolean;
    error?: string;
    body: Fields;
  };
const rows = () => platform.storage.local.records[KEY_CONNECT_CONNS] as ConnectionRow[];
const queued = () => Object.keys((platform.storage.local.records[KEY_LOCAL_QUEUE] ?? {}) as Fields).length;

const saveOdoo = () =>
  ask('save', {
    kind: 'odoo',
    url: odoo.url,
    db: odoo.db,
    user: odoo.user,
    api_key: odoo.apiKey,
    since: '2026-12-01',
  });
const saveShop = (change: Fields = {}) =>
  ask('save', {
    kind: 'woo',
    store_url: shop.url,
    consumer_key: shop.consumerKey,
    consumer_secret: shop.consumerSecret,
    ...change,
  });

test('keys are tested, kept encrypted and never told', async () => {
  expect(await ask('test', { kind: 'woocommerce', store_url: shop.url })).toMatchObject({
    error: 'WOO_CREDENTIALS_REQUIRED',
  });
  expect(
    await ask('test', { kind: 'odoo', url: odoo.url, db: odoo.db, user: odoo.user, api_key: 'x' }),
  ).toMatchObject({
    ok: false,
    error: 'AUTH_FAILED',
    body: { ok: false, error: 'AUTH_FAILED' },
  });
  expect(rows()).toBeUndefined();
  const answers = [await saveOdoo(), await saveShop(), await ask('list')];
  expect(await ask('test', { id: 'loc-odoo' })).toMatchObject({
    ok: true,
    body: { step: 'connected', info: { local_only: true } },
  });
  const told = JSON.stringify([answers, platform.storage.local.records, state.requests]);
  for (const secret of [odoo.apiKey, shop.consumerKey, shop.consumerSecret])
    expect(told).not.toContain(secret);

  // Disconnected and connected again without keys, the stored ones serve.
  await ask('disconnect', { id: 'loc-woocommerce' });
  expect(rows().map(({ id }) => id)).toEqual(['loc-odoo']);
  await ask('save', { kind: 'woocommerce', store_url: shop.url });
  expect(await ask('test', { id: 'loc-woocommerce' })).toMatchObject({ ok: true });
});

test('stored keys serve the server that they were saved for, and no other', async () => {
  await saveShop();
  await saveOdoo();
  const asked = vi.fn(async () => Response.json({}));
  vi.stubGlobal('fetch', asked);
  const elsewhere = { url: 'https://shop.example.evil', store_url: 'https://shop.example.evil' };
  for (const act of ['test', 'save'] as const) {
    expect(await ask(act, { kind: 'woo', ...elsewhere })).toMatchObject({
      error: 'WOO_CREDENTIALS_REQUIRED',
    });
    expect(await ask(act, { kind: 'odoo', ...elsewhere })).toMatchObject({ error: 'API_KEY_REQUIRED' });
  }
  // A list that came from elsewhere, such as a backup, may name another address.
  for (const row of rows()) row.url = elsewhere.url;
  await ask('sync');
  const { consumerKey, consumerSecret } = shop;
  const sent = JSON.stringify(asked.mock.calls);
  for (const key of [odoo.apiKey, consumerKey, btoa(`${consumerKey}:${consumerSecret}`)])
    expect(sent).not.toContain(key);
});

test('a shop that is down keeps no other system from being read, and says so', async () => {
  await saveShop();
  await saveOdoo();
  odoo.post(1, '2026-12-02 10:00:00');
  odoo.post(2, '2026-12-02 10:00:00', {}, { invoice_date: '2025-01-05' });
  odoo.post(4, '2026-12-02 10:00:00', {}, { company_id: 2 });
  shop.broken = { status: 503, body: 'down' };
  expect((await ask('sync')).body).toEqual({ ok: true, polled: 1, enqueued: 1 });
  expect((await ask('list')).body).toMatchObject({
    connections: [
      { kind: 'woocommerce', status: 'error', last_error_code: 'WOO_HTTP_503' },
      { kind: 'odoo', status: 'connected', invoices_received: 1, summary: { uid: odoo.uid } },
    ],
    stats: { connected: 1, needs_attention: 1, received_today: 1 },
  });

  // Its transaction began before the one that was read.
  odoo.post(3, '2026-12-02 09:51:00');
  shop.broken = null;
  shop.sell(7, '2026-12-02T10:00:00');
  expect((await ask('sync')).body).toEqual({ ok: true, polled: 2, enqueued: 2 });
  // Read again from the last second on, nothing comes twice.
  expect((await ask('sync')).body).toEqual({ ok: true, polled: 2, enqueued: 0 });
  expect(rows()).toMatchObject([{ last_error: '', invoices_received: 1, cursor: '2026-12-02T10:00:00' }, {}]);
  expect(queued()).toBe(3);
});

test('where the browser may not reach the shop yet, that is the fault, and not the network', async () => {
  await saveShop();
  const reach = fetch;
  vi.stubGlobal('fetch', async (url: string, request: RequestInit) => {
    if (url.startsWith(shop.url)) throw new TypeError('Failed to fetch');
    return reach(url, request);
  });
  const contains = vi.spyOn(platform.permissions, 'contains');
  for (const [mayReach, fault] of [
    [false, 'NO_HOST_ACCESS'],
    [true, 'WOO_POLL_FAILED'],
  ] as const) {
    contains.mockResolvedValue(mayReach);
    await ask('sync');
    expect(rows()).toMatchObject([{ last_error: fault }]);
  }
  expect(contains).toHaveBeenCalledWith({ origins: [`${shop.url}/*`] });
});

test('a new note on an order leaves the invoice as the owner edited it, and makes none of an old order', async () => {
  await saveShop({ since: '2026-12-01' });
  shop.sell(1, '2026-12-02T10:00:00', { date_completed: '2026-12-01T00:30:00' });
  shop.sell(2, '2026-12-02T10:00:00', { date_completed: '2026-11-30T23:30:00' });
  await ask('sync');
  expect(queued()).toBe(1);
  const held = () =>
    (platform.storage.local.records[KEY_LOCAL_QUEUE] as Record<string, Fields>)['woo:loc-woocommerce:1'];
  expect(held()).toMatchObject({ status: 'review', document: { dateTimeIssued: '2026-12-02T10:00:00Z' } });
  shop.orders[0]!.date_modified_gmt = '2026-12-03T10:00:00';
  await ask('sync');
  expect(held()).toMatchObject({ document: { dateTimeIssued: '2026-12-02T10:00:00Z' } });
  shop.orders[0]!.date_modified_gmt = '2026-12-04T10:00:00';
  Object.assign((shop.orders[0]!.line_items as Fields[])[0]!, { name: 'زيت زيتون' });
  await ask('sync');
  expect(held()).toMatchObject({ document: { invoiceLines: [{ description: 'زيت زيتون' }] } });
});

test('what the owner has corrected since an older version read its order otherwise stays', async () => {
  await saveShop({ since: '2026-12-01' });
  const meta_data = [{ id: 1, key: '_billing_tax_number', value: '400-500-600' }];
  shop.sell(1, '2026-12-02T10:00:00', { meta_data });
  const [line] = shop.orders[0]!.line_items as Fields[];
  const nothing = { subtotal: '0', total: '0', subtotal_tax: '0', total_tax: '0', taxes: [] };
  (shop.orders[0]!.line_items as Fields[]).push({ ...line, name: 'هدية', ...nothing });
  await ask('sync');
  // As version 0.1.12 knew this order: without the tax number, and held for the gift.
  items()[0]!.content_hash = '2bf9ad609b2ba6971eca7a89854ac8625234b6ba73771877a18f2a52093cb423';
  useDeviceQueue(null);
  const account = platform.storage.local.records[KEY_ACCOUNT] as AccountRecord;
  await editInvoice(account, items()[0]!.id, { buyer_type: 'B', buyer_id: '700800900' });
  for (const modified of ['2026-12-03T10:00:00', '2026-12-04T10:00:00']) {
    shop.orders[0]!.date_modified_gmt = modified;
    await ask('sync');
    expect(items()).toMatchObject([{ document: { receiver: { id: '700800900' } } }]);
  }
});

test('an invoice brings its buyer’s address, and another street replaces nothing that the owner has corrected', async () => {
  await saveOdoo();
  await saveShop({ since: '2026-12-01' });
  odoo.post(1, '2026-12-02 10:00:00');
  shop.sell(2, '2026-12-02T10:00:00');
  const billing = shop.orders[0]!.billing as Fields;
  // A customer's number of the shop's own.
  billing.tax_id = '00201012345678';
  await ask('sync');
  const buyers = () => items().map(({ document }) => (document as Fields).receiver);
  const before = [
    { address: { country: 'EG', governate: 'الإسكندرية', regionCity: 'سموحة', street: '14 شارع فوزي معاذ' } },
    { id: '', address: { country: 'EG', governate: 'الغربية', regionCity: 'طنطا', street: '9 شارع البحر' } },
  ];
  expect(buyers()).toMatchObject(before);

  Object.assign(odoo.models['res.partner']!.rows[0]!, { street: 'شارع النصر' });
  odoo.models['account.move']!.rows[0]!.write_date = '2026-12-03 10:00:00';
  billing.address_1 = 'شارع الجلاء';
  shop.orders[0]!.date_modified_gmt = '2026-12-03T10:00:00';
  await ask('sync');
  expect(buyers()).toMatchObject(before);
});

test('a connection that is removed or changed while it is read stays so', async () => {
  await saveShop();
  await saveOdoo();
  shop.sell(1, '2026-12-02T10:00:00');
  const answer = odoo.answer.bind(odoo);
  odoo.answer = (request) => {
    odoo.answer = answer;
    removed = ask('disconnect', { id: 'loc-odoo' });
    return answer(request);
  };
  let removed: Promise<unknown> | undefined;
  await Promise.all([ask('sync'), ask('sync')]);
  await removed;
  expect(rows().map(({ id }) => id)).toEqual(['loc-woocommerce']);
  expect(queued()).toBe(1);
});

test('another choice also brings what changed before the last reading, even if it is made while one goes on', async () => {
  await saveShop();
  shop.sell(1, '2026-12-02T10:00:00', { status: 'processing' });
  shop.sell(2, '2026-12-02T11:00:00', { status: 'pending' });
  shop.sell(3, '2026-12-03T10:00:00');
  await ask('sync');
  expect(queued()).toBe(1);
  await saveShop({ status: 'processing' });
  await ask('sync');
  expect(queued()).toBe(2);

  shop.sell(4, '2026-12-04T10:00:00', { status: 'processing' });
  const reach = fetch;
  vi.stubGlobal('fetch', async (url: string, request: RequestInit) => {
    if (url.startsWith(shop.url)) await saveShop({ status: 'pending' });
    return reach(url, request);
  });
  await ask('sync');
  await ask('sync');
  expect(queued()).toBe(4);
});

test('a connection that another device of the company reads is left to it, and read here soon after', async () => {
  registerLeasedPoll();
  await saveShop();
  shop.sell(1, '2026-12-02T10:00:00');
  const answer = vi.spyOn(state, 'answer');
  answer.mockReturnValue({ status: 409, body: { ok: false, error: 'LEASED' } });
  expect((await ask('sync')).body).toEqual({ ok: true, polled: 0, enqueued: 0 });
  expect((await ask('list')).body).toMatchObject({ connections: [{ status: 'connected' }] });
  answer.mockRestore();
  for (const { name, scheduledTime } of await platform.alarms.getAll())
    if (scheduledTime < Date.now() + 2 * 60_000) platform.alarms.onAlarm.emit({ name });
  await vi.waitFor(() => expect(queued()).toBe(1));
});

test('an account of the server reads nothing here', async () => {
  await saveShop();
  Object.assign(platform.storage.local.records, {
    [KEY_ACCOUNT]: { linked: true, email: 'a@b.example', is_seller: true },
  });
  expect(await ask('sync')).toEqual({ ok: false, body: { ok: false, skipped: 'NOT_CUSTOMER_LOCAL' } });
});

const items = () =>
  Object.values((platform.storage.local.records[KEY_LOCAL_QUEUE] ?? {}) as Record<string, LocalQueueItem>);
const decide = (decision: 'approve' | 'reject', id: string) => deviceQueueInUse()!.decide(decision, [id]);
const coded = { name: 'زيت', eta_item_code: 'EG-100200300-1', quantity: 4 };
const sold = {
  total: '228',
  line_items: [
    {
      ...coded,
      ...{ subtotal: '200', total: '200', subtotal_tax: '28', total_tax: '28' },
      taxes: [{ id: 1, total: '28', subtotal: '28' }],
    },
  ],
};

test('what was given back before the invoice keeps it waiting; what is given back later makes a credit note', async () => {
  await saveShop({ since: '2026-12-01' });
  shop.sell(7, '2026-12-02T10:00:00', sold);
  shop.sell(8, '2026-12-02T10:00:00', sold);
  shop.sell(9, '2026-12-02T10:00:00', sold);
  shop.refund(9, 4, '2026-12-02T11:00:00');
  await ask('sync');
  expect(items().map(({ internal_id }) => internal_id)).toEqual(['7', '8']);
  await decide('approve', 'woo:loc-woocommerce:7');
  shop.refund(7, 1, '2026-12-03T10:00:00');
  shop.refund(8, 1, '2026-12-03T10:00:00');
  await ask('sync');
  await ask('sync');
  expect(items()).toMatchObject([
    { internal_id: '7', status: 'approved', document: { totalAmount: 228 } },
    { internal_id: '8', problems: ['ORDER_PARTLY_REFUNDED'] },
    {
      internal_id: '7-701',
      problems: [],
      document: {
        documentType: 'c',
        references: ['7'],
        totalAmount: 57,
        invoiceLines: [{ quantity: 1, unitValue: { amountEGP: 50 } }],
      },
    },
  ]);
});

const product = (name: string, net: number, rate: number) => ({
  ...{ name, eta_item_code: `EG-100200300-${name}`, quantity: 1, subtotal: net, total: net },
  ...{ subtotal_tax: (net * rate) / 100, total_tax: (net * rate) / 100 },
  taxes: rate ? [{ id: rate, total: String((net * rate) / 100), subtotal: String((net * rate) / 100) }] : [],
});
const [oil, rice, gift, bread] = [
  product('oil', 200, 14),
  product('rice', 100, 14),
  product('gift', 0, 0),
  product('bread', 50, 0),
];

/** The credit note for money that the shop gave back without saying for what. */
async function noteFor(amount: number, line_items: Fields[]) {
  const total = line_items.reduce((sum, line) => sum + Number(line.total) + Number(line.total_tax), 0);
  await saveShop({ since: '2026-12-01' });
  const meta_data = [{ id: 1, key: '_billing_tax_number', value: '400-500-600' }];
  shop.sell(7, '2026-12-02T10:00:00', { total, line_items, meta_data });
  await ask('sync');
  await decide('approve', 'woo:loc-woocommerce:7');
  shop.giveBack(7, amount, '2026-12-03T10:00:00');
  await ask('sync');
  return items()[1]!;
}

test.each([
  ['all of an order', 342, 342, [oil, rice], ['oil', 'rice'], []],
  ['all of an order in whole pounds', 410, 409.83, [oil, product('rice', 159.5, 14)], ['oil', 'rice'], []],
  ['a part of one product', 57, 57, [oil, gift], ['oil'], []],
  // Which of them it was for, the owner says once with the code for this line.
  ['a part of several products', 57, 57, [oil, rice], ['مبلغ مردود'], ['ITEM_CODE_UNMAPPED']],
])('%s is given back without a word for what', async (what, amount, total, sale, names, problems) => {
  shop.decimals = what.includes('whole pounds') ? 0 : 2;
  const { document, ...note } = await noteFor(amount, sale);
  expect(note.problems).toEqual(problems);
  expect(document).toMatchObject({
    documentType: 'c',
    references: ['7'],
    receiver: { type: 'B', id: '400500600' },
  });
  expect(linesOf(document).map(({ description }) => description)).toEqual(names);
  expect((document as Fields).totalAmount).toBeCloseTo(total, 2);
});

test('a shop of whole pounds rounds the tax of each line: its orders and their refunds wait for nothing', async () => {
  shop.decimals = 0;
  // 3 × 37.62, for which the shop takes 3 × 38.
  const lines = ['oil', 'rice', 'salt'].map((name) => product(name, 33, 14));
  await saveShop({ since: '2026-12-01' });
  shop.sell(7, '2026-12-02T10:00:00', { total: 114, line_items: lines });
  await ask('sync');
  await decide('approve', 'woo:loc-woocommerce:7');
  shop.giveBack(7, 0, '2026-12-03T10:00:00');
  shop.giveBack(7, 1, '2026-12-03T10:00:00');
  shop.giveBack(7, 113, '2026-12-03T10:00:00');
  await ask('sync');
  expect(items().map(({ status, problems }) => [status, ...problems])).toEqual([
    ['approved'],
    ['review', 'ITEM_CODE_UNMAPPED'],
    ['review', 'ITEM_CODE_UNMAPPED'],
  ]);
});

test('a part of products with several rates waits until its lines come to it', async () => {
  const { id, document, problems } = await noteFor(100, [oil, bread]);
  expect(problems).toContain('REFUND_RATES_UNCLEAR');
  const lines = linesOf(document);
  expect(lines).toHaveLength(2);
  const account = platform.storage.local.records[KEY_ACCOUNT] as AccountRecord;
  const edit = async (...prices: number[]) => {
    const patch = { lines: lines.map((line, index) => ({ ...line, unitPrice: prices[index] })) };
    await editInvoice(account, id, patch);
    return items()[1]!.problems;
  };
  expect(await edit(40, 43)).toContain('REFUND_RATES_UNCLEAR');
  expect(await edit(50, 43)).toEqual([]);
  expect(await edit(60, 43)).toEqual(['TOTALS_DO_NOT_ADD_UP']);
});

test('the code of a tax that is entered in Odoo later frees its invoice, though that has not changed', async () => {
  await saveOdoo();
  odoo.post(1, '2026-12-02 10:00:00', { ...codedLine, tax_ids: [12], price_total: 110 });
  odoo.post(2, '2026-12-03 10:00:00', codedLine);
  await ask('sync');
  expect(items()[0]).toMatchObject({ problems: ['TAX_UNCLEAR'] });
  Object.assign(odoo.models['account.tax']!.rows.find(({ id }) => id === 12)!, {
    l10n_eg_eta_code: 't2_tbl01',
  });
  await ask('sync');
  expect(items()[0]).toMatchObject({ problems: [], document: { totalAmount: 110 } });
});

test('money that is given back while an order waits asks again about the total that its owner has kept', async () => {
  await saveShop({ since: '2026-12-01' });
  shop.sell(7, '2026-12-02T10:00:00', sold);
  await ask('sync');
  shop.refund(7, 1, '2026-12-02T11:00:00');
  await ask('sync');
  const account = platform.storage.local.records[KEY_ACCOUNT] as AccountRecord;
  const { id, source_total } = items()[0]!;
  expect(source_total).toMatchObject({ total: 171 });
  await editInvoice(account, id, { kept_total: { total: 228, source: 171 } });
  for (const [modified, problems] of [
    ['2026-12-03T10:00:00', []],
    ['2026-12-04T10:00:00', ['TOTALS_DO_NOT_ADD_UP']],
  ] as const) {
    if (problems.length) shop.refund(7, 1, modified);
    shop.orders[0]!.date_modified_gmt = modified;
    await ask('sync');
    expect(items()[0]).toMatchObject({ problems });
  }
});

test('the total that the owner keeps stands when his system changes another word of the invoice', async () => {
  await saveOdoo();
  odoo.post(1, '2026-12-02 10:00:00', codedLine, { amount_total: 120 });
  await ask('sync');
  const account = platform.storage.local.records[KEY_ACCOUNT] as AccountRecord;
  await editInvoice(account, items()[0]!.id, { kept_total: { total: 114, source: 120 } });
  const [[line], [move]] = [odoo.models['account.move.line']!.rows, odoo.models['account.move']!.rows];
  for (const [day, amount_total, problems] of [
    [3, 120, []],
    [4, 121, ['TOTALS_DO_NOT_ADD_UP']],
  ] as const) {
    Object.assign(line!, { name: `زيت ${day}` });
    Object.assign(move!, { write_date: `2026-12-0${day} 10:00:00`, amount_total });
    await ask('sync');
    expect(items()).toMatchObject([
      { problems, document: { invoiceLines: [{ description: `زيت ${day}` }] } },
    ]);
  }
});

const codedLine = { product_id: [4, '[EG-100200300-1] زيت'] };

test("an Odoo's invoices count by their own day, with those of its branches", async () => {
  odoo.post(1, '2026-10-20 10:00:00', {}, { invoice_date: '2026-12-05' });
  odoo.post(2, '2026-12-02 10:00:00', {}, { invoice_date: '2026-11-30' });
  const below = (id: number, parent_id: number, vat: string | false) =>
    odoo.models['res.company']!.rows.push({ id, parent_id: [parent_id, ''], vat, root_id: [1, ''] });
  below(3, 1, false);
  below(4, 1, '100200300');
  below(5, 1, '700800900');
  below(6, 5, false);
  below(7, 3, false);
  for (const company_id of [3, 4, 5, 6, 7]) odoo.post(company_id, '2026-12-02 10:00:00', {}, { company_id });
  const numbersFrom = async (host: string) => {
    odoo.host = host;
    useDeviceQueue(null);
    platform.storage.local.records[KEY_LOCAL_QUEUE] = {};
    await saveOdoo();
    await ask('sync');
    return items().map(({ internal_id }) => internal_id);
  };
  expect(await numbersFrom('new.example')).toEqual([1, 3, 4, 7].map((id) => `INV/2026/${id}`));

  odoo.forbidden = ['res.company'];
  expect(await numbersFrom('closed.example')).toEqual(['INV/2026/1']);
  odoo.forbidden = [];
  // Before there were branches.
  odoo.models['res.company']!.fields = ['id', 'parent_id', 'vat'];
  expect(await numbersFrom('older.example')).toEqual(['INV/2026/1']);
});

test('what an older version read of Odoo is read once more, and leaves what the owner has corrected', async () => {
  await saveOdoo();
  for (const id of [1, 2, 3]) odoo.post(id, `2026-12-0${id} 10:00:00`, codedLine);
  odoo.post(4, '2026-12-01 10:00:00', codedLine, { amount_total: 120 });
  await ask('sync');
  const idOf = (id: number) => `odoo:loc-odoo:${id}`;
  const account = platform.storage.local.records[KEY_ACCOUNT] as AccountRecord;
  for (const id of [1, 2, 3]) await editInvoice(account, idOf(id), { buyer_name: 'اسم صحيح' });
  // As that version left it: one invoice of another amount, one without its problem, one never seen.
  for (const item of items()) Object.assign(item, { content_hash: 'former', problems: [] });
  Object.assign(items().find(({ id }) => id === idOf(2))!.document!, { totalAmount: 111 });
  rows()[0]!.cursor = '2026-12-02 10:00:00';
  useDeviceQueue(null);
  odoo.post(5, '2026-11-20 10:00:00', codedLine);

  const buyers = () =>
    items().map(({ internal_id, document, problems }) => [
      internal_id,
      (document as Fields & { receiver: Fields }).receiver.name,
      ...problems,
    ]);
  await ask('sync');
  const known = 'شركة الريم للأغذية';
  // The second was wrong, and the third has changed since.
  const after = [
    ['INV/2026/1', 'اسم صحيح'],
    ['INV/2026/4', known, 'TOTALS_DO_NOT_ADD_UP'],
    ['INV/2026/2', known],
    ['INV/2026/3', known],
    ['INV/2026/5', known],
  ];
  expect(buyers()).toEqual(after);
  await ask('sync');
  expect(buyers()).toEqual(after);
  Object.assign(odoo.models['account.move']!.rows[0]!, {
    write_date: '2026-12-09 10:00:00',
    invoice_date: '2026-12-09',
  });
  await ask('sync');
  expect(buyers()[0]).toEqual(['INV/2026/1', known]);
});

test('what Odoo cancels or changes waits for the owner again, unless a device has had it to enter', async () => {
  await saveOdoo();
  const numbers = { cancelled: 1, changed: 2, claimed: 3, waiting: 4, standing: 5, rounded: 6 };
  const idOf = (name: keyof typeof numbers) => `odoo:loc-odoo:${numbers[name]}`;
  for (const id of Object.values(numbers)) odoo.post(id, '2026-12-02 10:00:00', codedLine);
  await ask('sync');
  for (const name of ['cancelled', 'changed', 'claimed', 'standing', 'rounded'] as const)
    await decide('approve', idOf(name));
  await deviceQueueInUse()!.claim({ ids: [idOf('claimed')], issuer: {}, activity: '' });
  const held = () =>
    Object.fromEntries(
      Object.keys(numbers).map((name) => {
        const { status, problems, document } = items().find(({ id }) => id === idOf(name as 'waiting'))!;
        return [name, [status, (document as Fields).totalAmount, ...problems]];
      }),
    );

  const [cancelled, changed, claimed, waiting, , rounded] = odoo.models['account.move']!.rows;
  for (const move of [cancelled, claimed, waiting]) Object.assign(move!, { state: 'draft' });
  Object.assign(odoo.models['account.move.line']!.rows[1]!, {
    ...{ price_unit: 100, price_subtotal: 200, price_total: 228 },
  });
  Object.assign(changed!, { write_date: '2026-12-03 10:00:00', amount_total: 228 });
  // Outside its lines.
  Object.assign(rounded!, { write_date: '2026-12-03 10:00:00', amount_total: 115 });
  await ask('sync');
  expect(held()).toEqual({
    cancelled: ['review', 114, 'INVOICE_WITHDRAWN'],
    changed: ['review', 228],
    claimed: ['signing', 114],
    waiting: ['review', 114, 'INVOICE_WITHDRAWN'],
    standing: ['approved', 114],
    rounded: ['review', 114, 'TOTALS_DO_NOT_ADD_UP'],
  });

  for (const move of [cancelled, waiting]) Object.assign(move!, { state: 'posted' });
  await ask('sync');
  expect(held()).toMatchObject({ cancelled: ['review', 114], waiting: ['review', 114] });
  // The owner has decided about the others before.
  await changeOwnRecord(KEY_CONNECTOR_RULES, () => ({ odoo: { auto_approve: true } }), {
    id: '12',
    formerId: '',
  });
  await qAutoApprove(deviceQueueInUse()!, { waiting: '', holds: async () => false });
  expect(held()).toMatchObject({
    cancelled: ['review', 114],
    changed: ['review', 228],
    waiting: ['approved', 114],
  });
});

test('an order that the shop calls off can be approved no more until it stands again', async () => {
  await saveShop({ status: 'processing', since: '2026-12-01' });
  for (const id of [1, 2, 3]) shop.sell(id, '2026-12-02T10:00:00', { ...sold, status: 'processing' });
  await ask('sync');
  await decide('approve', 'woo:loc-woocommerce:1');
  const [approved, waiting, sent] = shop.orders;
  Object.assign(approved!, { status: 'cancelled' });
  Object.assign(waiting!, { status: 'failed' });
  // A state that a plugin added.
  Object.assign(sent!, { status: 'on-its-way' });
  await ask('sync');
  const held = () => items().map(({ status, problems }) => [status, ...problems]);
  expect(held()).toEqual([['review', 'INVOICE_WITHDRAWN'], ['review', 'INVOICE_WITHDRAWN'], ['review']]);
  Object.assign(approved!, { status: 'processing' });
  await ask('sync');
  expect(held()).toEqual([['review'], ['review', 'INVOICE_WITHDRAWN'], ['review']]);
});

test('an invoice that is written anew in Odoo under its number comes, too', async () => {
  await saveOdoo();
  odoo.post(1, '2026-12-02 10:00:00', codedLine, { name: 'A-1' });
  await ask('sync');
  odoo.models['account.move']!.rows.length = 0;
  odoo.post(2, '2026-12-02 11:00:00', codedLine, { name: 'A-1' });
  odoo.post(3, '2026-12-02 12:00:00', codedLine);
  await ask('sync');
  await decide('reject', items()[0]!.id);
  await ask('sync');
  expect(items()).toMatchObject([{ status: 'rejected' }, { internal_id: 'A-1', problems: [] }, {}]);
});

test('two systems with one number: the second invoice waits, and both its connection and the queue say so', async () => {
  await saveOdoo();
  odoo.post(1, '2026-12-02 10:00:00', {}, { name: '7' });
  await ask('sync');
  await saveShop();
  shop.sell(7, '2026-12-02T10:00:00', sold);
  expect((await ask('sync')).body).toMatchObject({ enqueued: 1 });
  expect(items()).toMatchObject([{ source: 'odoo' }, { source: 'woo', problems: ['INVOICE_NUMBER_IN_USE'] }]);
  expect((await ask('list')).body).toMatchObject({
    connections: [{ taken_numbers: [] }, { status: 'connected', taken_numbers: ['7'] }],
  });
  await decide('reject', items()[0]!.id);
  expect(items()[1]).toMatchObject({ source: 'woo', problems: [] });
});

test('who wants orders once they are paid gets those that were completed since, too, by the day of their sale', async () => {
  const paid = (day: string) => ({
    status: 'processing',
    date_created: `${day}T10:00:00`,
    date_paid: `${day}T10:05:00`,
    date_paid_gmt: `${day}T08:05:00`,
  });
  const onDelivery = { payment_method: 'cod', date_paid: undefined, date_paid_gmt: undefined };
  await saveShop({ status: 'processing', since: '2026-12-01' });
  shop.sell(1, '2026-12-01T08:00:00', paid('2026-12-01'));
  shop.sell(2, '2026-11-30T08:00:00', paid('2026-11-30'));
  shop.sell(3, '2026-12-01T08:00:00', { ...paid('2026-12-01'), ...onDelivery });
  shop.sell(4, '2026-11-30T08:00:00', { ...paid('2026-11-30'), ...onDelivery });
  for (const id of [1, 2, 3, 4]) shop.complete(id, '2026-12-03T10:00:00');
  await ask('sync');
  expect(items()).toMatchObject([
    { internal_id: '1', document: { dateTimeIssued: '2026-12-01T08:05:00Z' } },
    { internal_id: '3', document: { dateTimeIssued: '2026-12-01T08:00:00Z' } },
  ]);
});

test('nothing is read before its owner has chosen what he wants, nor paid orders from before that day', async () => {
  shop.sell(1, '2026-12-02T10:00:00', { status: 'processing', date_paid: '2025-03-01T10:00:00' });
  shop.sell(2, '2026-12-02T10:00:00', { status: 'processing', date_paid: '2026-12-02T10:00:00' });
  await saveShop({ unfinished: true });
  expect((await ask('sync')).body).toEqual({ ok: true, polled: 0, enqueued: 0 });
  expect((await ask('list')).body).toMatchObject({
    connections: [{ status: 'needs_setup' }],
    stats: { connected: 0, needs_attention: 1 },
  });
  await ask('save', { kind: 'woo', status: 'processing', since: '2026-12-01' });
  await ask('sync');
  expect(items().map(({ internal_id }) => internal_id)).toEqual(['2']);
  // Keys that are renewed later stop nothing.
  await saveShop({ unfinished: true });
  expect(rows()).toMatchObject([{ status: 'connected' }]);
});

const odooWith = (db: string) => {
  odoo.db = db;
  for (const model of ['account.move', 'account.move.line']) odoo.models[model]!.rows.length = 0;
};
const shopAt = (host: string) => {
  shop.host = host;
  shop.orders = [];
};
const day = '2026-12-02';
const feed = { hosts: [''], body: [] as Fields[], answer: () => ({ body: feed.body }) };

test.each([
  {
    system: 'Odoo',
    connect: saveOdoo,
    change: odooWith,
    sell: (id: number, name: string) => odoo.post(id, `${day} 10:00:00`, {}, { name }),
  },
  {
    system: 'shop',
    connect: () => saveShop({ since: day }),
    change: shopAt,
    sell: (id: number, number: string) => shop.sell(id, `${day}T10:00:00`, { number }),
  },
  {
    system: 'feed',
    connect: () => ask('save', { kind: 'feed', url: `https://${feed.hosts[0]}/invoices` }),
    change: (host: string) => Object.assign(feed, { hosts: [host], body: [] }),
    sell: (id: number, internal_id: string) =>
      feed.body.push({ id, internal_id, document: shopDocument(internal_id) }),
  },
])("another $system's invoices come whole, though it counts them from 1 again", async (source) => {
  const numbers = () =>
    items()
      .map(({ internal_id }) => internal_id)
      .sort();
  source.change('first.example');
  await source.connect();
  source.sell(1, 'A1');
  source.sell(2, 'A2');
  await ask('sync');
  await decide('reject', items()[0]!.id);

  // In place of the first one, and after it was disconnected.
  source.change('second.example');
  await source.connect();
  source.sell(1, 'B1');
  source.sell(2, 'B2');
  expect((await ask('sync')).body).toMatchObject({ enqueued: 2 });
  await ask('disconnect', { id: rows()[0]!.id });
  source.change('third.example');
  await source.connect();
  source.sell(1, 'C1');
  await ask('sync');
  expect(numbers()).toEqual(['A1', 'A2', 'B1', 'B2', 'C1']);

  // The first one is known again, with what the owner decided there.
  await ask('disconnect', { id: rows()[0]!.id });
  source.change('first.example');
  await source.connect();
  source.sell(1, 'A1 renamed');
  source.sell(3, 'A3');
  await ask('sync');
  expect(numbers()).toEqual(['A1', 'A2', 'A3', 'B1', 'B2', 'C1']);
});

test('what a feed corrects before its invoice left waits for its owner again, and is told later', async () => {
  const sale = (name: string, more = {}) => ({
    ...{ ...shopDocument('A-1'), receiver: { type: 'P', name } },
    ...more,
  });
  Object.assign(feed, { hosts: ['till.example'], body: [sale('منى')] });
  await ask('save', { kind: 'feed', url: 'https://till.example/invoices' });
  await ask('sync');
  const account = platform.storage.local.records[KEY_ACCOUNT] as AccountRecord;
  await editInvoice(account, 'A-1', { buyer_name: 'منى السيد' });
  await decide('approve', 'A-1');
  // Its program may date it anew with each answer, and add words of its own.
  for (const more of [{}, { dateTimeIssued: '2026-03-02 08:00:00', printed: 2 }]) {
    feed.body = [sale('منى', more)];
    await ask('sync');
    expect(items()).toMatchObject([{ status: 'approved', document: { receiver: { name: 'منى السيد' } } }]);
  }
  // Once it is refused, its new date counts.
  await deviceQueueInUse()!.noteVerdict({ id: 'A-1', status: 'invalid', uuid: 'U-0', errors: 'Too old' });
  await ask('sync');
  expect(items()).toMatchObject([{ status: 'review', document: { dateTimeIssued: '2026-03-02T08:00:00Z' } }]);
  await decide('approve', 'A-1');
  feed.body = [sale('هدى')];
  await ask('sync');
  expect(items()).toMatchObject([{ status: 'review', document: { receiver: { name: 'هدى' } } }]);

  await deviceQueueInUse()!.noteVerdict({ id: 'A-1', status: 'valid', uuid: 'U-1', errors: '' });
  await ask('sync');
  expect(items()[0]!.source_change).toBeUndefined();
  feed.body = [sale('هدى', { extraDiscount: '14' })];
  await ask('sync');
  expect(items()).toMatchObject([{ status: 'valid', source_change: { total: expect.closeTo(100) } }]);
});

test('an invoice of a feed whose own figures contradict each other stays held, however often it is read', async () => {
  const body = [{ ...documentFromSpec(shopDocument('A-1')), totalAmount: 104 }];
  Object.assign(feed, { hosts: ['till.example'], body });
  await ask('save', { kind: 'feed', url: 'https://till.example/invoices' });
  for (const _ of [1, 2, 3]) {
    await ask('sync');
    expect(items()).toMatchObject([{ problems: ['TOTALS_DO_NOT_ADD_UP'] }]);
  }
});

test("a feed that knows its invoices by their numbers alone loses none of the next month's", async () => {
  const sale = (dateTimeIssued: string, name: string) => ({
    ...{ ...shopDocument('1'), dateTimeIssued },
    receiver: { type: 'P', name, address: { country: 'EG' } },
  });
  Object.assign(feed, { hosts: ['till.example'], body: [sale('2026-12-30 10:00:00', 'منى')] });
  await ask('save', { kind: 'feed', url: 'https://till.example/invoices' });
  await ask('sync');
  await decide('approve', '1');
  // Past midnight in Cairo.
  feed.body.push(sale('2026-12-31T22:30:00Z', 'هدى'));
  for (const enqueued of [1, 0]) expect((await ask('sync')).body).toMatchObject({ enqueued });
  feed.body.push(sale('2027-02-01 10:00:00', 'هدى'));
  for (const enqueued of [1, 0]) expect((await ask('sync')).body).toMatchObject({ enqueued });
  const held = { internal_id: '1', status: 'review', problems: ['INVOICE_NUMBER_IN_USE'] };
  expect(items()).toMatchObject([{ status: 'approved', problems: [] }, held, held]);
});

test('of two tills that number alike and sell for one price, no sale is taken for the other', async () => {
  const sale = (id: string, hour: number) => ({
    ...{ id, internal_id: '1', doc_kind: 'receipt' },
    document: { ...shopDocument('1'), dateTimeIssued: `${day}T${hour}:00:00Z` },
  });
  Object.assign(feed, { hosts: ['till.example'], body: [sale('a-1', 10), sale('b-1', 12)] });
  await ask('save', { kind: 'feed', url: 'https://till.example/invoices' });
  await ask('sync');
  expect(items().map(({ id, problems }) => [id, ...problems])).toEqual([
    ['a-1'],
    ['b-1', 'INVOICE_NUMBER_IN_USE'],
  ]);
});

test('a connection that an older version removed still has its invoices', async () => {
  await saveShop({ since: day });
  shop.sell(1, `${day}T10:00:00`, { number: 'A1' });
  await ask('sync');
  Object.assign(platform.storage.local.records, {
    [KEY_CONNECT_CONNS]: [],
    [KEY_CONNECT_SOURCES]: undefined,
  });
  shopAt('second.example');
  await saveShop({ since: day });
  shop.sell(1, `${day}T10:00:00`, { number: 'B1' });
  await ask('sync');
  expect(items().map(({ internal_id }) => internal_id)).toEqual(['A1', 'B1']);
});

test('a shop that moved brings no invoice twice, and its refunds find theirs; other sales of one number wait', async () => {
  await saveShop({ since: day });
  for (const id of [7, 8]) shop.sell(id, `${day}T10:00:00`, sold);
  await ask('sync');
  await decide('approve', items()[0]!.id);

  shop.host = 'moved.example';
  await saveShop({ since: day });
  shop.refund(7, 1, '2026-12-03T10:00:00');
  Object.assign(shop.orders[1]!, { billing: { first_name: 'هدى', country: 'EG' } });
  await ask('sync');
  expect(items()).toMatchObject([
    { internal_id: '7', status: 'approved' },
    { internal_id: '8', problems: [] },
    { internal_id: '7-701', document: { references: ['7'], totalAmount: 57 } },
    { internal_id: '8', problems: ['INVOICE_NUMBER_IN_USE'] },
  ]);
});

test("a backup of a device that read another shop leaves this one's invoices coming", async () => {
  await saveShop({ since: day });
  shop.sell(1, `${day}T10:00:00`);
  await ask('sync');
  await sourcesPart.putBack(
    { [KEY_CONNECT_SOURCES]: { 'loc-woocommerce': 'woocommerce@other.example' } },
    false,
  );
  // There, its second order was through.
  const other = { id: 'woo:loc-woocommerce:2', internal_id: 'X-2', status: 'valid', source: 'woo' };
  Object.assign(platform.storage.local.records, {
    [`${SETTLED_PREFIX}12_id_${other.id}`]: `${SETTLED_PREFIX}12_invoice_X-2`,
    [`${SETTLED_PREFIX}12_invoice_X-2`]: other,
  });
  shop.sell(2, `${day}T11:00:00`);
  await ask('sync');
  await ask('sync');
  expect(items().map(({ internal_id }) => internal_id)).toEqual(['1', '2']);
});
