import { type DigestEntry, type DigestTable, isInFlight } from './digest-table';
import { openDigests } from './open-ends';
import type { Signatures } from './sign-reply';

/** What the digest table says of a request, see `docs/sign-gate.md`. */
export type Verdict =
  /** One digest alone decides; nothing changes. */
  | { is: 'refused'; error: 'DUPLICATE' | 'IN_FLIGHT' | 'OUTCOME_UNKNOWN' }
  /** Earlier requests of these digests ended without anyone knowing how. */
  | { is: 'lost'; digests: string[] }
  /** Every digest was signed before. */
  | { is: 'known'; known: Signatures }
  /** `fresh` are to be signed, each once. */
  | { is: 'free'; fresh: string[]; known: Signatures };

type Standing = 'fresh' | 'known' | 'lost' | 'DUPLICATE' | 'IN_FLIGHT' | 'OUTCOME_UNKNOWN';

/** `redo`: digests whose stored signature doesn't count. */
export function classify(
  digests: readonly string[],
  redo: readonly string[],
  table: DigestTable,
  now: number,
): Verdict {
  const fresh: string[] = [];
  const lost: string[] = [];
  const known: Record<string, string> = {};
  for (const digest of new Set(digests)) {
    const entry = table[digest];
    const standing = openDigests.has(digest) ? 'IN_FLIGHT' : standingOf(entry, redo.includes(digest), now);
    if (standing === 'fresh') fresh.push(digest);
    else if (standing === 'lost') lost.push(digest);
    else if (standing === 'known') known[digest] = entry!.cms!;
    else return { is: 'refused', error: standing };
  }
  if (lost.length > 0) return { is: 'lost', digests: lost };
  return fresh.length > 0 ? { is: 'free', fresh, known } : { is: 'known', known };
}

function standingOf(entry: DigestEntry | undefined, redo: boolean, now: number): Standing {
  if (!entry) return 'fresh';
  if (entry.state === 'unknown') return 'OUTCOME_UNKNOWN';
  if (entry.state === 'in_flight') return isInFlight(entry, now) ? 'IN_FLIGHT' : 'lost';
  if (redo) return 'fresh';
  return entry.cms ? 'known' : 'DUPLICATE';
}
