import type { PortalDocInfo } from '../../portal/calls/answers';
import { runnerGetQueueAdapter } from '../../queue/adapter';
import { reportSubmitted } from '../../queue/reports/submitted';
import { notifyOnce } from '../../shared/notify-once';
import { findInRecent } from '../portal/copies';
import type { SubmittedRecord } from '../records';
import { RUN_TEXT } from '../run-text';
import { changeSubmissions, type Submission } from '../submitted';
import type { Work } from '../work';
import type { RunContext } from './context';

/** How long the portal may take to list a document that was sent. */
const UNKNOWN_GRACE_MS = 30 * 60_000;

/** Settles documents whose answer was lost. They are never sent again: only the portal's own list tells. */
export async function resolveUnresolved(run: RunContext, unresolved: Work['unresolved']): Promise<void> {
  for (const { item, submission } of unresolved) {
    const copy = await findInRecent(run, submission.internalId);
    if (copy?.uuid) await settle(run, submission, copy, item.status === 'posting');
    else if (Date.now() - submission.record.at > UNKNOWN_GRACE_MS) await leaveToOwner(submission);
  }
}

async function settle(
  run: RunContext,
  submission: Submission,
  copy: PortalDocInfo,
  isPosting: boolean,
): Promise<void> {
  const { internalId, record } = submission;
  await changeSubmissions([submission], recordOfCopy(copy));
  run.added.push({ internalId, uuid: copy.uuid, longId: copy.longId });
  const adapter = runnerGetQueueAdapter();
  if (!adapter || !isPosting) {
    await reportSubmitted(submission);
    return;
  }
  const settled = await adapter.resolve(record.item_id ?? internalId, true, copy.uuid);
  if (settled.ok) await changeSubmissions([submission], { reported: true });
}

async function leaveToOwner(submission: Submission): Promise<void> {
  const { internalId, record } = submission;
  await changeSubmissions([submission], { problem: 'NEEDS_ATTENTION' });
  await runnerGetQueueAdapter()?.resolve(record.item_id ?? internalId, false, 'NEEDS_ATTENTION');
  const message = `${internalId}: ${RUN_TEXT.NEEDS_ATTENTION}`;
  await notifyOnce(`qv-attn-${internalId}`, 'فاتورة محتاجة مراجعة', message);
}

/** What is recorded of a document that the portal lists. */
export function recordOfCopy({ uuid, longId, submissionUuid }: PortalDocInfo): SubmittedRecord {
  return { state: 'submitted', uuid, longId, submission: submissionUuid, at: Date.now(), reported: false };
}
