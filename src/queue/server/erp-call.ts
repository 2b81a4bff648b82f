import { KEY_TOKEN } from '../../core/account/account-record';
import { getDeviceId } from '../../core/account/device-id';
import { askAsAccount, type ServerReply, serverFailure } from '../../core/account/server';
import type { Failure } from '../../shared/messages';
import { queryString } from '../../shared/query-string';
import { type Fields, fieldsOf, isFields, textOf } from '../../shared/records';
import { ACCOUNT_SERVER } from '../../shared/settings';
import { storedRecord } from '../../shared/storage';

export type ErpResult = { ok: true; status: number; body: Fields } | ErpFailure;

/** With `network` no answer arrived; without a status nothing of the answer was read. */
export interface ErpFailure extends Failure {
  status?: number;
  /** Null when the answer was no record. */
  body?: Fields | null;
  network?: true;
}

export type AskErp = (method: 'GET' | 'POST', fields?: Fields) => Promise<ErpResult>;

/**
 * One operation of the account server's queue, for the linked account unless another is named; a GET's fields
 * go into its address. Never rejects.
 */
export async function erpCall(
  method: 'GET' | 'POST',
  fields: Fields = {},
  ofAccount?: string,
): Promise<ErpResult> {
  try {
    const token = ofAccount ?? (await storedRecord(KEY_TOKEN));
    if (!token) return { ok: false, error: 'NOT_LINKED' };
    const given = { ...fields, device_id: await getDeviceId() };
    const answer =
      method === 'GET'
        ? await askAsAccount(`${ACCOUNT_SERVER.invoicesPath}?${queryString(given)}`, token)
        : await askAsAccount(ACCOUNT_SERVER.invoicesPath, token, given);
    if ('network' in answer) return { ok: false, error: 'SERVER_UNREACHABLE', network: true };
    return (await serverFailure(answer, token)) ?? resultOf(answer);
  } catch {
    return { ok: false, error: 'INTERNAL' };
  }
}

function resultOf({ status, body }: ServerReply): ErpResult {
  if (status >= 200 && status < 300 && isFields(body) && body.ok !== false) return { ok: true, status, body };
  const { error, reason } = fieldsOf(body);
  return {
    ok: false,
    error: textOf(error) || textOf(reason) || `HTTP_${status}`,
    status,
    body: isFields(body) ? body : null,
  };
}
