import { runnerGetQueueAdapter } from '../../queue/adapter';
import { extVersion } from '../../shared/ext-version';
import type { HeldClaim, OneTimeCall } from '../../submissions/records';
import { getRun, setRun } from '../../submissions/run-record';
import { RunStop } from '../../submissions/stop';
import { dropSubmissions, putSubmissions, type Submission } from '../../submissions/submitted';
import type { Claim, RunContext } from './context';

/** From here on a document may have reached the portal, whatever happens. */
export function recordPostings(
  run: RunContext,
  claims: readonly Claim[],
  call: OneTimeCall,
): Promise<Submission[]> {
  const at = Date.now();
  const documents = claims.map(({ internal_id, id, claim_token, deadCopies }) => ({
    internalId: internal_id,
    record: {
      state: 'posting' as const,
      ver: extVersion(),
      at,
      item_id: id,
      claim_token,
      reported: false,
      deadCopies,
      call,
    },
  }));
  return putSubmissions(documents, { rin: run.taxRin });
}

/** The claim under which a document was to be entered. */
export function claimOf({ record }: Submission): HeldClaim {
  return { id: record.item_id ?? '', claim_token: record.claim_token ?? '' };
}

/** The device's own queue learns of each document before it leaves; a refusal keeps all of them here. */
export async function announce(postings: readonly Submission[]): Promise<void> {
  const adapter = runnerGetQueueAdapter();
  if (!adapter) return;
  for (const claim of postings.map(claimOf)) {
    const answer = await adapter.posting(claim).catch((failure: unknown) => ({
      ok: false as const,
      error: failure instanceof Error ? failure.message : '',
    }));
    if (answer.ok) continue;
    await takeBack(postings);
    const code = answer.error || 'POSTING_FAILED';
    throw new RunStop('error', code, `تعذّر تثبيت حالة الإرسال قبل البوابة (${code}).`);
  }
}

/** Only where it is certain that the portal got nothing: the invoices may be entered again. */
export async function takeBack(postings: readonly Submission[]): Promise<void> {
  const adapter = runnerGetQueueAdapter();
  for (const claim of postings.map(claimOf)) if (isAnnounced(claim)) await adapter?.reapprove(claim);
  await forget(postings);
}

/** As above; the next look for claims takes them up at once, under those that they had. */
export async function enterAgain(postings: readonly Submission[]): Promise<void> {
  await takeBack(postings);
  const { held = [] } = await getRun();
  await setRun({ held: [...held, ...postings.map(claimOf)] });
}

/** Drops the records. One whose queue didn't hear of the outcome stays: without it no run would find the invoice. */
export function forget(postings: readonly Submission[]): Promise<void> {
  return dropSubmissions(postings.filter((posting) => !isAnnounced(claimOf(posting))));
}

const ANNOUNCED = ['posting', 'attention'];

/** The device's own queue still waits for what became of the invoice. */
function isAnnounced(claim: HeldClaim): boolean {
  const items = runnerGetQueueAdapter()?.items() ?? [];
  return items.some(({ id, status }) => id === claim.id && ANNOUNCED.includes(status));
}
