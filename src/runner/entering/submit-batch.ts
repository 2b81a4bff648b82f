import { oneTimeCall, sendOnce } from '../../portal/calls/one-time-call';
import { PORTAL_PATHS } from '../../portal/calls/paths';
import { counted, INVOICES } from '../../shared/arabic-count';
import { isRecent } from '../../shared/recent';
import { setRun } from '../../submissions/run-record';
import { stopRun } from '../../submissions/stop';
import { afterSubmit } from './after-submit';
import { renewClaim } from './claims';
import type { Claim, RunContext } from './context';
import { announce, recordPostings } from './posting';

const SUBMIT_TIMEOUT_MS = 90_000;
const LEASE_RENEW_AFTER_MS = 5 * 60_000;

export interface SignedClaim {
  claim: Claim;
  signature: string;
}

/** Sends a signed batch in one call, each document at most once in its life. */
export async function submitBatch(run: RunContext, signed: readonly SignedClaim[]): Promise<void> {
  const live = (await Promise.all(signed.map((one) => underLease(run, one)))).filter(
    (one) => one !== undefined,
  );
  if (live.length === 0) return;
  const documents = live.map(({ claim, signature }) => ({
    ...claim.document,
    signatures: [{ signatureType: 'I', value: signature }],
  }));

  await setRun({ phase: 'submitting', text: `جاري إرسال ${counted(live.length, INVOICES)}…` });

  const claims = live.map(({ claim }) => claim);
  const call = await oneTimeCall(run.tabId, Math.min(...claims.map(({ claimedAt }) => claimedAt)));
  if (!call) throw stopRun('error', 'PORTAL_UNREACHABLE');
  // From here on the records say that the documents may have reached the portal, whatever happens.
  const postings = await recordPostings(run, claims, call);
  await announce(run.queue, postings);
  const answer = await sendOnce(call, {
    method: 'POST',
    path: PORTAL_PATHS.submit,
    body: { submission: { documents }, notifiedDocumentsInternalId: [] },
    timeoutMs: SUBMIT_TIMEOUT_MS,
  });
  await afterSubmit(run, postings, answer);
}

/** Another device may have taken over a claim whose lease ran out; the invoice is then no longer ours. */
async function underLease(run: RunContext, signed: SignedClaim): Promise<SignedClaim | undefined> {
  const { claim } = signed;
  if (isRecent(claim.claimedAt, LEASE_RENEW_AFTER_MS)) return signed;
  const renewed = await renewClaim(run, claim);
  if (!renewed) return undefined;
  const { claim_token, claimedAt } = renewed;
  return { ...signed, claim: { ...claim, claim_token, claimedAt } };
}
