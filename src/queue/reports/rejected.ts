import { extVersion } from '../../shared/ext-version';
import { cut } from '../../shared/text';
import { runnerGetQueueAdapter } from '../adapter';
import { erpCall } from '../server/erp-call';

const ERRORS_MAX = 3500;

/**
 * Tells the queue's owner that an invoice was refused before anything was submitted. The reason begins
 * with the code by which a later version knows whether it may try again.
 */
export async function reportRejected(
  item: { id: string },
  claimToken: string,
  text: string,
): Promise<boolean> {
  const adapter = runnerGetQueueAdapter();
  if (adapter) return adapter.reportRejected(item, claimToken, text);
  const version = extVersion();
  const answer = await erpCall('POST', {
    action: 'result',
    id: item.id,
    claim_token: claimToken,
    status: 'rejected',
    errors: cut(text, ERRORS_MAX),
    ...(version && { client_version: version }),
  });
  return answer.ok;
}

export async function reportAllRejected(
  claims: readonly { id: string; claim_token: string }[],
  text: string,
): Promise<void> {
  for (const claim of claims) await reportRejected(claim, claim.claim_token, text);
}
