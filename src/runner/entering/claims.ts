import type { RefusedClaim } from '../../queue/invoice-queue';
import type { HeldClaim } from '../../submissions/records';
import { getRun, setRun } from '../../submissions/run-record';
import { ignoreStop, RunStop, stopRun } from '../../submissions/stop';
import { readQueue } from '../cycle/queue-work';
import { findCopies, liveCopy } from '../portal/copies';
import { wentAsReceipt } from '../receipts/sent-elsewhere';
import { loadIssuer } from '../taxpayer/issuer';
import type { Claim, RunContext } from './context';
import { takeInvalid, takeListed } from './listed';
import { NUMBER_TAKEN } from './refusal-text';
import { noteSkipped } from './skipped';

const NOT_BOUND = 'ISSUER_INVALID_OR_NOT_BOUND_TAX_ID';
/** The account server refused nothing, and gave no clear answer either. */
const UNANSWERED = ['SERVER_UNREACHABLE', 'NETWORK_ERROR', 'NOT_LINKED', 'POSTING_FAILED'];

/** The next invoices to enter, handed out by their queue for this run alone. */
export async function claimBatch(run: RunContext): Promise<Claim[]> {
  const { candidates } = await readQueue(run.queue, run);
  const ids = candidates.map(({ id }) => id).filter((id) => !run.asked.has(id));
  if (ids.length === 0) return [];
  // First, so that an incomplete profile of the company wastes no lease.
  const { issuer, activity } = await loadIssuer(run);
  const answer = await run.queue.claim({ ids, issuer, activity });
  if (!answer.ok) throw claimStop(answer.error);
  const { claimed, refused, asked } = answer;
  for (const id of asked) run.asked.add(id);

  const open: RefusedClaim[] = [];
  for (const refusal of refused) if (!(await isSettledElsewhere(run, refusal))) open.push(refusal);
  await noteSkipped(run, open);
  const unanswered = refused.find(({ error }) => UNANSWERED.includes(error));
  if (claimed.length === 0 && unanswered) throw claimStop(unanswered.error);
  if (claimed.length === 0 && refused.length && refused.every(({ error }) => error === NOT_BOUND))
    throw stopRun('blocked', 'ISSUER_NOT_BOUND');
  const claimedAt = Date.now();
  if (claimed.length > 0) return claimed.map((invoice) => ({ ...invoice, claimedAt }));
  // Some that are refused must not hold up those behind them.
  return asked.length > 0 ? claimBatch(run) : [];
}

/** Whether the other device that has the invoice is through with it; this device's queue then learns the outcome. */
async function isSettledElsewhere(
  run: RunContext,
  { error, isOtherKind, elsewhere: invoice }: RefusedClaim,
): Promise<boolean> {
  if (!invoice) return false;
  // Where the portal's receipts can't be read now, the others go on all the same.
  if (isOtherKind && (await wentAsReceipt(run, invoice).catch(ignoreStop))) return true;
  const { copies, isTaken } = await findCopies(run, invoice);
  const copy = liveCopy(copies);
  const unclaimed = { ...invoice, claim_token: '' };
  if (copy?.uuid) await takeListed(run, unclaimed, copy);
  else if (isTaken) await run.queue.reportRejected(unclaimed, NUMBER_TAKEN);
  else return error === 'LEASED' && (await takeInvalid(run, invoice, copies));
  return true;
}

export function claimStop(error: string): RunStop {
  if (!error || UNANSWERED.includes(error)) return stopRun('error', 'SERVER_UNREACHABLE');
  return new RunStop('error', error, `السيرفر رفض حجز الفواتير (${error}).`);
}

/** The claims that a wait kept, as far as they can be renewed. */
export async function resumeHeld(run: RunContext): Promise<Claim[]> {
  const { held = [] } = await getRun();
  if (held.length === 0) return [];
  const claims: Claim[] = [];
  for (const one of held) {
    const claim = await renewClaim(run, one);
    if (claim) claims.push(claim);
  }
  await setRun({ held: [] });
  return claims;
}

/** One claim with more time; undefined when the queue has given it away. */
export async function renewClaim(
  { queue }: Pick<RunContext, 'queue'>,
  claim: HeldClaim,
): Promise<Claim | undefined> {
  const renewed = await queue.renew(claim);
  return renewed && { ...renewed, claimedAt: Date.now() };
}
