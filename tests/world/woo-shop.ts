import { type Answer, html, type System, type WorldRequest } from './system';

type Row = Record<string, unknown>;

/**
 * A shop on WooCommerce. Like the real one it lists the newest order first unless asked otherwise, leaves
 * out the very second that it is asked from, reads times as its own (two hours ahead of UTC) unless told
 * that they are UTC, and refuses a time that is only a day. By their change it lists orders of one second in
 * another sequence on each page, as shops did until the end of 2025. It keeps totals and taxes rounded to what it
 * shows, and rounds all amounts to that unless asked for more; only the single taxes of a line are exact. What was
 * given back of an order it tells at an address of its own. Among "any" orders are none in the bin.
 */
export class WooShop implements System {
  host = 'shop.delta.example';
  readonly consumerKey = 'ck_0123456789abcdef';
  readonly consumerSecret = 'cs_fedcba9876543210';
  orders: Row[] = [];
  /** How many decimals the shop shows. */
  decimals = 2;
  /** Then the tax of a line is rounded out of its net amount, and the total stays. */
  pricesIncludeTax: boolean = false;
  /** It rounds the tax of an order as a whole, in place of each line's. */
  roundsTaxOnce: boolean = false;
  /** What a security plugin takes out of every question. */
  blocked: string[] = [];
  private readonly refunds: Record<string, Row[]> = {};
  /** While set, every call answers this. */
  broken: Answer | null = null;
  /** What the owner's press on "Approve" does. */
  onApprove: () => void = () => undefined;

  get hosts() {
    return [this.host];
  }
  get url() {
    return `https://${this.host}`;
  }

  /** A completed order of one product over 100 pounds, taxed at 14 percent. */
  sell(id: number, modified: string, order: Row = {}): void {
    this.orders.push({
      id,
      number: String(id),
      status: 'completed',
      currency: 'EGP',
      total: '114.00',
      date_created_gmt: modified,
      date_modified_gmt: modified,
      billing: {
        first_name: 'منى',
        last_name: 'السيد',
        address_1: '9 شارع البحر',
        address_2: '',
        city: 'طنطا',
        state: 'EGGH',
        country: 'EG',
      },
      line_items: [
        {
          name: 'زيت عباد الشمس',
          sku: 'OIL-1',
          quantity: 2,
          subtotal: '100.00',
          total: '100.00',
          subtotal_tax: '14.00',
          total_tax: '14.00',
          taxes: [{ id: 1, total: '14.00' }],
        },
      ],
      shipping_lines: [],
      fee_lines: [],
      coupon_lines: [],
      prices_include_tax: this.pricesIncludeTax,
      // What plugins keep with an order, the buyer's tax number among it.
      meta_data: [],
      ...order,
    });
  }

  /** Only now has an order been paid that is paid for on delivery. */
  complete(orderId: number, time: string): void {
    const order = this.orders.find(({ id }) => id === orderId)!;
    const { date_paid = time, date_paid_gmt = time } = order;
    const completed = { date_completed: time, date_completed_gmt: time, date_modified_gmt: time };
    Object.assign(order, { status: 'completed', date_paid, date_paid_gmt, ...completed });
  }

  /** What its owner does to correct an order: he puts it on hold, changes it and completes it anew. */
  change(orderId: number, time: string, changes: Row): void {
    const order = this.orders.find(({ id }) => id === orderId)!;
    Object.assign(order, { date_modified_gmt: time, ...changes });
  }

  /** Gives money back for the pieces of an order's first product, at 50 pounds and their tax each. */
  refund(orderId: number, pieces: number, modified: string): void {
    const [line] = this.orders.find(({ id }) => id === orderId)!.line_items as Row[];
    const [net, tax] = [pieces * 50, pieces * 7];
    const taxes = [{ id: 1, total: String(-tax), subtotal: String(-tax) }];
    const amounts = { subtotal: `-${net}`, total: `-${net}`, subtotal_tax: `-${tax}`, total_tax: `-${tax}` };
    this.giveBack(orderId, net + tax, modified, [{ ...line, quantity: -pieces, ...amounts, taxes }]);
  }

  /** Without lines it is an amount that its owner typed, or all that was left when he set the order to refunded. */
  giveBack(orderId: number, amount: number, modified: string, line_items: Row[] = []): void {
    const order = this.orders.find(({ id }) => id === orderId)!;
    const given = this.refunds[orderId] ?? [];
    this.refunds[orderId] = given;
    const id = orderId * 100 + given.length + 1;
    given.push({ id, amount: String(amount), date_created_gmt: modified, line_items });
    const refunds = given.map((refund) => ({ id: refund.id, reason: '', total: `-${refund.amount}` }));
    Object.assign(order, { refunds, date_modified_gmt: modified });
    const sum = given.reduce((total, refund) => total + Number(refund.amount), 0);
    if (sum >= Number(order.total)) order.status = 'refunded';
  }

