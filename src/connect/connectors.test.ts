import { describe, expect, test } from 'vitest';
import { fetchFrom } from '../../tests/fakes/outside';
import { Odoo } from '../../tests/world/odoo';
import type { System } from '../../tests/world/system';
import { WooShop } from '../../tests/world/woo-shop';
import { documentFromSpec } from '../documents/document-from-spec';
import { errorText } from './error-texts';
import { pollFeed } from './feed/poll-feed';
import { mapMoveToQueued } from './odoo/map-move';
import { pullInvoices } from './odoo/pull-invoices';
import type { Fetch } from './pull/ask-outside';
import type { PulledDocument, PulledItem } from './pull/pulled-item';
import { mapOrderToQueued } from './woocommerce/map-order';
import { pullOrders } from './woocommerce/pull-orders';

/** Reaches a stand-in without a network; the second value counts the requests. */
function wireTo(system: System): [Fetch, { calls: number }] {
  const count = { calls: 0 };
  const reach = fetchFrom([system]);
  const fetch: Fetch = (url, request) => {
    count.calls++;
    return reach(url, request);
  };
  return [fetch, count];
}

const numbers = (items: readonly PulledItem[]) => items.map(({ internal_id }) => internal_id);
const documentOf = ({ document }: PulledItem) => document as PulledDocument;
const second = (index: number) =>
  `2026-12-02 10:${String(Math.floor(index / 60)).padStart(2, '0')}:${String(index % 60).padStart(2, '0')}`;

