import type { ConnectorCredentials } from '../../localfirst/connector-secrets';
import { contentHashOf, normalizeItemKey } from '../../localfirst/queue/item-identity';
import type { Failure } from '../../shared/messages';
import { fieldsOf, textOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { pollFeed } from '../feed/poll-feed';
import { mainCompany } from '../odoo/main-company';
import { pullInvoices } from '../odoo/pull-invoices';
import { odooSecond } from '../pull/odoo-paging';
import type { PulledDocument, PulledItem } from '../pull/pulled-item';
import { pullOrders } from '../woocommerce/pull-orders';
import type { ConnectionRow } from './records';

/** How far a connection was read. */
export interface Pulled {
  ok: true;
  cursor: string | null;
  cursor_page?: number;
  /** Odoo's number for the user, once it told. */
  uid?: number;
}

/** Where the invoices go. */
export interface Destination {
  take(items: PulledItem[]): Promise<void>;
  /** The pounds for which this was invoiced; 0 while it waits, null when it never came. */
  invoiced(item: PulledItem): Promise<number | null>;
}

/** The code of a pull that broke off, by the connection's kind; other kinds are not pulled. */
export const PULL_FAILURES: Readonly<Record<string, string>> = {
  odoo: 'ODOO_POLL_FAILED',
  woocommerce: 'WOO_POLL_FAILED',
  json_local: 'FEED_POLL_FAILED',
};

/** Fifty invoices each; what is left over comes at the next poll. */
const ODOO_PAGES = 5;

/** Reads what is new in the owner's system and hands it on as it comes. */
export function pull(
  row: ConnectionRow,
  credentials: ConnectorCredentials,
  queue: Destination,
): Promise<Pulled | Failure> {
  if (row.kind === 'odoo') return pullFromOdoo(row, credentials, queue);
  if (row.kind === 'woocommerce') return pullFromShop(row, credentials, queue);
  return pullFromFeed(row, credentials, queue);
}

async function pullFromOdoo(row: ConnectionRow, { apiKey }: ConnectorCredentials, { take }: Destination) {
  const { db, user, uid, transport, company_id, include_credit_notes, codes_from_internal_ref, since } =
    fieldsOf(row.summary);
  const login = { url: row.url, db, user, uid, transport, apiKey };
  const config = { ...login, companyId: company_id || (await mainCompany(login)), connId: row.id };
  let cursor = row.cursor;
  let found = Number(uid) || 0;
  for (let page = 1; page <= ODOO_PAGES; page++) {
    const answer = await pullInvoices({ ...config, uid: found }, { since: cursor || since });
    if (!answer.ok) return page === 1 ? answer : { ok: true as const, cursor, uid: found };
    const wanted = answer.items
      .filter((item) => include_credit_notes !== false || documentOf(item).documentType !== 'c')
      .filter((item) => !isBefore(since, documentOf(item).dateTimeIssued));
    await take(codes_from_internal_ref === false ? wanted.map(withoutOwnCodes) : wanted);
    cursor = answer.more ? answer.cursor : aMinuteBefore(answer.cursor);
    found = answer.uid || found;
    if (!answer.more) break;
  }
  return { ok: true as const, cursor, uid: found };
}

/**
 * Odoo dates a change by the beginning of its transaction, so one that took long appears behind others that
 * were read already. What is read twice is known to the queue.
 */
function aMinuteBefore(cursor: string | null): string | null {
  const moment = Date.parse(`${odooSecond(cursor).replace(' ', 'T')}Z`);
  return Number.isNaN(moment)
    ? cursor
    : new Date(moment - 60_000).toISOString().slice(0, 19).replace('T', ' ');
}

async function pullFromShop(
  { id, url, cursor, cursor_page, summary }: ConnectionRow,
  { consumerKey, consumerSecret }: ConnectorCredentials,
  { take, invoiced }: Destination,
) {
  const { status, sku_codes, since } = fieldsOf(summary);
  return pullOrders(
    { url, consumerKey, consumerSecret, status: `${status || 'completed'},refunded`, connId: id },
    {
      cursor: cursor || since,
      cursorPage: cursor_page,
      // The shop's own time, by which its owner reckons his days. Before it is completed an order is paid.
      wants: ({ date_completed, date_paid, date_created }) =>
        !isBefore(since, asText(date_completed) || asText(date_paid) || asText(date_created)),
      invoiced,
      take: async (items) =>
        take(
          await Promise.all((sku_codes === false ? items.map(withoutOwnCodes) : items).map(withLastingHash)),
        ),
    },
  );
}

async function pullFromFeed(
  { id, url, cursor, summary }: ConnectionRow,
  { token }: ConnectorCredentials,
  { take }: Destination,
) {
  const answer = await pollFeed({ url, token }, { since: cursor || fieldsOf(summary).since });
  if (!answer.ok) return answer;
  // A feed names its invoices itself. Those of the first one have always kept their plain names.
  const isFirst = id === 'loc-json_local';
  const ownId = (item: PulledItem) => normalizeItemKey(`feed:${id}:${item.id}`);
  await take(
    isFirst
      ? answer.items
      : await Promise.all(answer.items.map(async (item) => ({ ...item, id: await ownId(item) }))),
  );
  return { ok: true as const, cursor: answer.cursor ?? cursor };
}

/** A shop dates an order anew with every note on it. That alone must not replace what the owner has edited. */
async function withLastingHash(item: PulledItem): Promise<PulledItem> {
  const { document, problems = [] } = item;
  const content = { ...document, dateTimeIssued: undefined, ...(problems.length > 0 && { problems }) };
  return { ...item, content_hash: await contentHashOf(content) };
}

function documentOf({ document }: PulledItem): PulledDocument {
  return document as PulledDocument;
}

/** An old sale changes, too, with a late payment or a note; it was entered before the owner began here. */
function isBefore(since: unknown, sold: string): boolean {
  return textOf(since) !== '' && sold !== '' && sold.slice(0, 10) < asText(since);
}

/** The owner doesn't go by the system's product codes: products are then told by their names. */
function withoutOwnCodes(item: PulledItem): PulledItem {
  const document = documentOf(item);
  return {
    ...item,
    document: { ...document, lines: document.lines.map(({ externalCode: _, ...line }) => line) },
  };
}
