import type { PortalResult } from '../../portal/calls/answers';
import { isLoginLost, isRefused } from '../../portal/calls/guard-portal';
import { fieldsOf, isFields } from '../../shared/records';
import { setRun } from '../../submissions/run-record';
import { stopRun } from '../../submissions/stop';
import { changeSubmissions, type Submission } from '../../submissions/submitted';
import { parseSubmission, type SubmissionAnswer } from '../checks/submission';
import type { RunContext } from './context';
import { claimOf, forget, takeBack } from './posting';
import { refusalText } from './refusal-text';
import { reportAllRejected, reportAllSubmitted } from './reports';

/**
 * Reads the answer of the one submission. A record is only taken back where the answer proves that the
 * portal took nothing; anything unclear leaves the documents to the portal's own list.
 */
export async function afterSubmit(
  run: RunContext,
  postings: readonly Submission[],
  answer: PortalResult,
): Promise<void> {
  if (tookNothing(answer)) {
    await takeBack(run.queue, postings);
    if (answer.recalled) throw stopRun('error', 'LEFT_TOO_LATE');
    throw answer.status === 404 ? stopRun('blocked', 'PORTAL_CHANGED') : stopRun('wait_login', 'LOGIN');
  }
  const doubt = doubtIn(answer);
  if (!doubt) return takeAnswer(run, postings, answer);
  await markUnknown(postings);
  throw stopRun(doubt === 'UNKNOWN_RESULT' ? 'error' : 'blocked', doubt);
}

/** The submission never got as far as the documents. */
export function tookNothing(answer: PortalResult): boolean {
  return answer.recalled === true || isLoginLost(answer) || answer.status === 404;
}

/** Why nobody can tell from an answer what became of the documents; null where it is clear. */
export function doubtIn({ status = 0, body }: PortalResult): 'UNKNOWN_RESULT' | 'PORTAL_CHANGED' | null {
  if (isRefused({ status })) return clearValidationRefusal(body) ? null : 'UNKNOWN_RESULT';
  if (status === 0 || status === 408 || status === 429 || status >= 500) return 'UNKNOWN_RESULT';
  return status >= 200 && status < 300 && parseSubmission(body) ? null : 'PORTAL_CHANGED';
}

/** What a clear answer means for each of the documents. */
export async function takeAnswer(
  run: RunContext,
  postings: readonly Submission[],
  answer: PortalResult,
  report: typeof reportTaken = reportTaken,
): Promise<void> {
  const results = parseSubmission(answer.body);
  if (results && !isRefused(answer)) return report(run, await takeResults(run, postings, results));
  await reportAllRejected(run.queue, postings.map(claimOf), refusalText('PORTAL_REFUSED', answer));
  await forget(run.queue, postings);
}

function markUnknown(postings: readonly Submission[]): Promise<void> {
  return changeSubmissions(postings, { state: 'unknown', at: Date.now() });
}

function reportTaken({ queue }: RunContext, taken: readonly Submission[]): Promise<void> {
  return reportAllSubmitted(queue, taken);
}

/** Gives the documents that the portal accepted. */
async function takeResults(
  run: RunContext,
  postings: readonly Submission[],
  { accepted, rejected, submission }: SubmissionAnswer,
): Promise<Submission[]> {
  const copies = new Map(accepted.filter(({ uuid }) => uuid).map((one) => [one.internalId, one]));
  const errors = new Map(rejected.map((one) => [one.internalId, one.error]));
  const taken = postings.filter(({ internalId }) => copies.has(internalId));
  const others = postings.filter((one) => !taken.includes(one));
  const refused = others.filter(({ internalId }) => errors.has(internalId));
  const unclear = others.filter((one) => !refused.includes(one));

  // All records first: the reports take their time, and the worker may end during any of them.
  for (const one of taken) {
    const { uuid, longId } = copies.get(one.internalId)!;
    await changeSubmissions([one], { state: 'submitted', uuid, longId, submission, at: Date.now() });
    run.added.push({ internalId: one.internalId, uuid, longId });
  }
  if (unclear.length) await markUnknown(unclear);

  for (const one of refused)
    await run.queue.reportRejected(claimOf(one), `PORTAL_REJECTED: ${errors.get(one.internalId)}`);
  if (refused.length) await forget(run.queue, refused);
  await setRun({ done: run.added.length });
  return taken;
}

/**
 * Whether a refusal proves that nothing was entered. One that speaks of a duplicate may come after the
 * portal had taken the documents.
 */
function clearValidationRefusal(body: unknown): boolean {
  if (!isFields(body) || /duplicate|already|exist|مكرر|موجود/i.test(JSON.stringify(body))) return false;
  const lists = ['errors', 'validationErrors', 'details', 'rejectedDocuments'];
  return [body, fieldsOf(body.error), fieldsOf(body.result)].some((part) =>
    lists.some((name) => Array.isArray(part[name]) && part[name].length > 0),
  );
}