describe('Odoo', () => {
  const odoo = new Odoo();
  const { url, db, user, apiKey } = odoo;
  const config = { url, db, user, apiKey, connId: 'c1' };
  const LINE = { name: 'زيت', quantity: 1, price_unit: 100, tax_rates: [14] };

  test('300 invoices, 120 of them changed in one second, all arrive once and in few calls', async () => {
    for (let id = 1; id <= 300; id++)
      odoo.post(id, id <= 90 ? second(id) : id <= 210 ? second(100) : second(id));
    const [fetch, count] = wireTo(odoo);
    const seen: string[] = [];
    let since: string | null = '2026-12-02';
    for (let more = true; more; ) {
      const pull = await pullInvoices(config, { since, fetch });
      if (!pull.ok) throw new Error(pull.error);
      seen.push(...numbers(pull.items));
      since = pull.cursor;
      more = pull.more;
    }
    expect(seen).toHaveLength(300);
    expect(new Set(seen).size).toBe(300);
    expect(count.calls).toBeLessThan(60);
    expect(await pullInvoices(config, { since, fetch })).toMatchObject({
      ok: true,
      items: [],
      cursor: since,
    });
  });

  test('an ordinary server gives the rate by its totals, and the code out of the product', async () => {
    const [fetch] = wireTo(odoo);
    const pull = await pullInvoices(config, { since: second(299), fetch });
    const [item] = pull.items;
    expect(item).toMatchObject({ id: 'odoo:c1:299', source: 'odoo', status: 'review' });
    const document = documentOf(item!);
    expect(document.receiver).toMatchObject({ type: 'B', id: '100200300' });
    expect(document.lines[0]).toMatchObject({ externalCode: 'OIL-1', taxes: [{ rate: '14' }] });
    expect(documentFromSpec(document).totalAmount).toBe(114);
  });

  test.each([
    ['a person', { vat: false, is_company: false }, { type: 'P', id: '', address: { country: 'EG' } }],
    ['a contact of a company', { vat: '100-200-300', is_company: false }, { type: 'B', id: '100-200-300' }],
    [
      'a contact of a company that it names',
      { name: 'منى', vat: '100200300', commercial_company_name: 'الريم' },
      { type: 'B', name: 'الريم' },
    ],
    ['a buyer abroad', { vat: false, country_code: 'sa' }, { type: 'F', id: '' }],
  ])('Odoo says false for what it does not know of %s', async (_, partner, receiver) => {
    const nothing = { country_code: false, name: false };
    const move = { id: 1, name: 'A', invoice_date: '2026-12-02', reversed_entry_id: false, fx_rate: false };
    const item = await mapMoveToQueued(
      move,
      [{ ...LINE, default_code: false }],
      { ...nothing, ...partner },
      {},
    );
    expect(documentOf(item)).toMatchObject({ receiver: { name: '', ...receiver }, references: [] });
    expect(JSON.stringify(item)).not.toMatch(/"false"/i);
  });

  test.each([
    [3, 0.35, 1.05, 1.2, 14],
    [1, 0.07, 0.07, 0.08, 14],
    // Table tax may be of this rate.
    [1, 1000, 1000, 1050, null],
    [1, 1000, 1000, 1140.05, null],
  ])(
    '%s × %s with the tax rounded to piastres',
    async (quantity, price_unit, price_subtotal, price_total, rate) => {
      const line = { name: 'زيت', quantity, price_unit, price_subtotal, price_total };
      const item = await mapMoveToQueued({ id: 1, name: 'A', amount_total: price_total }, [line], {}, {});
      expect(item.problems).toEqual(rate ? undefined : ['VAT_RATE_INVALID']);
      expect(documentOf(item).lines[0]?.taxes).toMatchObject(rate ? [{ rate: String(rate) }] : []);
    },
  );

  test.each([
    [{ apiKey: 'wrong' }, 'AUTH_FAILED'],
    [{ db: 'other' }, 'اسم قاعدة البيانات غلط. (DB_INVALID)'],
    [{ url: '' }, 'URL_REQUIRED'],
  ])('with %j the pull fails with %s', async (change, text) => {
    const [fetch] = wireTo(odoo);
    const answer = await pullInvoices({ ...config, ...change }, { fetch });
    expect(answer).toMatchObject({ ok: false, items: [] });
    expect(errorText(answer)).toContain(text);
  });

  test.each([
    ['a deducted down payment', { is_downpayment: true, price_subtotal: -50 }, ['DOWN_PAYMENT_DEDUCTION']],
    ['a discount as a line', { price_unit: -5 }, ['NEGATIVE_LINE_NOT_SUPPORTED_YET']],
    ['an unusual tax', { tax_rates: undefined, price_subtotal: 100, price_total: 110 }, ['VAT_RATE_INVALID']],
    ['an amount outside the lines', { amount: 100 }, ['TOTALS_DO_NOT_ADD_UP']],
    ['a price that includes its tax', { price_unit: 114, price_subtotal: 100, price_total: 114 }, undefined],
  ])('%s', async (_, { amount = 114, ...change }: Record<string, unknown>, problems) => {
    const line = Object.fromEntries(
      Object.entries({ ...LINE, ...change }).filter(([, value]) => value !== undefined),
    );
    const item = await mapMoveToQueued({ id: 1, name: 'A', amount_total: amount }, [line], {}, {});
    expect(item.problems).toEqual(problems);
  });

  test('a credit note in dollars keeps its rate, and its notes are no lines', async () => {
    const move = {
      id: 1,
      name: 'R',
      move_type: 'out_refund',
      currency_name: 'usd',
      company_currency_id: [74, 'EGP'],
      amount_total: 114,
      amount_total_signed: -5700,
    };
    const lines = [
      { name: 'شروط الدفع', display_type: 'line_note', quantity: 1 },
      { ...LINE, quantity: 0 },
    ];
    const { documentType, lines: mapped } = documentOf(await mapMoveToQueued(move, lines, {}, {}));
    expect(documentType).toBe('c');
    expect(mapped).toMatchObject([{ quantity: '1', sold: '100', fx: '50.00000' }]);
  });

  test.each([
    // Where no rates are kept, Odoo counts every currency as its own.
    ['dollars without a rate', 'USD', 114, 'EGP', ['FX_RATE_MISSING'], undefined],
    ['euros in the books of a company that reckons in dollars', 'EUR', 126.54, 'USD', ['FX_RATE_MISSING']],
    ['euros at 55 pounds', 'EUR', 6270, 'EGP', undefined, 6270],
    ['euros with a rounding outside the lines', 'EUR', 6325, 'EGP', ['TOTALS_DO_NOT_ADD_UP'], 6325, 115],
  ])('%s', async (_, currency, amount_total_signed, books, problems, pounds?, amount_total = 114) => {
    const company_currency_id = [1, books];
    const move = {
      id: 1,
      currency_id: [2, currency],
      company_currency_id,
      amount_total,
      amount_total_signed,
    };
    const item = await mapMoveToQueued(move, [LINE], {}, {});
    expect(item.problems).toEqual(problems);
    const total = () => documentFromSpec(documentOf(item)).totalAmount;
    if (pounds) expect(total()).toBe((pounds / amount_total) * 114);
    else expect(total).toThrow();
  });

  const vat = (rate: number) => ({
    taxType: 'T1',
    subType: rate === 5 ? 'V010' : 'V009',
    rate: String(rate),
  });
  const tableTax = (rate: number) => ({ taxType: 'T2', subType: 'Tbl01', rate: String(rate) });
  const withheld = (rate: number, subType: string) => ({ taxType: 'T4', subType, rate: String(rate) });
  const HELD = ['VAT_RATE_INVALID'];
  const UNCLEAR = ['TAX_UNCLEAR'];
  test.each<[string, number[], Record<string, number>, object[], string[]?]>([
    ['VAT', [1], { price_total: 114 }, [vat(14)]],
    ['the lower VAT', [3], { price_total: 105 }, [vat(5)]],
    ['an exemption', [2], { price_total: 100 }, []],
    ['table tax', [4], { price_total: 105 }, [tableTax(5)]],
    ['table tax, on which VAT is due', [4, 1], { price_total: 119.7 }, [tableTax(5), vat(14)]],
    ['the same as a group', [7], { price_total: 119.7 }, [vat(14), tableTax(5)]],
    ['a tax whose kind nobody named', [8], { price_total: 105 }, [], UNCLEAR],
    ['table tax without a code', [1, 12], { price_total: 124 }, [vat(14)], UNCLEAR],
    ['a tax withheld', [1, 9], { price_total: 113 }, [vat(14), withheld(1, 'W001')]],
    ['one withheld under a code', [1, 10], { price_total: 111 }, [vat(14), withheld(3, 'W002')]],
    ['one withheld at a rate of its own', [1, 11], { price_total: 113.5 }, [vat(14)], UNCLEAR],
    [
      'table tax and a withheld one, together as much as VAT',
      [5, 6],
      { price_total: 114 },
      [tableTax(15), withheld(1, 'W001')],
    ],
    // Odoo may round an invoice as a whole, and spread the difference over its lines.
    ["VAT with other lines' rounding", [1], { price_total: 114.02, amount_total: 114 }, [vat(14)]],
    [
      'VAT in the price, likewise',
      [1],
      { quantity: 3, price_unit: 33.34, price_subtotal: 87.74, price_total: 100.03, amount_total: 100.02 },
      [vat(14)],
    ],
  ])('%s is declared as such, or held', async (_, tax_ids, { amount_total, ...line }, taxes, problems) => {
    const server = new Odoo();
    server.post(1, second(1), { tax_ids, ...line }, { amount_total: amount_total ?? line.price_total });
    const [fetch] = wireTo(server);
    const [item] = (await pullInvoices(config, { fetch })).items;
    expect(documentOf(item!).lines[0]?.taxes).toEqual(taxes);
    expect(item?.problems).toEqual(problems);
  });

  test('a buyer is of the country of his company, which his invoice address may lack', async () => {
    const server = new Odoo();
    const partners = server.models['res.partner']!.rows;
    const vat = 'DE123456789';
    partners.push(
      { id: 8, name: 'Nord GmbH', vat, is_company: true, country_code: 'DE' },
      { id: 9, active: false, name: 'Rechnungen', vat, commercial_company_name: 'Nord GmbH' },
      { id: 10, name: 'Süd GmbH', vat, is_company: true },
    );
    server.post(
      1,
      second(1),
      {},
      { partner_id: [9, 'Nord GmbH, Rechnungen'], commercial_partner_id: [8, ''] },
    );
    server.post(2, second(2), {}, { partner_id: [10, 'Süd GmbH'], commercial_partner_id: [10, 'Süd GmbH'] });
    const [fetch] = wireTo(server);
    const { items } = await pullInvoices(config, { fetch });
    expect(items.map((item) => documentOf(item).receiver)).toEqual([
      { type: 'F', id: vat, name: 'Nord GmbH', address: { country: 'DE' } },
      // Abroad, and the owner will say where.
      { type: 'F', id: vat, name: 'Süd GmbH', address: { country: '' } },
    ]);
  });

  test("where the owner's user may not read taxes, the totals tell VAT", async () => {
    const server = new Odoo();
    server.forbidden = ['account.tax'];
    server.post(1, second(1), { tax_ids: [1] });
    server.post(2, second(2), { tax_ids: [4], price_total: 105 });
    const [fetch] = wireTo(server);
    const { items } = await pullInvoices(config, { fetch });
    expect(items.map((item) => documentOf(item).lines[0]?.taxes)).toEqual([[vat(14)], []]);
    expect(items.map(({ problems }) => problems)).toEqual([undefined, HELD]);
  });
});

