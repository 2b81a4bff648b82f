import { type Company, companyOf, isSameCompany } from '../company/company';
import { KEY_ACCOUNT, KEY_TOKEN } from '../core/account/account-record';
import { getDeviceId } from '../core/account/device-id';
import { askAsAccount } from '../core/account/server';
import { isRecent } from '../shared/recent';
import { type Fields, isFields } from '../shared/records';
import { localArea, storageGet } from '../shared/storage';

/** What the account server does for the devices of a company. It sees keyed hashes and encrypted records. */
export type StateOp =
  | 'doc_claim'
  | 'doc_posting'
  | 'doc_result'
  | 'doc_cancel'
  | 'doc_resolve'
  | 'doc_reapprove'
  | 'poll_lease'
  | 'sync'
  | 'device_key_put'
  | 'key_epoch'
  | 'key_put'
  | 'key_get'
  | 'handover_export'
  | 'purge_company_server_data';

/** The server's answer with its HTTP status; a success is one whose `ok` is true. */
export interface StateAnswer {
  ok?: unknown;
  error?: unknown;
  http?: unknown;
  [field: string]: unknown;
}

/** One encrypted entry; the server takes it when it holds exactly the version `base_ver`. */
export interface StateChange {
  scope: 'c';
  coll: string;
  key_h: string;
  blob: string;
  base_ver: number;
  cdk_ver: number;
}

/** So long a server that hangs is asked no more: each question would wait for its time-out. */
const SILENCE_MS = 30_000;

let silentAt = 0;

/** The server hangs, and no question reaches it. */
export function isServerSilent(): boolean {
  return isRecent(silentAt, SILENCE_MS);
}

/**
 * Asks in the name of the linked account; for a company that it is not the account of, nothing is asked.
 * Rejects only when this device's own records cannot be read.
 */
export async function postStateOp(
  op: StateOp,
  payload: Fields = {},
  company?: Company,
): Promise<StateAnswer> {
  const { [KEY_TOKEN]: token, [KEY_ACCOUNT]: account } = await storageGet(localArea(), [
    KEY_TOKEN,
    KEY_ACCOUNT,
  ]);
  const isOther = company && account && !isSameCompany(company, companyOf(account));
  if (!token || isOther) return { ok: false, error: 'NOT_LINKED' };
  if (isServerSilent()) return { ok: false, error: 'NETWORK_ERROR' };
  const answer = await askAsAccount('state.php', token, { ...payload, op, device_id: await getDeviceId() });
  if ('network' in answer) {
    if (answer.isTimeout) silentAt = Date.now();
    return { ok: false, error: 'NETWORK_ERROR' };
  }
  const { status, body } = answer;
  return isFields(body) ? { http: status, ...body } : { http: status, ok: status >= 200 && status <= 299 };
}