  answer(request: WorldRequest): Answer | undefined {
    if (this.broken) return this.broken;
    if (request.path === '/wc-auth/v1/authorize') return html(CONSENT_PAGE);
    if (request.path === '/wc-auth/v1/approved') {
      this.onApprove();
      return html('<!doctype html><title>Done</title><p>Your shop is connected.</p>');
    }
    const [, orderId] = /^\/wp-json\/wc\/v3\/orders(?:\/(\d+)\/refunds)?$/.exec(request.path) ?? [null];
    if (orderId === null) return undefined;
    const credentials = Buffer.from(`${this.consumerKey}:${this.consumerSecret}`).toString('base64');
    if (request.headers.authorization !== `Basic ${credentials}`)
      return { status: 401, body: { code: 'woocommerce_rest_cannot_view' } };
    const query = Object.fromEntries(
      Object.entries(request.query).filter(([name]) => !this.blocked.includes(name)),
    );
    const answer = orderId ? { body: this.refunds[orderId] ?? [] } : this.list(query);
    if (!Array.isArray(answer.body)) return answer;
    const rows = answer.body.map((order) => rounded(this.kept(order), query.dp ?? this.decimals) as Row);
    const fields = query._fields?.split(',');
    return {
      body: fields ? rows.map((row) => Object.fromEntries(fields.map((name) => [name, row[name]]))) : rows,
    };
  }

  private kept(order: Row): Row {
    const round = (row: Row, names: string[]) => ({
      ...row,
      ...Object.fromEntries(
        names.filter((name) => name in row).map((name) => [name, Number(row[name]).toFixed(this.decimals)]),
      ),
    });
    const lines = (name: string, member: Row = {}) =>
      ((order[name] ?? []) as Row[]).map((line) => ({
        ...(this.roundsTaxOnce ? line : round(line, ['total_tax', 'subtotal_tax'])),
        taxes: ((line.taxes ?? []) as Row[]).map((tax) => ({ ...tax, ...member })),
      }));
    const kept: Record<string, Row[]> = {
      line_items: lines('line_items'),
      // Nothing is ever taken off these, so they have no tax from before that.
      fee_lines: lines('fee_lines', { subtotal: '' }),
      shipping_lines: lines('shipping_lines', { subtotal: '' }),
    };
    const total_tax = Object.values(kept)
      .flat()
      .reduce((sum, line) => sum + Number(line.total_tax ?? 0), 0);
    return { ...round({ ...order, total_tax }, ['total', 'total_tax']), ...kept };
  }

  private list(query: WorldRequest['query']): Answer {
    const {
      per_page = '10',
      page = '1',
      offset,
      status = 'any',
      modified_after,
      include,
      orderby = 'date',
      order = 'desc',
    } = query;
    if (Number(per_page) > 100) return { status: 400, body: { code: 'rest_invalid_param' } };
    if (modified_after && !/^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}Z?$/.test(modified_after))
      return { status: 400, body: { code: 'rest_invalid_param' } };
    const ahead = query.dates_are_gmt === 'true' ? 0 : 2 * 3_600_000;
    const after = modified_after ? Date.parse(`${modified_after.replace('Z', '')}Z`) - ahead : 0;
    const start = Number(offset ?? (Number(page) - 1) * Number(per_page));
    const sign = order === 'asc' ? 1 : -1;
    const idOf = (row: Row) => Number(row.id);
    const shuffled = (row: Row) => (idOf(row) * (start + 1) * 7919) % 1009;
    const orders: Record<string, (a: Row, b: Row) => number> = {
      id: (a, b) => idOf(a) - idOf(b),
      date: (a, b) => textOrder(a, b, 'date_created_gmt') || idOf(a) - idOf(b),
      modified: (a, b) => textOrder(a, b, 'date_modified_gmt') || shuffled(a) - shuffled(b),
    };
    const found = this.orders
      .filter((row) =>
        status === 'any' ? row.status !== 'trash' : status.split(',').includes(String(row.status)),
      )
      .filter(({ id }) => !include || include.split(',').includes(String(id)))
      .filter((row) => Date.parse(`${row.date_modified_gmt}Z`) > after)
      .sort((a, b) => sign * orders[orderby]!(a, b));
    return { body: found.slice(start, start + Number(per_page)) };
  }
}

function textOrder(a: Row, b: Row, field: string): number {
  return String(a[field]).localeCompare(String(b[field]));
}

const AMOUNTS = ['total', 'subtotal', 'total_tax', 'subtotal_tax', 'amount'];

/** Amounts of orders and their lines; those of single taxes come as they are stored. */
function rounded(value: unknown, decimals: unknown, name = ''): unknown {
  if (AMOUNTS.includes(name)) return Number(value).toFixed(Number(decimals));
  if (name === 'taxes' || typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map((entry) => rounded(entry, decimals));
  return Object.fromEntries(
    Object.entries(value).map(([member, held]) => [member, rounded(held, decimals, member)]),
  );
}

const CONSENT_PAGE = `<!doctype html>
<html lang="en"><title>Authenticate</title>
<h1>Quorvalen would like to connect to your store</h1>
<p>Read access: orders, products, customers</p>
<a id="approve" href="/wc-auth/v1/approved">Approve</a> <a id="deny" href="/">Deny</a>`;
