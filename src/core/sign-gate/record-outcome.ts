import { localArea, storageSet, storedRecord } from '../../shared/storage';
import { setBadge } from '../badge';
import { dropArmedPin } from './armed-pin';
import { type DigestEntry, KEY_DIGESTS, pruneDigests } from './digest-table';
import { gateChain } from './gate-chain';
import { KEY_HALTED } from './halt';
import { type End, openDigests, unstoredEnds } from './open-ends';
import type { Outcome } from './outcome';
import type { Signatures } from './sign-reply';

/** Soon enough for the browser not to stop the worker, whose memory alone holds the end until then. */
const STORE_AGAIN_MS = 5000;

/**
 * The one place where a request's end changes the gate's records. Called by tasks of the gate chain.
 * Never fails: the sender has to learn of a signature that exists, or of the tries that are left.
 */
export async function recordOutcome(
  digests: readonly string[],
  { marks, halt, signatures }: Omit<Outcome, 'reply'>,
): Promise<void> {
  // First of all: whatever fails from here on, no PIN is left for a token that has just refused one.
  if (halt) await dropArmedPin();
  unstoredEnds.push({ digests, marks, signatures, ...(halt && { halt: { ...halt, at: Date.now() } }) });
  await storeEnds();
  if (halt) await setBadge(true);
}

async function storeEnds(): Promise<void> {
  try {
    for (let end = unstoredEnds[0]; end; end = unstoredEnds[0]) {
      const { digests, signatures = {} } = end;
      // When there is no room for the signatures, it still has to stand that the digests are signed.
      await store(end, signatures).catch(() => store(end, {}));
      for (const digest of digests) openDigests.delete(digest);
      unstoredEnds.shift();
    }
  } catch (failure) {
    console.error('The end of a sign request could not be stored yet.', failure);
    setTimeout(() => void gateChain(storeEnds), STORE_AGAIN_MS);
  }
}

/** Marks and halt are one write: a worker that dies here leaves both or neither. */
async function store({ digests, marks, halt }: End, signatures: Signatures): Promise<void> {
  const now = Date.now();
  const table = pruneDigests(await storedRecord(KEY_DIGESTS), now);
  for (const digest of digests) {
    const cms = signatures[digest];
    if (marks === 'free') delete table[digest];
    else table[digest] = { state: marks, at: now, ...(cms && { cms }) } satisfies DigestEntry;
  }
  await storageSet(localArea(), { [KEY_DIGESTS]: table, ...(halt && { [KEY_HALTED]: halt }) });
}
