import type { Failure } from '../../shared/messages';
import { type Fields, isFields } from '../../shared/records';
import { pollFeed } from '../feed/poll-feed';
import { probeFields } from '../odoo/probe';
import type { OdooConfig } from '../odoo/rpc';
import { pullOrdersPage } from '../woocommerce/orders';
import { missingCredentials } from './credentials';
import type { ConnectionSettings } from './settings';

/** What a test found out about the system, beside that it answers. */
type Probe = { ok: true; info: Fields } | Failure;

/** Asks the system for a little with the given settings. */
export async function probe(settings: ConnectionSettings): Promise<Probe> {
  const missing = missingCredentials(settings.kind, settings.credentials);
  if (missing) return { ok: false, error: missing };
  try {
    if (settings.kind === 'odoo') return await probeOdoo(settings);
    if (settings.kind === 'woocommerce') return await probeWoo(settings);
    if (settings.kind === 'json_local') return await probeFeed(settings);
    return { ok: true, info: {} };
  } catch (failure) {
    return { ok: false, error: (failure instanceof Error && failure.message) || 'PROBE_FAILED' };
  }
}

async function probeOdoo({ url, credentials: { apiKey }, options }: ConnectionSettings): Promise<Probe> {
  const { db, user, uid, transport } = options;
  const config: OdooConfig = { url, db, user, uid, apiKey, transport };
  const fields = await probeFields(config);
  if (!isFields(fields)) return { ok: false, error: 'ODOO_PROBE_EMPTY' };
  options.uid = config._resolvedUid || uid;
  return { ok: true, info: { fields: Object.keys(fields).length } };
}

async function probeWoo({ url, credentials, options }: ConnectionSettings): Promise<Probe> {
  const { consumerKey, consumerSecret } = credentials;
  const config = { url, consumerKey, consumerSecret, status: options.status };
  const page = await pullOrdersPage(config, { perPage: 5 });
  return page.ok ? { ok: true, info: {} } : page;
}

async function probeFeed({ url, credentials }: ConnectionSettings): Promise<Probe> {
  const answer = await pollFeed({ url, token: credentials.token });
  return answer.ok ? { ok: true, info: { items: answer.items.length } } : answer;
}
