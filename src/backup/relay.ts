import { KEY_TOKEN } from '../core/account/account-record';
import { getDeviceId } from '../core/account/device-id';
import { askAsAccount } from '../core/account/server';
import type { Incoming } from '../shared/messages';
import { fieldsOf, isFields } from '../shared/records';
import { storedRecord } from '../shared/storage';
import { asText } from '../shared/text';
import type { CloudAnswer } from './messages';

/** A snapshot of years has several megabytes. */
const TIMEOUT_MS = 120_000;

/** Asks the account server's store of snapshots; only the worker has the account's token. */
export async function callVaultBackupCloud(message: Incoming<'vault-backup-cloud'>): Promise<CloudAnswer> {
  const token = await storedRecord(KEY_TOKEN);
  if (!token) return { ok: false, error: 'NOT_LINKED' };
  const { op, payload } = fieldsOf(message);
  const request = { ...fieldsOf(payload), device_id: await getDeviceId(), op: asText(op) || 'list' };
  const answer = await askAsAccount('vault-backup.php', token, request, {
    timeoutMs: TIMEOUT_MS,
    headers: { Accept: 'application/json' },
  });
  if ('network' in answer) return { ok: false, error: 'CLOUD_UNREACHABLE', message: answer.detail };
  const { status, body } = answer;
  if (status < 200 || status > 299) return { ok: false, error: `HTTP_${status}`, ...fieldsOf(body) };
  return isFields(body) ? { ok: false, ...body } : { ok: true };
}