describe('WooCommerce', () => {
  const shop = new WooShop();
  const { url, consumerKey, consumerSecret } = shop;
  const config = { url, consumerKey, consumerSecret, status: 'completed', connId: 'w' };

  /** Reads on until all that had changed by the first call is read. */
  async function pullAll(
    from: WooShop,
    cursor: string,
    onPage: (seen: ReadonlySet<string>) => void = () => undefined,
  ) {
    const [fetch, count] = wireTo(from);
    const seen = new Set<string>();
    const take = async (items: PulledItem[]) => {
      numbers(items).forEach((number) => void seen.add(number));
      onPage(seen);
    };
    let reached: { cursor: string | null; cursor_page: number; more: boolean } = {
      cursor,
      cursor_page: 0,
      more: true,
    };
    while (reached.more) {
      const pull = await pullOrders(config, {
        cursor: reached.cursor,
        cursorPage: reached.cursor_page,
        take,
        fetch,
      });
      if (!pull.ok) throw new Error(pull.error);
      reached = pull;
    }
    return { seen, calls: count.calls, cursor: reached.cursor! };
  }

  test('300 orders, 120 of them changed in one second, all arrive in few calls', async () => {
    const time = (id: number) => second(id <= 90 ? id : Math.max(100, id - 110)).replace(' ', 'T');
    for (let id = 1; id <= 300; id++) shop.sell(id, time(id));
    const { seen, calls, cursor } = await pullAll(shop, '2026-12-02');
    expect(seen.size).toBe(300);
    expect(calls).toBeLessThan(12);
    expect(cursor).toBe(time(300));

    // One more in the second that was read last.
    shop.sell(301, cursor);
    expect((await pullAll(shop, cursor)).seen).toContain('301');
  });

  test('orders that change or leave while the pages are read hide no other', async () => {
    const busy = new WooShop();
    for (let id = 1; id <= 250; id++) busy.sell(id, '2026-12-03T10:00:00');
    const { seen, cursor } = await pullAll(busy, '2026-12-03', (read) => {
      const left = busy.orders.filter(({ id, status }) => status === 'completed' && read.has(String(id)));
      for (const order of left.slice(0, 20)) order.status = 'cancelled';
      busy.orders.at(-1)!.date_modified_gmt = '2026-12-03T11:00:00';
    });
    expect(seen.size).toBe(250);
    // What changed since the first page may have been read before.
    expect(cursor).toBe('2026-12-03T10:00:00');
  });

  test('a reading that an older version left half done begins anew', async () => {
    const half = new WooShop();
    for (let id = 1; id <= 120; id++) half.sell(id, '2026-12-03T10:00:00');
    const [fetch] = wireTo(half);
    const seen: string[] = [];
    const take = async (items: PulledItem[]) => void seen.push(...numbers(items));
    await pullOrders(config, { cursor: '2026-12-03', cursorPage: 2, take, fetch });
    expect(new Set(seen).size).toBe(120);
  });

  test('a shop that refuses moves no cursor', async () => {
    const [fetch] = wireTo(shop);
    const take = async () => undefined;
    const refused = await pullOrders({ ...config, consumerKey: 'x' }, { take, fetch });
    expect(refused).toEqual({ ok: false, error: 'WOO_HTTP_401' });
    const plain = await pullOrders({ ...config, url: 'http://shop.example' }, { take, fetch });
    expect(plain).toEqual({ ok: false, error: 'URL_NOT_HTTPS' });
  });

  test('an order is dated by its sale, not by the last note on it, and sold to the company that it names', async () => {
    const order = {
      date_created_gmt: '2026-11-28T09:00:00',
      date_paid_gmt: '2026-11-28T09:05:00',
      date_completed_gmt: '2026-11-30T10:00:00',
      date_modified_gmt: '2026-12-20T10:00:00',
      billing: { first_name: 'منى', last_name: 'السيد', company: 'الريم', country: 'EG' },
      line_items: [
        { name: 'آلة', quantity: 1, subtotal: '100', subtotal_tax: '5', taxes: [{ subtotal: '5' }] },
      ],
    };
    const document = documentOf(await mapOrderToQueued(order));
    expect(document).toMatchObject({
      dateTimeIssued: '2026-11-30T10:00:00',
      receiver: { type: 'B', name: 'الريم' },
      lines: [{ taxes: [{ subType: 'V010', rate: '5' }] }],
    });
  });

  test.each([
    ['a field of a plugin', [['_billing_vat_number', '100-200-300']], 'B', '100200300'],
    ['one in Arabic', [['الرقم الضريبي', '١٠٠٢٠٠٣٠٠']], 'B', '100200300'],
    [
      'one number in two fields',
      [
        ['_billing_taxId', '100200300'],
        ['vat', '100 200 300'],
      ],
      'B',
      '100200300',
    ],
    // Whose they are can't be known.
    [
      'two numbers',
      [
        ['vat', '100200300'],
        ['tax_number', '400500600'],
      ],
      'P',
      '',
    ],
    [
      'a number of another kind',
      [
        ['_reservation_id', '100200300'],
        ['_vat_total', '140.350877'],
        ['tax_invoice_no', '202600001'],
      ],
      'P',
      '',
    ],
    ['a field that says no more than yes', [['is_vat_exempt', 'no']], 'P', ''],
  ])("a buyer's tax number in %s", async (_, fields, type, id) => {
    const meta_data = fields.map(([key, value]) => ({ key, value }));
    const order = { id: 1, billing: { first_name: 'منى', country: 'EG' }, meta_data };
    expect(documentOf(await mapOrderToQueued(order)).receiver).toMatchObject({ type, id });
  });

  const item = (line: object) => ({ name: 'زيت', quantity: 1, subtotal: '100', total: '100', ...line });
  test.each([
    ['a coupon', { line_items: [item({ total: '95' })] }, 115, []],
    [
      'a discount as a fee',
      { fee_lines: [{ name: 'خصم', total: '-5' }] },
      115,
      ['NEGATIVE_LINE_NOT_SUPPORTED_YET'],
    ],
    ['a gift card', { total: '110' }, 120, ['TOTALS_DO_NOT_ADD_UP']],
    ['a free gift', { line_items: [item({}), item({ subtotal: '0', total: '0' })], total: '120' }, 120, []],
    ['dollars', { currency: 'USD', total: '120' }, null, ['CURRENCY_NOT_EGP']],
    [
      'a tax that the shop does not name',
      { line_items: [item({ subtotal_tax: '14' })], total: '134' },
      120,
      ['WOO_TAX_UNCONFIGURED'],
    ],
  ])('100 and 20 for shipping, with %s', async (_, change, amount, problems) => {
    const shipping_lines = [{ method_title: 'شحن', total: '20' }];
    const order = { id: 1, total: '115', line_items: [item({})], shipping_lines, ...change };
    const queued = await mapOrderToQueued(order);
    expect(queued.problems).toEqual(problems);
    if (amount) expect(documentFromSpec(documentOf(queued)).totalAmount).toBe(amount);
    expect(documentOf(queued).lines.at(-1)).toMatchObject({ description: 'شحن', unitPriceEgp: '20.00000' });
  });
});

