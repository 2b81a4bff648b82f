import { notifyOnce } from '../../shared/notify-once';
import type { Fields } from '../../shared/records';
import { asText } from '../../shared/text';
import type { SubmittedRecord } from '../../submissions/records';
import { formatPortalDuplicateText, runText } from '../../submissions/run-text';
import { RunStop } from '../../submissions/stop';
import { changeSubmissions, type Submission } from '../../submissions/submitted';
import { type QueueAdapter, runnerGetQueueAdapter } from '../adapter';
import { queueIds, queueItems } from '../items-store';
import { qSync } from '../refresh/sync';
import { erpCall } from '../server/erp-call';
import { patchLocalQueueItemStatus } from './patch-item';

/** The server will never take a report that it refused with one of these. */
const FINAL_REFUSALS: readonly string[] = [
  'INVALID_PORTAL_REFERENCE',
  'UUID_REQUIRED',
  'CLAIM_TOKEN_REQUIRED',
  'ITEM_NOT_FOUND',
];

/**
 * Tells the queue's owner that a document is on the portal. True once he knows; otherwise a later run
 * reports again, unless the record then carries a problem. Whatever comes back, the document is never
 * entered again. Throws the run's stop when the portal holds the document twice.
 */
export async function reportSubmitted(submission: Submission): Promise<boolean> {
  if (!(await queueIds()).has(submission.record.item_id)) return false;
  const adapter = runnerGetQueueAdapter();
  if (adapter) return reportToDevice(adapter, submission);
  const { item_id, uuid, claim_token, longId, submission: sentWith } = submission.record;
  const answer = await erpCall('POST', {
    action: 'result',
    id: item_id,
    status: 'submitted',
    uuid,
    ...(claim_token && { claim_token }),
    ...(longId && { long_id: longId }),
    ...(sentWith && { submission_uuid: sentWith }),
  });
  if (answer.ok) {
    await changeSubmissions([submission], { reported: true });
    const known = { eta_status: 'Submitted', uuid, long_id: longId };
    await patchLocalQueueItemStatus(item_id ?? '', 'submitted', known);
    return true;
  }
  if (answer.error === 'PORTAL_DUPLICATE') return stopAtDuplicate(submission, answer.body ?? {});
  if (answer.error === 'INVALID_ITEM_STATE') return settleStateMismatch(submission);
  if (FINAL_REFUSALS.includes(answer.error)) {
    await changeSubmissions([submission], { problem: 'REPORT_REFUSED', refused: answer.error });
    const text = runText('REPORT_REFUSED', { uuid: uuid ?? '', why: answer.error });
    await tell('qv-ref-', 'السيرفر رفض تسجيل فاتورة', submission, text);
  }
  return false;
}

/** A document that the portal holds twice stops the run only once the others are reported. */
export async function reportAllSubmitted(submissions: readonly Submission[]): Promise<void> {
  const failures: unknown[] = [];
  for (const one of submissions) await reportSubmitted(one).catch((failure) => failures.push(failure));
  if (failures.length) throw failures[0];
}

async function reportToDevice(adapter: QueueAdapter, submission: Submission): Promise<boolean> {
  const { internalId, record } = submission;
  const answer = await adapter.reportSubmitted({ ...record }, internalId, {});
  if (typeof answer === 'object') return stopAtDuplicate(submission, { ...answer.duplicate });
  if (answer) await changeSubmissions([submission], { reported: true });
  return answer;
}

/** The owner removes the second copy on the portal; the run leaves this document alone. */
async function stopAtDuplicate(
  submission: Submission,
  { existing_uuid, duplicate_uuid }: Fields,
): Promise<never> {
  const duplicate: SubmittedRecord['duplicate'] = {
    existing_uuid: asText(existing_uuid),
    duplicate_uuid: asText(duplicate_uuid) || (submission.record.uuid ?? ''),
  };
  await changeSubmissions([submission], {
    reported: true,
    final: 'duplicate',
    problem: 'PORTAL_DUPLICATE',
    duplicate,
  });
  const { internalId } = submission;
  const text = formatPortalDuplicateText(internalId, duplicate.existing_uuid, duplicate.duplicate_uuid);
  await notifyOnce(`qv-dup-${internalId}`, 'فاتورة مكررة على بوابة الضرايب', text);
  throw new RunStop('blocked', 'PORTAL_DUPLICATE', text);
}

/** The server's own row decides whether it holds the report already, or can't take it any more. */
async function settleStateMismatch(submission: Submission): Promise<boolean> {
  const refreshed = await qSync();
  // An old table proves nothing; a later run asks again.
  if (!refreshed.ok || !('list_ok' in refreshed && refreshed.list_ok)) return false;
  const { item_id, uuid = '' } = submission.record;
  const item = (await queueItems()).get(item_id ?? '');
  const isEntered = ['submitted', 'valid', 'invalid'].includes(item?.status ?? '');
  if (isEntered && item?.eta_uuid === uuid) {
    await changeSubmissions([submission], { reported: true });
    return true;
  }
  await changeSubmissions([submission], { problem: 'SERVER_STATE_MISMATCH' });
  const text = runText('SERVER_STATE_MISMATCH', { uuid });
  await tell('qv-state-', 'فاتورة اتدخلت البوابة والسيرفر مش شايفها', submission, text);
  return false;
}

function tell(kind: string, title: string, { internalId }: Submission, text: string): Promise<boolean> {
  return notifyOnce(`${kind}${internalId}`, title, `${internalId}: ${text}`);
}
