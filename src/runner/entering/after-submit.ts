import type { PortalResult } from '../../portal/calls/answers';
import { reportAllRejected, reportRejected } from '../../queue/reports/rejected';
import { reportSubmitted } from '../../queue/reports/submitted';
import { fieldsOf, isFields } from '../../shared/records';
import { parseSubmission, type Submission } from '../checks/submission';
import { isLoginLost } from '../portal/guard-portal';
import { setRun } from '../run-record';
import { stopRun } from '../stop';
import { changeSubmissions, dropSubmissions } from '../submitted';
import type { RunContext } from './context';
import { type Posting, takeBack } from './posting';
import { refusalText } from './refusal-text';

/**
 * Reads the answer of the one submission. A record is only taken back where the answer proves that the
 * portal took nothing; anything unclear leaves the documents to the portal's own list.
 */
export async function afterSubmit(
  run: RunContext,
  postings: readonly Posting[],
  answer: PortalResult,
): Promise<void> {
  const { status = 0 } = answer;
  if (isLoginLost(answer)) {
    await takeBack(postings);
    throw stopRun('wait_login', 'LOGIN');
  }
  if (status === 404) {
    await takeBack(postings);
    throw stopRun('blocked', 'PORTAL_CHANGED');
  }
  if (status === 400 || status === 422) {
    if (!clearValidationRefusal(answer.body)) return leaveUnknown(postings, 'UNKNOWN_RESULT');
    await dropSubmissions(postings.map(({ submission }) => submission));
    return reportAllRejected(
      postings.map(({ claim }) => claim),
      refusalText('PORTAL_REFUSED', answer),
    );
  }
  if (status === 0 || status === 408 || status === 429 || status >= 500)
    return leaveUnknown(postings, 'UNKNOWN_RESULT');
  const parsed = status >= 200 && status < 300 ? parseSubmission(answer.body) : null;
  if (!parsed) return leaveUnknown(postings, 'PORTAL_CHANGED');
  await takeResults(run, postings, parsed);
}

async function leaveUnknown(
  postings: readonly Posting[],
  code: 'UNKNOWN_RESULT' | 'PORTAL_CHANGED',
): Promise<never> {
  await markUnknown(postings);
  throw stopRun(code === 'UNKNOWN_RESULT' ? 'error' : 'blocked', code);
}

function markUnknown(postings: readonly Posting[]): Promise<void> {
  const submissions = postings.map(({ submission }) => submission);
  return changeSubmissions(submissions, { state: 'unknown', at: Date.now() });
}

async function takeResults(
  run: RunContext,
  postings: readonly Posting[],
  { accepted, rejected, submission }: Submission,
): Promise<void> {
  const uuids = new Map(accepted.filter(({ uuid }) => uuid).map((one) => [one.internalId, one]));
  const errors = new Map(rejected.map((one) => [one.internalId, one.error]));
  const taken = postings.filter(({ claim }) => uuids.has(claim.internal_id));
  const refused = postings.filter(
    ({ claim }) => !taken.some((one) => one.claim === claim) && errors.has(claim.internal_id),
  );
  const unclear = postings.filter((one) => !taken.includes(one) && !refused.includes(one));

  // All records first: the reports take their time, and the worker may end during any of them.
  for (const { claim, submission: sent } of taken) {
    const { uuid, longId } = uuids.get(claim.internal_id)!;
    await changeSubmissions([sent], { state: 'submitted', uuid, longId, submission, at: Date.now() });
    run.added.push({ internalId: claim.internal_id, uuid, longId });
  }
  if (refused.length) await dropSubmissions(refused.map((one) => one.submission));
  if (unclear.length) await markUnknown(unclear);

  for (const one of taken) await reportSubmitted(one.submission);
  for (const { claim } of refused)
    await reportRejected(claim, claim.claim_token, `PORTAL_REJECTED: ${errors.get(claim.internal_id)}`);
  await setRun({ done: run.added.length });
}

/**
 * Whether a refusal proves that nothing was entered. One that speaks of a duplicate may come after the
 * portal had taken the documents.
 */
export function clearValidationRefusal(body: unknown): boolean {
  if (!isFields(body) || /duplicate|already|exist|مكرر|موجود/i.test(JSON.stringify(body))) return false;
  const lists = ['errors', 'validationErrors', 'details', 'rejectedDocuments'];
  return [body, fieldsOf(body.error), fieldsOf(body.result)].some((part) =>
    lists.some((name) => Array.isArray(part[name]) && part[name].length > 0),
  );
}
