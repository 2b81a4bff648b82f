import type { Company } from '../../company/company';
import type { ConnectorCredentials } from '../../localfirst/connector-secrets';
import { type Fields, fieldsOf } from '../../shared/records';
import { storedRecord } from '../../shared/storage';
import { asText } from '../../shared/text';
import { originOf, storedCredentials } from './credentials';
import { type ConnectionRow, KEY_CONNECT_CONNS, SOURCES } from './records';
import { rowsOf } from './rows';
import { sourceId } from './source-ids';

/** A connection as the owner wants it: what he gave, and for the rest what is stored. */
export interface ConnectionSettings {
  id: string;
  kind: string;
  saved: ConnectionRow | undefined;
  /** The owner has yet to choose which invoices he wants. */
  isUnfinished: boolean;
  url: string;
  credentials: ConnectorCredentials;
  /** The remaining settings, by their names in a row's summary. */
  options: ConnectionOptions;
}

interface ConnectionOptions {
  db: string;
  user: string;
  uid: number;
  transport: string;
  since: string;
  company_id: number;
  status: string;
  sku_codes: boolean;
  include_credit_notes: boolean;
  codes_from_internal_ref: boolean;
}

/** `keysOf` gives the credentials that are stored. */
export async function resolveSettings(
  params: Fields,
  company: Company,
  keysOf: typeof storedCredentials = storedCredentials,
): Promise<ConnectionSettings> {
  const rows = rowsOf(await storedRecord(KEY_CONNECT_CONNS), company);
  const byId = rows.find(({ id }) => id === params.id);
  const given = asText(params.kind) || byId?.kind || 'odoo';
  const kind = Object.keys(SOURCES).find((name) => SOURCES[name] === given) ?? given;
  const saved = byId ?? rows.find((row) => row.kind === kind);
  const summary = fieldsOf(saved?.summary);

  const text = (name: string) => asText(name in params ? params[name] : summary[name]);
  const number = (name: string) => Number(params[name] ?? summary[name]) || 0;
  const unlessOff = (name: string) => (params[name] ?? summary[name]) !== false;
  const url =
    [params.store_url, params.url, saved?.url, summary.store_url, summary.url]
      .map(asText)
      .find(Boolean)
      ?.trim() ?? '';
  const secret = await keysOf(company, kind, url, saved);
  // Odoo's number for a user holds for that user on that server alone.
  const isSameLogin =
    'uid' in params || (url === saved?.url && ['db', 'user'].every((name) => text(name) === summary[name]));
  return {
    id: await sourceId({ kind, url, summary: { db: text('db') } }, rows, company),
    kind,
    saved,
    isUnfinished: params.unfinished === true && saved?.status !== 'connected',
    url,
    credentials: {
      apiKey: asText(params.api_key) || asText(params.apiKey) || secret.apiKey,
      consumerKey: asText(params.consumer_key) || asText(params.consumerKey) || secret.consumerKey,
      consumerSecret:
        asText(params.consumer_secret) || asText(params.consumerSecret) || secret.consumerSecret,
      token: asText(params.token) || asText(params.bearer_token) || secret.token,
      origin: originOf(url),
    },
    options: {
      db: text('db'),
      user: text('user'),
      uid: isSameLogin ? number('uid') : 0,
      transport: text('transport'),
      since: text('since'),
      company_id: number('company_id'),
      status: asText(params.status) || asText(summary.status) || 'completed',
      sku_codes: unlessOff('sku_codes'),
      include_credit_notes: unlessOff('include_credit_notes'),
      codes_from_internal_ref: unlessOff('codes_from_internal_ref'),
    },
  };
}

/** The row that a good test or a save makes of them. */
export function rowOf(
  { id, kind, saved, isUnfinished, url, credentials, options }: ConnectionSettings,
  company: Company,
): ConnectionRow {
  const { since, status, sku_codes, ...server } = options;
  const { apiKey, consumerKey, consumerSecret, token } = credentials;
  const summary: Fields =
    kind === 'woocommerce'
      ? { store_url: url, keys_received: Boolean(consumerKey && consumerSecret), status, sku_codes, since }
      : kind === 'json_local'
        ? { url, has_token: Boolean(token), since }
        : { url, ...server, has_api_key: Boolean(apiKey), since };
  // What was read of another system says nothing of this one.
  const own = saved?.id === id ? saved : undefined;
  const reached = own && isSameChoice(summary, own.summary) ? own : undefined;
  return {
    id,
    kind,
    company_id: company.id,
    status: isUnfinished ? 'needs_setup' : 'connected',
    summary,
    url,
    cursor: reached?.cursor ?? null,
    cursor_page: reached?.cursor_page ?? 0,
    last_sync_at: new Date().toISOString(),
    invoices_received: own?.invoices_received ?? 0,
  };
}

/** What decides which invoices are asked for; a user's own company counts where none is named. */
const CHOICE = ['since', 'db', 'user', 'company_id', 'status', 'include_credit_notes'];

/**
 * Another choice means invoices that were never asked for, so reading begins anew; those that are here already
 * stay as they are.
 */
export function isSameChoice(summary: Fields, former: Fields): boolean {
  return CHOICE.every((name) => asText(summary[name]) === asText(former[name]));
}
