import { type Fields, fieldsOf, numberOf, textOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { askOutside, type Fetch } from '../pull/ask-outside';

export interface OdooConfig {
  url?: unknown;
  db?: unknown;
  user?: unknown;
  apiKey?: unknown;
  uid?: unknown;
  /** "json2" for Odoo's newer interface; anything else means JSON-RPC. */
  transport?: unknown;
  /** One or several; 0 or none for all of the server. */
  companyId?: unknown;
  company_id?: unknown;
  connId?: unknown;
  /** The user id that a probe found. */
  _resolvedUid?: number;
}

/** One call of a model's method; rejects with Odoo's own words. */
export type OdooCall = (
  model: string,
  method: string,
  positional: readonly unknown[],
  named: Fields,
) => Promise<unknown>;

export interface OdooLogin {
  /** Odoo's number for the owner's user; 0 where it isn't needed. */
  uid: number;
  call: OdooCall;
}

/** The owner's user has no right to read this. */
class Forbidden extends Error {}

/** For `catch`: another value in place of what the user may not read. */
export function ifForbidden<Value>(instead: Value) {
  return (failure: unknown): Value => {
    if (failure instanceof Forbidden) return instead;
    throw failure;
  };
}

/** Stands in for a user id that Odoo would not tell; the call that follows then reports what is wrong. */
const ADMINISTRATOR = 2;

export function usesJson2({ transport }: OdooConfig): boolean {
  return transport === 'json2';
}

export function odooCall(config: OdooConfig, uid: number, fetchFn?: Fetch): OdooCall {
  return usesJson2(config)
    ? (model, method, [domain], named) =>
        json2(config, model, method, { ...(domain !== undefined && { domain }), ...named }, fetchFn)
    : (model, method, positional, named) => {
        const { db, apiKey } = config;
        const args = [db, uid, apiKey, model, method, positional, named];
        return jsonRpc(config, { service: 'object', method: 'execute_kw', args }, fetchFn);
      };
}

export async function logIn(config: OdooConfig, fetchFn?: Fetch): Promise<OdooLogin> {
  const uid = usesJson2(config) ? (numberOf(config.uid) ?? 0) : await resolveUid(config, fetchFn);
  return { uid, call: odooCall(config, uid, fetchFn) };
}

export async function resolveUid(config: OdooConfig, fetchFn?: Fetch): Promise<number> {
  const known = numberOf(config.uid) ?? 0;
  if (known > 0) return known;
  const { url, db, user, apiKey } = config;
  if (usesJson2(config) || !url || !db || !user || !apiKey) return ADMINISTRATOR;
  const answer = await askRpc(
    config,
    { service: 'common', method: 'authenticate', args: [db, user, apiKey, {}] },
    fetchFn,
  ).catch(() => null);
  if (answer?.result === false || (answer?.error && !messageOf(answer.error))) throw new Error('AUTH_FAILED');
  const uid = numberOf(answer?.result) ?? 0;
  return uid > 0 ? uid : ADMINISTRATOR;
}

async function jsonRpc(config: OdooConfig, params: Fields, fetchFn?: Fetch): Promise<unknown> {
  const { error, result } = await askRpc(config, params, fetchFn);
  const { name } = fieldsOf(fieldsOf(error).data);
  if (name === 'odoo.exceptions.AccessError') throw new Forbidden(messageOf(error));
  if (error) throw new Error(messageOf(error) || 'ODOO_RPC_ERROR');
  return result;
}

async function askRpc({ url }: OdooConfig, params: Fields, fetchFn?: Fetch): Promise<Fields> {
  const response = await askOutside(
    `${originOf(url)}/jsonrpc`,
    {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ jsonrpc: '2.0', method: 'call', params, id: 1 }),
    },
    fetchFn,
  );
  // Errors come with status 200, and pages of a proxy in front with any: only the text tells.
  return fieldsOf(await response.json());
}

async function json2(
  { url, apiKey }: OdooConfig,
  model: string,
  method: string,
  payload: Fields,
  fetchFn?: Fetch,
): Promise<unknown> {
  const response = await askOutside(
    `${originOf(url)}/json/2/${encodeURIComponent(model)}/${encodeURIComponent(method)}`,
    {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${asText(apiKey)}` },
      body: JSON.stringify(payload),
    },
    fetchFn,
  );
  if (response.status === 403) throw new Forbidden('ODOO_JSON2_403');
  if (!response.ok) throw new Error(`ODOO_JSON2_${response.status}`);
  return response.json();
}

function messageOf(error: unknown): string {
  const { data, message } = fieldsOf(error);
  return textOf(fieldsOf(data).message) || textOf(message);
}

function originOf(url: unknown): string {
  const origin = URL.parse(asText(url).trim())?.origin;
  if (!origin) throw new Error('URL_INVALID');
  return origin;
}
