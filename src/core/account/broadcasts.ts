import { platform } from '../../shared/platform';
import { type Fields, fieldsOf } from '../../shared/records';
import { ACCOUNT_SERVER } from '../../shared/settings';
import { localArea, storageSet } from '../../shared/storage';
import { isBroadcast, KEY_BROADCASTS } from './broadcasts-record';
import { askServer } from './server';

export type BroadcastsReply = { ok: true; count: number } | { ok: false };

const MAX_BROADCASTS = 10;

/** Reads the public messages, which need no linked account. */
export async function refreshPublicBroadcasts(): Promise<BroadcastsReply> {
  const query = new URLSearchParams({
    product: ACCOUNT_SERVER.productCode,
    ext_version: platform.runtime.getManifest().version,
  });
  const answer = await askServer(`status.php?${query}`);
  const body = 'status' in answer ? fieldsOf(answer.body) : {};
  if (!body.ok || !Array.isArray(body.broadcasts)) return { ok: false };
  try {
    await applyBroadcastsFromReply(body);
    return { ok: true, count: body.broadcasts.length };
  } catch {
    return { ok: false };
  }
}

/** Puts an answer's messages in place of the stored ones; an answer without a list leaves them. */
export async function applyBroadcastsFromReply({ broadcasts }: Fields): Promise<void> {
  if (!Array.isArray(broadcasts)) return;
  const items = broadcasts.filter(isBroadcast).slice(0, MAX_BROADCASTS);
  await storageSet(localArea(), { [KEY_BROADCASTS]: { items, fetched_at: Date.now() } });
}
