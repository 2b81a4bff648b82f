import { localArea, storageSet, storedRecord } from '../../shared/storage';
import { setBadge } from '../badge';
import { dropArmedPin } from './armed-pin';
import { type DigestEntry, KEY_DIGESTS, pruneDigests } from './digest-table';
import { KEY_HALTED } from './halt';
import type { Outcome } from './outcome';
import type { Signatures } from './sign-reply';

/**
 * The one place where a request's end changes the gate's records. Called by tasks of the gate chain.
 * Never fails: the sender has to learn of a signature that exists, or of the tries that are left.
 */
export async function recordOutcome(
  digests: readonly string[],
  { marks, halt, signatures = {} }: Omit<Outcome, 'reply'>,
  markedAt?: number,
): Promise<void> {
  // Marks and halt are one write: a worker that dies here leaves both or neither.
  const write = async (kept: Signatures) => {
    const now = Date.now();
    const table = pruneDigests(await storedRecord(KEY_DIGESTS), now);
    for (const digest of digests) {
      const entry = entryAfter(table[digest], marks, now, markedAt);
      if (entry) table[digest] = kept[digest] ? { ...entry, cms: kept[digest] } : entry;
      else delete table[digest];
    }
    await storageSet(localArea(), {
      [KEY_DIGESTS]: table,
      ...(halt && { [KEY_HALTED]: { ...halt, at: now } }),
    });
  };

  // First of all: whatever fails from here on, no PIN is left for a token that has just refused one.
  if (halt) await dropArmedPin();
  try {
    // When there is no room for the signatures, it still has to stand that the digests are signed.
    await write(signatures).catch(() => write({}));
  } catch (failure) {
    // The digests stay in flight, and halt signing when they are asked for later on.
    console.error('The end of a sign request could not be stored.', failure);
  }
  if (halt) await setBadge(true);
}

/**
 * A request that ends late, after the computer slept, may find its digest in another request's hands.
 * It then frees nothing, and a signature that exists is never forgotten.
 */
function entryAfter(
  entry: DigestEntry | undefined,
  marks: Outcome['marks'],
  now: number,
  markedAt?: number,
): DigestEntry | undefined {
  if (marks === 'signed') return { state: 'signed', at: now };
  if (marks === 'unknown') return entry?.state === 'signed' ? entry : { state: 'unknown', at: now };
  const isOwnMark = entry?.state === 'in_flight' && entry.at === markedAt;
  return isOwnMark ? undefined : entry;
}
