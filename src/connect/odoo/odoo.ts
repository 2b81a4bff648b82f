import type { ConnectorCredentials } from '../../localfirst/connector-secrets';
import { type Fields, isFields } from '../../shared/records';
import { asText } from '../../shared/text';
import type { ConnectedSystem, Probe, SystemAccess } from '../pull/connected-system';
import { pollOdoo } from './poll-odoo';
import { probeFields } from './probe';
import type { OdooConfig } from './rpc';

export const odoo: ConnectedSystem = {
  source: 'odoo',
  pollFailure: 'ODOO_POLL_FAILED',
  // A user's own company counts where none is named.
  choices: ['since', 'db', 'user', 'company_id', 'include_credit_notes'],
  missingKeys: ({ apiKey }) => (apiKey ? '' : 'API_KEY_REQUIRED'),
  summaryOf,
  placeOf: (_, { db }) => `/${asText(db)}`,
  probe,
  pull: pollOdoo,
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
  const info = { fields: Object.keys(fields).length };
  return { ok: true, info, learned: { uid: config._resolvedUid ?? 0 } };
}
