import { fieldsOf, numberOf, textOf } from '../../shared/records';
import { localArea, storageGet, storageRemove, storageSet } from '../../shared/storage';
import { KEY_TOKEN, KEY_VERIFY } from './account-record';
import { serializeAccount } from './serialize-account';
import { removeLink } from './unlink';

/** The server's own words for a dead token; any other refusal may come from something in between. */
const DEAD_TOKEN: readonly string[] = ['EXPIRED_SYNC_TOKEN', 'INVALID_BEARER'];
const UNLINK_MIN_GAP_MS = 60_000;

/**
 * Takes one 401 into account. Only two dead-token answers at least a minute apart, with no accepted
 * answer between them, end the link; resolves true when this one did.
 */
export function authRejected(answer: { body: unknown }, token: string): Promise<boolean> {
  const now = Date.now();
  const dead = DEAD_TOKEN.includes(textOf(fieldsOf(answer.body).error));
  return serializeAccount(async () => {
    const stored = await storageGet(localArea(), [KEY_TOKEN, KEY_VERIFY]);
    // The refused link is gone or has been replaced: the answer says nothing about the present one.
    if (stored[KEY_TOKEN] !== token) return false;
    const { strikes, at } = fieldsOf(stored[KEY_VERIFY]);
    const lastAt = (numberOf(strikes) ?? 0) >= 1 ? (numberOf(at) ?? 0) : 0;
    // After the clock was set back the count starts anew: it would wait for the old time to come round.
    const struckAt = lastAt <= now ? lastAt : 0;
    if (dead && struckAt > 0 && now - struckAt >= UNLINK_MIN_GAP_MS) {
      await removeLink('LINK_ENDED');
      return true;
    }
    if (dead && struckAt <= 0) await storageSet(localArea(), { [KEY_VERIFY]: { strikes: 1, at: now } });
    else if (!(KEY_VERIFY in stored))
      await storageSet(localArea(), { [KEY_VERIFY]: { strikes: 0, at: now } });
    return false;
  });
}

/** The server took this token: refusals so far no longer count. Never rejects. */
export async function tokenAccepted(token: string): Promise<void> {
  await serializeAccount(async () => {
    const stored = await storageGet(localArea(), [KEY_TOKEN, KEY_VERIFY]);
    if (stored[KEY_TOKEN] === token && KEY_VERIFY in stored) await storageRemove(localArea(), [KEY_VERIFY]);
  }).catch(() => undefined);
}