interface Sale {
  quantity: number;
  net: number;
  taxes: number[];
  /** Before its tax. */
  shipping?: number;
  decimals?: number;
}

test.each<[string, Sale, string[], number]>([
  ['3 × 0.35 pounds', { quantity: 3, net: 1.05, taxes: [0.147] }, ['14'], 1.2],
  ['a price that included its tax', { quantity: 3, net: 87.719298, taxes: [12.280702] }, ['14'], 100],
  ['a shop that shows whole pounds', { quantity: 1, net: 35, taxes: [4.9], decimals: 0 }, ['14'], 39.9],
  [
    'shipping in whole pounds',
    { quantity: 1, net: 335.894737, taxes: [47.025263], shipping: 50, decimals: 0 },
    ['14', '14'],
    439.92,
  ],
  [
    'a tax of less than it shows',
    { quantity: 1, net: 35, taxes: [4.9], shipping: 3, decimals: 0 },
    ['14', '14'],
    43.32,
  ],
  ['no rate of VAT', { quantity: 1, net: 110, taxes: [15.004] }, [], 110],
  ['two taxes', { quantity: 1, net: 100, taxes: [14, 8] }, [], 100],
])('a shop with %s', async (_, { quantity, net, taxes, shipping = 0, decimals = 2 }: Sale, rates, amount) => {
  const shop = new WooShop();
  shop.decimals = decimals;
  const tax = taxes.reduce((sum, one) => sum + one, 0);
  const line = { quantity, subtotal: net, total: net, subtotal_tax: tax, total_tax: tax };
  const entries = taxes.map((one, id) => ({ id, total: String(one), subtotal: String(one) }));
  const shippingTax = shipping * 0.14;
  shop.sell(1, '2026-12-02T10:00:00', {
    total: net + tax + shipping + shippingTax,
    line_items: [{ ...line, taxes: entries }],
    shipping_lines: [
      { total: shipping, total_tax: shippingTax, taxes: [{ id: 1, total: String(shippingTax) }] },
    ],
  });
  const [fetch] = wireTo(shop);
  const found: PulledItem[] = [];
  const take = async (items: PulledItem[]) => void found.push(...items);
  const { url, consumerKey, consumerSecret } = shop;
  await pullOrders({ url, consumerKey, consumerSecret }, { cursor: '2026-12-02', take, fetch });
  const [item] = found;
  const document = documentOf(item!);
  expect(item?.problems).toEqual(rates.length ? [] : ['VAT_RATE_INVALID']);
  expect(document.lines.flatMap((one) => one.taxes?.map((entry) => entry?.rate))).toEqual(rates);
  expect(documentFromSpec(document).totalAmount).toBeCloseTo(amount, 2);
});

