import type { Failure } from '../../shared/messages';
import { platform } from '../../shared/platform';
import { type Fields, fieldsOf, isFields, numberOf, textOf } from '../../shared/records';
import { ACCOUNT_SERVER } from '../../shared/settings';
import { storedRecord } from '../../shared/storage';
import { cut } from '../../shared/text';
import { KEY_TOKEN } from './account-record';
import { apiCall, type ServerAnswer } from './server';

/** Something that went wrong, told without personal data: no names, tax ids, e-mails or documents. */
export interface DiagEvent {
  event_type?: string;
  error_code?: string;
  http_status?: number;
  detail?: string;
  counts?: Record<string, number>;
  schema_keys?: string[];
}

export type DiagReply = ServerAnswer | Failure | { ok: false };

/** Posts an event while an account is linked; resolves the server's answer as it came. */
export async function sendDiagLog(event: unknown): Promise<DiagReply> {
  if (!isFields(event)) return { ok: false };
  try {
    const token = await storedRecord(KEY_TOKEN);
    if (!token) return { ok: false, error: 'NOT_LINKED' };
    return await apiCall('diag-log.php', token, diagRequest(event));
  } catch {
    return { ok: false };
  }
}

/** Only the known fields leave the device, each within its bounds. */
function diagRequest(event: Fields): Fields {
  return {
    product: ACCOUNT_SERVER.productCode,
    ext_version: platform.runtime.getManifest().version,
    event_type: cut(textOf(event.event_type), 64) || 'client_error',
    error_code: cut(textOf(event.error_code), 64),
    http_status: numberOf(Number(event.http_status)) ?? 0,
    detail: cut(textOf(event.detail), 240),
    counts: fieldsOf(event.counts),
    schema_keys: Array.isArray(event.schema_keys) ? event.schema_keys.slice(0, 40) : [],
  };
}
