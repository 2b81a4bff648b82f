import type { Failure } from '../../shared/messages';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import type { Fetch } from '../pull/ask-outside';
import { type OdooConfig, odooCall, resolveUid, usesJson2 } from './rpc';

/** Proves that a connection works: the fields of an invoice by name. Rejects with what is wrong. */
export async function probeFields(config: OdooConfig, fetchFn?: Fetch): Promise<unknown> {
  let uid = 0;
  if (!usesJson2(config)) {
    uid = await resolveUid(config, fetchFn);
    config._resolvedUid = uid;
  }
  return odooCall(config, uid, fetchFn)('account.move', 'fields_get', [], { attributes: ['type', 'string'] });
}

/** A server with several companies needs to be told whose invoices are meant. */
export function detectMultiCompany(
  companies: unknown,
  config: unknown,
): { ok: true; company_id: number | null } | (Failure & { companies: readonly unknown[] }) {
  const { company_id } = fieldsOf(config) as Fields;
  const given =
    company_id === undefined || String(company_id ?? '').trim() === '' ? null : Number(company_id);
  if (listOf(companies).length > 1 && !(given && given > 0))
    return { ok: false, error: 'COMPANY_ID_REQUIRED', companies: listOf(companies) };
  return { ok: true, company_id: given };
}
