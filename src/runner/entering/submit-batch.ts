import { PORTAL_PATHS } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import { runnerGetQueueAdapter } from '../../queue/adapter';
import { setRun } from '../run-record';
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
  const live = (await Promise.all(signed.map(underLease))).filter((one) => one !== undefined);
  if (live.length === 0) return;
  const documents = live.map(({ claim, signature }) => ({
    ...claim.document,
    signatures: [{ signatureType: 'I', value: signature }],
  }));

  await setRun({ phase: 'submitting', text: `جاري إرسال ${live.length} فاتورة…` });

  // From here on the records say that the documents may have reached the portal, whatever happens: what
  // stands between them and the call is lost to the owner if the worker ends there, so it is nothing more.
  const postings = await recordPostings(
    run,
    live.map(({ claim }) => claim),
  );
  await announce(postings);
  const body = { submission: { documents }, notifiedDocumentsInternalId: [] };
  const answer = await portalFetch(run.tabId, 'POST', PORTAL_PATHS.submit, body, SUBMIT_TIMEOUT_MS);
  await afterSubmit(run, postings, answer);
}

/** Another device may have taken over a claim whose lease ran out; the invoice is then no longer ours. */
async function underLease(signed: SignedClaim): Promise<SignedClaim | undefined> {
  const { claim } = signed;
  if (runnerGetQueueAdapter() || Date.now() - claim.claimedAt <= LEASE_RENEW_AFTER_MS) return signed;
  const renewed = await renewClaim(claim);
  if (!renewed) return undefined;
  const { claim_token, claimedAt } = renewed;
  return { ...signed, claim: { ...claim, claim_token, claimedAt } };
}
