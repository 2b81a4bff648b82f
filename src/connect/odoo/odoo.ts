import type { ConnectorCredentials } from '../../localfirst/connector-secrets';
import { type Fields, isFields } from '../../shared/records';
import { asText } from '../../shared/text';
import type { ConnectionRow } from '../connections/records';
import type { ConnectedSystem, Destination, Probe, SystemAccess } from '../pull/connected-system';
import { odooSecond } from '../pull/odoo-paging';
import { documentOf, isBefore, withoutOwnCodes } from '../pull/wanted';
import { mainCompany } from './main-company';
import { keyStart } from './map-move';
import { probeFields } from './probe';
import { pullInvoices } from './pull-invoices';
import type { OdooConfig } from './rpc';
import { stillPosted } from './still-posted';

export const odoo: ConnectedSystem = {
  source: 'odoo',
  pollFailure: 'ODOO_POLL_FAILED',
  // A user's own company counts where none is named.
  choices: ['since', 'db', 'user', 'company_id', 'include_credit_notes'],
  missingKeys: ({ apiKey }) => (apiKey ? '' : 'API_KEY_REQUIRED'),
  summaryOf,
  placeOf: (_, { db }) => `/${asText(db)}`,
  probe,
  pull,
};

function summaryOf(given: Fields, former: Fields, { apiKey }: ConnectorCredentials): Fields {
  const { url, db, user, uid, transport, company_id, since } = given;
  // Odoo's number for a user holds for that user on that server alone.
  const isSameLogin = ['url', 'db', 'user'].every((name) => asText(given[name]) === asText(former[name]));
  return {
    url,
    db: asText(db),
    user: asText(user),
    uid: isSameLogin || uid !== former.uid ? Number(uid) || 0 : 0,
    transport: asText(transport),
    company_id: Number(company_id) || 0,
    include_credit_notes: given.include_credit_notes !== false,
    codes_from_internal_ref: given.codes_from_internal_ref !== false,
    has_api_key: Boolean(apiKey),
    since: asText(since),
  };
}

async function probe({ url, summary, credentials: { apiKey } }: SystemAccess): Promise<Probe> {
  const { db, user, uid, transport } = summary;
  const config: OdooConfig = { url, db, user, uid, apiKey, transport };
  const fields = await probeFields(config);
  if (!isFields(fields)) return { ok: false, error: 'ODOO_PROBE_EMPTY' };
  return { ok: true, info: { fields: Object.keys(fields).length }, learned: learned(config._resolvedUid) };
}

/** Fifty invoices each; what is left over comes at the next poll. */
const PAGES = 5;

async function pull(row: ConnectionRow, { apiKey }: ConnectorCredentials, queue: Destination) {
  const { db, user, uid, transport, company_id, include_credit_notes, codes_from_internal_ref, since } =
    row.summary;
  const login = { url: row.url, db, user, uid, transport, apiKey };
  const config = { ...login, companyId: company_id || (await mainCompany(login)), connId: row.id };
  const atStake = movesAmong(queue.atStake(), row);
  // Before the reading, which then brings whatever has changed of those that are posted again.
  const answered = await stillPosted(config, [...atStake.keys()]);
  if (!answered.ok) return answered;
  const those = (isPosted: boolean) =>
    [...atStake].filter(([move]) => answered.posted.has(move) === isPosted).map(([, id]) => id);
  let isUpToDate = false;
  let cursor = row.cursor;
  let found = Number(uid) || 0;
  for (let page = 1; page <= PAGES; page++) {
    const answer = await pullInvoices({ ...config, uid: found }, { since: cursor || since });
    if (!answer.ok && page === 1) return answer;
    if (!answer.ok) break;
    const wanted = answer.items
      .filter((item) => include_credit_notes !== false || documentOf(item).documentType !== 'c')
      .filter((item) => !isBefore(since, documentOf(item).dateTimeIssued));
    await queue.take(codes_from_internal_ref === false ? wanted.map(withoutOwnCodes) : wanted);
    cursor = answer.more ? answer.cursor : aMinuteBefore(answer.cursor);
    found = answer.uid || found;
    isUpToDate = !answer.more;
    if (isUpToDate) break;
  }
  await queue.heed({ withdrawn: those(false), standing: isUpToDate ? those(true) : [] });
  return { ok: true as const, cursor, learned: learned(found) };
}

/** The connection's own invoices out of these, by Odoo's ids. */
function movesAmong(ids: readonly string[], { id: connId }: ConnectionRow): ReadonlyMap<number, string> {
  const start = keyStart(connId);
  const own = ids
    .filter((id) => id.startsWith(start))
    .map((id) => [Number(id.slice(start.length)), id] as const);
  return new Map(own.filter(([move]) => move > 0));
}

function learned(uid: number | undefined): Fields {
  return uid ? { uid } : {};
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
