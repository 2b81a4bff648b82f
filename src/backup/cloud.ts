import { fieldsOf, isFields, listOf, textOf } from '../shared/records';
import { send } from '../shared/send';
import type { VaultSnapshot } from './envelope/snapshot';
import { noteListed, noteUnlisted } from './listed';
import type { CloudAnswer, CloudRequest, CloudSnapshot } from './messages';
import { markOnServer, snapshotHeads } from './timeline';

/** The account server's snapshots, by way of the worker, which alone has the account's token. */

/** Without the server nothing leaves for the portal either, and its list may come yet. */
const UNANSWERED = ['NOT_LINKED', 'NO_RESPONSE', 'CLOUD_UNREACHABLE'];

export async function sendCloud(request: CloudRequest): Promise<CloudAnswer> {
  return (await send('vault-backup-cloud', request)) ?? { ok: false, error: 'NO_RESPONSE' };
}

/** Null once the server has the snapshot, else why not. */
export async function pushSnapshot(envelope: VaultSnapshot): Promise<string | null> {
  const { snapshotId: snapshot_id, envelopeSha256: envelope_sha256 = '', counts } = envelope;
  const answer = await sendCloud({
    op: 'push',
    payload: { snapshot_id, envelope, envelope_sha256, counts },
  });
  return answer.ok ? null : answer.error || answer.message || 'CLOUD_PUSH_FAILED';
}

/** The newest first; rejects with the reason when they can't be listed. */
export async function cloudSnapshots(): Promise<CloudSnapshot[]> {
  // As they were before the question: what is sent meanwhile the answer may not know.
  const marked = await snapshotHeads();
  const { ok, error, snapshots } = await sendCloud({ op: 'list' });
  if (!ok) {
    if (!UNANSWERED.includes(error ?? '')) await noteUnlisted().catch(() => undefined);
    throw new Error(error ?? '');
  }
  const listed = listOf(snapshots)
    .filter(isFields)
    .filter(({ snapshot_id }) => snapshot_id) as unknown as CloudSnapshot[];
  const ids = new Set(listed.map(({ snapshot_id }) => snapshot_id));
  await markOnServer(marked, (id) => ids.has(id));
  await noteListed(listed).catch(() => undefined);
  return listed;
}

export async function pullSnapshot(snapshot_id: string, failure = 'PULL_FAILED'): Promise<VaultSnapshot> {
  const { ok, error, envelope } = await sendCloud({ op: 'pull', payload: { snapshot_id } });
  if (!ok || !isFields(envelope)) throw new Error(error || failure);
  // The id is under the MAC: whatever opens under another one is not what was asked for.
  if (textOf(fieldsOf(envelope).snapshotId) !== snapshot_id) throw new Error('INVALID_BACKUP_ENVELOPE');
  return envelope as unknown as VaultSnapshot;
}
