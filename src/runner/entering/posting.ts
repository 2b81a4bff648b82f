import { runnerGetQueueAdapter } from '../../queue/adapter';
import { extVersion } from '../../shared/ext-version';
import { RunStop } from '../stop';
import { dropSubmissions, putSubmissions, type Submission } from '../submitted';
import type { Claim, RunContext } from './context';

/** A document on its way to the portal, with the record that says so. */
export interface Posting {
  claim: Claim;
  submission: Submission;
}

/** From here on a document may have reached the portal, whatever happens. */
export async function recordPostings(run: RunContext, claims: readonly Claim[]): Promise<Posting[]> {
  const at = Date.now();
  const documents = claims.map(({ internal_id, id, claim_token }) => ({
    internalId: internal_id,
    record: { state: 'posting' as const, ver: extVersion(), at, item_id: id, claim_token, reported: false },
  }));
  const submissions = await putSubmissions(documents, { rin: run.taxRin });
  return claims.map((claim, index) => ({ claim, submission: submissions[index]! }));
}

/** The device's own queue learns of each document before it leaves; a refusal keeps all of them here. */
export async function announce(postings: readonly Posting[]): Promise<void> {
  const adapter = runnerGetQueueAdapter();
  if (!adapter) return;
  for (const { claim } of postings) {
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
export async function takeBack(postings: readonly Posting[]): Promise<void> {
  await dropSubmissions(postings.map(({ submission }) => submission));
  const adapter = runnerGetQueueAdapter();
  if (!adapter) return;
  const statuses = new Map(adapter.items().map(({ id, status }) => [id, status]));
  for (const { claim } of postings) if (statuses.get(claim.id) === 'posting') await adapter.reapprove(claim);
}
