import { KEY_TOKEN } from '../core/account/account-record';
import { getDeviceId } from '../core/account/device-id';
import { askAsAccount } from '../core/account/server';
import type { Incoming } from '../shared/messages';
import { type Fields, fieldsOf, isFields, textOf } from '../shared/records';
import { awakeDuring } from '../shared/stay-awake';
import { storedRecord } from '../shared/storage';
import { asText } from '../shared/text';
import type { CloudAnswer } from './messages';

const TIMEOUT_MS = 120_000;
/** A snapshot of years has several megabytes, and how many is known only once it is here. */
const PULL_TIMEOUT_MS = 10 * 60_000;
/** What the slowest line sends. */
const BYTES_PER_MS = 5;

/** Asks the account server's store of snapshots; only the worker has the account's token. */
export async function callVaultBackupCloud(message: Incoming<'vault-backup-cloud'>): Promise<CloudAnswer> {
  const token = await storedRecord(KEY_TOKEN);
  if (!token) return { ok: false, error: 'NOT_LINKED' };
  const { op, payload } = fieldsOf(message);
  const request = { ...fieldsOf(payload), device_id: await getDeviceId(), op: asText(op) || 'list' };
  const answer = await awakeDuring(
    askAsAccount('vault-backup.php', token, request, {
      timeoutMs: timeoutFor(request),
      headers: { Accept: 'application/json' },
    }),
  );
  if ('network' in answer) return { ok: false, error: 'CLOUD_UNREACHABLE', message: answer.detail };
  const { status, body } = answer;
  if (status < 200 || status > 299) return { ok: false, error: `HTTP_${status}`, ...fieldsOf(body) };
  return isFields(body) ? { ok: false, ...body } : { ok: true };
}

function timeoutFor({ op, envelope }: Fields): number {
  if (op === 'pull') return PULL_TIMEOUT_MS;
  return TIMEOUT_MS + Math.ceil(textOf(fieldsOf(envelope).ciphertext).length / BYTES_PER_MS);
}
