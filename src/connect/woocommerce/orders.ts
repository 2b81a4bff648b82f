import { toBase64 } from '../../shared/bytes';
import type { Failure } from '../../shared/messages';
import { type Fields, fieldsOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { httpsOnly } from '../pull/address';
import { askOutside, type Fetch } from '../pull/ask-outside';

export interface WooConfig {
  url?: unknown;
  consumerKey?: unknown;
  consumerSecret?: unknown;
  /** The state of the orders that are wanted, or several with commas between; all without one. */
  status?: unknown;
  /** The owner wants an order once it is paid; else once it is completed. */
  isSoldWhenPaid?: boolean;
  /** What the shop rounds its totals to, in pounds. */
  smallestAmount?: number;
  connId?: unknown;
}

interface PageOptions {
  perPage?: number;
  page?: number;
  /** Only orders changed after this time. */
  after?: unknown;
  /** Amounts rounded to what the shop shows, in place of the exact ones. */
  asShown?: boolean;
  /** What else is asked, under the shop's own names. */
  query?: Record<string, string>;
  fetch?: Fetch;
}

type RowsReply = { ok: true; rows: Fields[] } | Failure;

export const ORDERS_PER_PAGE = 50;

/** One page of the shop's orders; rejects when the shop can't be reached or doesn't answer in JSON. */
export async function pullOrdersPage(
  { url, consumerKey, consumerSecret, status }: WooConfig,
  { perPage = ORDERS_PER_PAGE, page = 1, after, asShown, query, fetch: fetchFn }: PageOptions = {},
): Promise<RowsReply> {
  const search = new URLSearchParams({
    per_page: String(perPage),
    page: String(page),
    ...(!asShown && { dp: '6' }),
    ...(status ? { status: asText(status) } : {}),
    ...(after ? { modified_after: asText(after) } : {}),
    ...query,
  });
  return listFrom({ url, consumerKey, consumerSecret }, `orders?${search}`, fetchFn);
}

/** What was given back of an order, in the same form; the list of orders tells only that there is something. */
export function pullRefunds(config: WooConfig, orderId: unknown, fetchFn?: Fetch): Promise<RowsReply> {
  return listFrom(config, `orders/${encodeURIComponent(asText(orderId))}/refunds?per_page=100&dp=6`, fetchFn);
}

async function listFrom(
  { url, consumerKey, consumerSecret }: WooConfig,
  path: string,
  fetchFn?: Fetch,
): Promise<RowsReply> {
  const address = httpsOnly(url);
  if (!address.ok) return address;
  const response = await askOutside(
    `${address.origin}/wp-json/wc/v3/${path}`,
    { headers: { Authorization: authHeader(consumerKey, consumerSecret) } },
    fetchFn,
  );
  if (!response.ok) return { ok: false, error: `WOO_HTTP_${response.status}` };
  const rows: unknown = await response.json();
  return Array.isArray(rows) ? { ok: true, rows: rows.map(fieldsOf) } : { ok: false, error: 'BAD_RESPONSE' };
}

export function authHeader(key: unknown, secret: unknown): string {
  const credentials = `${asText(key).trim()}:${asText(secret).trim()}`;
  return `Basic ${toBase64(new TextEncoder().encode(credentials))}`;
}
