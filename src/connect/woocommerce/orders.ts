import { toBase64 } from '../../shared/bytes';
import type { Failure } from '../../shared/messages';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { httpsOnly } from '../pull/address';
import { askOutside, type Fetch } from '../pull/ask-outside';

export interface WooConfig {
  url?: unknown;
  consumerKey?: unknown;
  consumerSecret?: unknown;
  /** The state of the orders that are wanted; all without one. */
  status?: unknown;
  connId?: unknown;
}

interface PageOptions {
  perPage?: number;
  page?: number;
  /** Only orders changed after this time. */
  after?: unknown;
  /** Oldest change first, times in UTC: the shop's own order begins with the newest order. */
  byChange?: boolean;
  fetch?: Fetch;
}

export const ORDERS_PER_PAGE = 50;

/** One page of the shop's orders; rejects when the shop can't be reached or doesn't answer in JSON. */
export async function pullOrdersPage(
  { url, consumerKey, consumerSecret, status }: WooConfig,
  { perPage = ORDERS_PER_PAGE, page = 1, after, byChange, fetch: fetchFn }: PageOptions = {},
): Promise<{ ok: true; rows: Fields[] } | Failure> {
  const address = httpsOnly(url);
  if (!address.ok) return address;
  const query = new URLSearchParams({
    per_page: String(perPage),
    page: String(page),
    ...(status ? { status: asText(status) } : {}),
    ...(after ? { modified_after: asText(after) } : {}),
    ...(byChange && { orderby: 'modified', order: 'asc', dates_are_gmt: 'true' }),
  });
  const response = await askOutside(
    `${address.origin}/wp-json/wc/v3/orders?${query}`,
    { headers: { Authorization: authHeader(consumerKey, consumerSecret) } },
    fetchFn,
  );
  if (!response.ok) return { ok: false, error: `WOO_HTTP_${response.status}` };
  return { ok: true, rows: listOf(await response.json()).map(fieldsOf) };
}

export function authHeader(key: unknown, secret: unknown): string {
  const credentials = `${asText(key).trim()}:${asText(secret).trim()}`;
  return `Basic ${toBase64(new TextEncoder().encode(credentials))}`;
}
