/*
 * Tells a verdict to whoever keeps the queue, the account server or a local adapter, and sums up
 * the reply as the verdict that holds, a refusal or a later try. Refusals are counted on the
 * submission itself, so the count outlasts a single reading.
 */
import { runnerGetQueueAdapter } from '../../queue/adapter';
import { queueItems } from '../../queue/items-store';
import { qSync } from '../../queue/refresh/sync';
import { patchLocalQueueItemStatus } from '../../queue/reports/patch-item';
import { erpCall } from '../../queue/server/erp-call';
import { changeSubmissions, type Submission } from '../../submissions/submitted';
import type { StatusReport, Verdict } from './poll-statuses';

/** Refusals after which a verdict is no longer told. */
const STATUS_TRIES = 5;

const ETA_STATUS: Record<Verdict, string> = { valid: 'Valid', invalid: 'Invalid' };

/** The verdict that now holds; after "refused" it is not told again in this reading. */
type Told = Verdict | 'refused' | 'later';

export async function reportToServer(submission: Submission, report: StatusReport): Promise<Told> {
  const answer = await erpCall('POST', { action: 'status', ...report });
  if (answer.ok) {
    const { id, status } = report;
    await patchLocalQueueItemStatus(id, status, { ...report, eta_status: ETA_STATUS[status] });
    return status;
  }
  // Other errors say nothing about the item, so they do not use up a try.
  if (answer.error !== 'INVALID_ITEM_STATE') return 'later';
  // The server's own row decides.
  await qSync();
  // The row may already hold a verdict, and that one is returned even if it differs: "valid"
  // reported and "invalid" found gives "invalid".
  const status = (await queueItems()).get(report.id)?.status;
  return status === 'valid' || status === 'invalid' ? status : countRefusal(submission);
}

/**
 * An invalid document is first reported as rejected under its claim token; the plain status
 * follows if that was not accepted. A call that throws counts as a refusal.
 */
export async function reportLocally(submission: Submission, report: StatusReport): Promise<Told> {
  const adapter = runnerGetQueueAdapter()!;
  const { id, status, errors = '', uuid } = report;
  const setStatus = async () => (await adapter.setPortalStatus(id, status, { uuid, errors })).ok;
  const isTold = async () =>
    (status === 'invalid' &&
      (await adapter.reportRejected(id, submission.record.claim_token ?? '', errors))) ||
    (await setStatus());
  return (await isTold().catch(() => false)) ? status : countRefusal(submission);
}

/**
 * With four refusals stored, the next makes five and sets `final` to "unsettled".
 */
async function countRefusal(submission: Submission): Promise<'refused'> {
  const statusTries = (submission.record.statusTries ?? 0) + 1;
  await changeSubmissions([submission], {
    statusTries,
    ...(statusTries >= STATUS_TRIES && { final: 'unsettled' }),
  });
  return 'refused';
}
