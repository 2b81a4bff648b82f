import { sellUnder } from '../../company/tax-numbers';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import { extVersion } from '../../shared/ext-version';
import type { HeldClaim, OneTimeCall } from '../../submissions/records';
import { getRun, setRun } from '../../submissions/run-record';
import { stopRun } from '../../submissions/stop';
import { dropSubmissions, putSubmissions, type Submission } from '../../submissions/submitted';
import { likenessOf } from '../portal/likeness';
import { claimStop } from './claims';
import type { Claim, RunContext } from './context';

/** From here on a document may have reached the portal, whatever happens. */
export async function recordPostings(
  run: RunContext,
  claims: readonly Claim[],
  call: OneTimeCall,
): Promise<Submission[]> {
  if (!run.isGuest) await sellUnder(run.taxRin, run.queue.company);
  const at = Date.now();
  const documents = claims.map(({ internal_id, id, claim_token, deadCopies, document }) => ({
    internalId: internal_id,
    record: {
      state: 'posting' as const,
      ver: extVersion(),
      at,
      item_id: id,
      claim_token,
      reported: false,
      deadCopies,
      likeness: likenessOf(document),
      call,
    },
  }));
  return putSubmissions(documents, { rin: run.taxRin });
}

/** The claim under which a document was to be entered. */
export function claimOf({ record }: Submission): HeldClaim {
  return { id: record.item_id ?? '', claim_token: record.claim_token ?? '' };
}

/** The queue learns of each document before it leaves; a refusal keeps all of them here. */
export async function announce(queue: InvoiceQueue, postings: readonly Submission[]): Promise<void> {
  for (const claim of postings.map(claimOf)) {
    const answer = await queue.announce(claim);
    if (answer.ok) continue;
    await takeBack(queue, postings);
    throw claimStop(answer.error);
  }
  // Another device may have gone on without this one since the run began: it sees none of these announcements.
  if (await queue.mayEnter()) return;
  await takeBack(queue, postings);
  throw stopRun('error', 'LEFT_BEHIND');
}

/** Only where it is certain that the portal got nothing: the invoices may be entered again. */
export async function takeBack(queue: InvoiceQueue, postings: readonly Submission[]): Promise<void> {
  for (const claim of postings.map(claimOf)) await queue.takeBack(claim);
  await forget(queue, postings);
}

/** As above; the next look for claims takes them up at once, under those that they had. */
export async function enterAgain(queue: InvoiceQueue, postings: readonly Submission[]): Promise<void> {
  await takeBack(queue, postings);
  const { held = [] } = await getRun();
  await setRun({ held: [...held, ...postings.map(claimOf)] });
}

/** Drops the records. One whose queue didn't hear of the outcome stays: without it no run would find the invoice. */
export async function forget(queue: InvoiceQueue, postings: readonly Submission[]): Promise<void> {
  const settled: Submission[] = [];
  for (const posting of postings)
    if ((await queue.standOf(claimOf(posting).id)) !== 'leaving') settled.push(posting);
  await dropSubmissions(settled);
}
