import type { Company } from '../../company/company';
import { type ConnectorCredentials, NO_CREDENTIALS } from '../../localfirst/connector-secrets';
import type { Failure } from '../../shared/messages';
import { type Fields, fieldsOf } from '../../shared/records';
import { storedRecord } from '../../shared/storage';
import { asText } from '../../shared/text';
import type { SystemAccess } from '../pull/connected-system';
import { CONNECTED_SYSTEMS, kindNamed } from './connected-systems';
import { originOf, storedCredentials } from './credentials';
import { type ConnectionKind, type ConnectionRow, KEY_CONNECT_CONNS } from './records';
import { rowsOf } from './rows';
import { sourceId } from './source-ids';

/** A connection as the owner wants it: what he gave, and for the rest what is stored. */
export interface ConnectionSettings extends SystemAccess {
  ok: true;
  id: string;
  kind: ConnectionKind;
  saved: ConnectionRow | undefined;
  /** The owner has yet to choose which invoices he wants. */
  isUnfinished: boolean;
}

/** `keysOf` gives the credentials that are stored; null where none may be kept. */
export async function resolveSettings(
  params: Fields,
  company: Company,
  keysOf: (
    ...saved: Parameters<typeof storedCredentials>
  ) => Promise<ConnectorCredentials | null> = storedCredentials,
): Promise<ConnectionSettings | Failure> {
  const rows = rowsOf(await storedRecord(KEY_CONNECT_CONNS), company);
  const byId = rows.find(({ id }) => id === params.id);
  const given = asText(params.kind) || byId?.kind;
  const kind = kindNamed(given || 'odoo');
  if (!kind) return { ok: false, error: 'UNKNOWN_KIND' };
  const saved = byId ?? rows.find((row) => row.kind === kind);
  const former = fieldsOf(saved?.summary);
  const url =
    [params.store_url, params.url, saved?.url, former.store_url, former.url]
      .map(asText)
      .find(Boolean)
      ?.trim() ?? '';
  const stored = await keysOf(company, kind, url, saved);
  const credentials = stored ? { ...givenKeys(params, stored), origin: originOf(url) } : NO_CREDENTIALS;
  const summary = CONNECTED_SYSTEMS[kind].summaryOf({ ...former, ...params, url }, former, credentials);
  return {
    ok: true,
    id: await sourceId({ kind, url, summary }, rows, company),
    kind,
    saved,
    isUnfinished: params.unfinished === true && saved?.status !== 'connected',
    url,
    credentials,
    summary,
  };
}

function givenKeys(params: Fields, stored: ConnectorCredentials) {
  return {
    apiKey: asText(params.api_key) || asText(params.apiKey) || stored.apiKey,
    consumerKey: asText(params.consumer_key) || asText(params.consumerKey) || stored.consumerKey,
    consumerSecret: asText(params.consumer_secret) || asText(params.consumerSecret) || stored.consumerSecret,
    token: asText(params.token) || asText(params.bearer_token) || stored.token,
  };
}

/** The row that a good test or a save makes of them. */
export function rowOf(
  { id, kind, saved, isUnfinished, url, summary }: ConnectionSettings,
  company: Company,
): ConnectionRow {
  // What was read of another system says nothing of this one.
  const own = saved?.id === id ? saved : undefined;
  const reached = own && isSameChoice(kind, summary, own.summary) ? own : undefined;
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

/**
 * Another choice means invoices that were never asked for, so reading begins anew; those that are here already
 * stay as they are.
 */
export function isSameChoice(kind: ConnectionKind, summary: Fields, former: Fields): boolean {
  return CONNECTED_SYSTEMS[kind].choices.every((name) => asText(summary[name]) === asText(former[name]));
}
