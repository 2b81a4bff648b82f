import type { PortalDocInfo } from '../../portal/calls/answers';
import { recall } from '../../portal/calls/one-time-call';
import type { QueuedInvoice } from '../../queue/invoice-queue';
import { notifyOnce } from '../../shared/notify-once';
import { isRecent } from '../../shared/recent';
import { fieldsOf } from '../../shared/records';
import type { OneTimeCall } from '../../submissions/records';
import { RUN_TEXT } from '../../submissions/run-text';
import { ignoreStop } from '../../submissions/stop';
import { changeSubmissions, type Submission } from '../../submissions/submitted';
import { findCopies, findEverywhere, findInRecent, liveCopy } from '../portal/copies';
import { isListedUntil, LIST_LAG_MS, newestListed } from '../portal/recent-documents';
import { isOpenElsewhere, type Work } from '../work';
import { doubtIn, takeAnswer, tookNothing } from './after-submit';
import type { RunContext } from './context';
import { reportLate } from './late-reports';
import { recordOfCopy } from './listed';
import { enterAgain } from './posting';
import { NUMBER_TAKEN } from './refusal-text';
import { reportSubmitted } from './reports';

/** How long the portal may take to list a document that was sent. */
const UNKNOWN_GRACE_MS = 30 * 60_000;

/**
 * Settles documents whose answer was lost: from the page that had to send them as long as it is open, else
 * from the portal's own list. None is sent again of which neither proves that it never left.
 */
export async function resolveUnresolved(run: RunContext, unresolved: Work['unresolved']): Promise<void> {
  const settled = await askPages(
    run,
    unresolved.map(({ submission }) => submission),
  );
  // Read first: what the portal took in before its newest is then in all that is searched.
  const isMissed = unresolved.some(({ submission }) => submission.record.missedAt);
  const newest = isMissed ? await newestListed(run.tabId) : 0;
  for (const { submission, item } of unresolved.filter((one) => !settled.includes(one.submission))) {
    const isLate = !isRecent(submission.record.at, UNKNOWN_GRACE_MS);
    const copy = isLate
      ? await findEverywhere(run, submission, fieldsOf(item.document).dateTimeIssued)
      : await findInRecent(run, submission);
    // Where the portal doesn't tell now what the other one sells, this one alone waits, or its owner looks.
    const isOther = isOpenElsewhere(submission, item) && (await isOtherSale(run, item).catch(ignoreStop));
    if (isOther) continue;
    if (copy?.uuid && isOther === false) await settle(run, submission, item, copy);
    // Neither owner nor run can find a document in a list that lags: it would be entered a second time.
    else if (submission.record.missedAt && !copy) {
      if (isSureToBeListed(submission, newest)) await enterAgain(run.queue, [submission]);
    } else if (isLate) await leaveToOwner(run, submission, item);
  }
}

/** The other device may have given its number to a sale of its own; this one then needs another. */
async function isOtherSale(run: RunContext, item: QueuedInvoice): Promise<boolean> {
  const { id, internal_id = '', document, toldBy } = item;
  const sale = { internal_id, document: fieldsOf(document), toldBy };
  const { copies, isTaken } = await findCopies(run, sale);
  if (!isTaken || liveCopy(copies)) return false;
  await run.queue.reportRejected({ id, claim_token: '' }, NUMBER_TAKEN);
  return true;
}

/** Whether the portal would list a document by now, whose list has one that it took in at this time. */
function isSureToBeListed({ record: { state, at, call } }: Submission, newest: number): boolean {
  // Nobody heard from the page that was to send it: it may have done so as late as it might.
  const leftBy = (state === 'posting' && call?.until) || at;
  return isListedUntil(newest, leftBy) || !isRecent(at, LIST_LAG_MS);
}

/** The documents of which a page knew what had become of them. */
async function askPages(run: RunContext, submissions: readonly Submission[]): Promise<Submission[]> {
  const settled: Submission[] = [];
  const calls = new Map<string, OneTimeCall>();
  for (const { record } of submissions) if (record.call) calls.set(record.call.id, record.call);
  for (const call of calls.values()) {
    const sent = submissions.filter(({ record }) => record.call?.id === call.id);
    const answer = await recall(call);
    if (tookNothing(answer)) {
      await enterAgain(run.queue, sent);
      settled.push(...sent);
    } else if (!doubtIn(answer)) {
      // The answer was read before where it left a document out, which is "unknown" since then.
      const unread = sent.filter(({ record }) => record.state === 'posting');
      await takeAnswer(run, unread, answer, reportLate);
      settled.push(...unread);
    }
  }
  return settled;
}

async function settle(
  run: RunContext,
  submission: Submission,
  { id: item_id }: QueuedInvoice,
  copy: PortalDocInfo,
): Promise<void> {
  // Another device, whose record a backup brought, may have read the sale under an id of its own.
  await changeSubmissions([submission], { ...recordOfCopy(copy), item_id, problem: undefined });
  run.added.push({ internalId: submission.internalId, uuid: copy.uuid, longId: copy.longId });
  await reportSubmitted(run.queue, submission, true);
}

async function leaveToOwner(
  { queue }: RunContext,
  submission: Submission,
  { id: item_id }: QueuedInvoice,
): Promise<void> {
  const { internalId } = submission;
  // The row here asks, whichever device's record it is.
  await changeSubmissions([submission], { problem: 'NEEDS_ATTENTION', item_id });
  await queue.reportLost(submission);
  const message = `${internalId}: ${RUN_TEXT.NEEDS_ATTENTION}`;
  await notifyOnce(`qv-attn-${internalId}`, 'فاتورة محتاجة مراجعة', message);
}