test('a feed gives what is new, and names what changed under a known key', async () => {
  const asked: string[] = [];
  const items = [
    { id: 'a', document: { internalID: 'F-1', x: 1 } },
    { id: 'b', content_hash: 'new' },
    { doc_kind: 'receipt' },
    { documentType: 'i', internalID: 'F-9' },
  ];
  const fetch: Fetch = async (url) => {
    asked.push(url);
    return new Response(JSON.stringify({ items, cursor: 'c2' }));
  };
  const existingById = { b: { content_hash: 'old' } };
  const poll = await pollFeed(
    { url: 'http://127.0.0.1:9000/feed?since=0' },
    { since: 'c1', fetch, existingById },
  );
  expect(asked).toEqual(['http://127.0.0.1:9000/feed?since=c1']);
  expect(poll).toMatchObject({
    ok: true,
    cursor: 'c2',
    conflicts: [{ id: 'b', status: 409, error: 'CONTENT_MISMATCH' }],
    items: [
      { id: 'a', internal_id: 'F-1', doc_kind: 'invoice' },
      { id: 'feed-2', doc_kind: 'receipt' },
      { id: 'F-9', internal_id: 'F-9' },
    ],
  });
  for (const url of ['http://192.168.1.5/feed', 'https://user:pass@feed.example', ''])
    expect(await pollFeed({ url }, { fetch })).toEqual({ ok: false, error: 'URL_NOT_HTTPS' });
});
