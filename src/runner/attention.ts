import { type PortalResult, portalIdIn } from '../portal/calls/answers';
import { recall } from '../portal/calls/one-time-call';
import { loggedInTab } from '../portal/calls/portal-tabs';
import { invoiceQueue } from '../queue/chosen-queue';
import type { InvoiceQueue } from '../queue/invoice-queue';
import { LISTED_TWICE } from '../queue/status';
import type { Failure, Incoming } from '../shared/messages';
import { asText } from '../shared/text';
import { changeSubmissions, isOwned, loadSubmitted, type Submission } from '../submissions/submitted';
import { parseSubmission } from './checks/submission';
import { runnerKick } from './cycle/cycle';
import { recordOfCopy } from './entering/listed';
import { settleHeld } from './held-elsewhere';
import { meantCopy } from './meant-copy';
import { settleBatch, wasSentBefore } from './receipts/sent-batches';
import { outcomeOf } from './receipts/upload';

const PROBLEM = 'NEEDS_ATTENTION';

/**
 * The owner has looked on the portal for a document that was sent and got no answer: either it goes on as
 * submitted, or it is entered again.
 */
export async function settleAttention(message: Incoming<'q-attention'>): Promise<{ ok: true } | Failure> {
  const submissions = await loadSubmitted();
  const twice = submissions.filter(
    ({ record }) => record.item_id === message.id && record.problem === LISTED_TWICE,
  );
  // He has given back the second copy with a credit note.
  if (twice.length > 0) return changeSubmissions(twice, { problem: undefined }).then(() => ({ ok: true }));
  const lost = submissions.filter(({ record }) => record.problem === PROBLEM);
  const asked = lost.find(({ record }) => record.item_id === message.id);
  const queue = await invoiceQueue();
  const isFound = message.found === true;
  const uuid = portalIdIn(asText(message.uuid));
  if (!asked) return settled(await settleHeld(queue, asText(message.id), isFound, uuid));
  const { call, doc_kind } = asked.record;
  // A page that stood still may have sent the document after all, or may yet once it wakes up.
  const answer = call && !isFound ? await recall(call) : {};
  if (answer.isStuck) return { ok: false, error: 'PORTAL_TAB_STUCK' };
  const error = doc_kind
    ? await settleReceipts(queue, asked, lost, isFound ? { status: 200 } : answer)
    : await (isFound ? takeUp(asked, uuid) : sendAgain(asked, answer));
  return settled(error);
}

function settled(error: string): { ok: true } | Failure {
  if (error) return { ok: false, error };
  runnerKick('manual');
  return { ok: true };
}

/** The portal takes a batch of receipts as a whole, so what holds for one holds for all. */
async function settleReceipts(
  queue: InvoiceQueue,
  asked: Submission,
  lost: readonly Submission[],
  answer: PortalResult,
) {
  const { call } = asked.record;
  const batch = call ? lost.filter(({ record }) => record.call?.id === call.id) : [asked];
  const outcome = outcomeOf(answer);
  // Of what went before without an answer, a refusal proves nothing.
  const isRefused = outcome === 'refused' && !wasSentBefore(asked);
  if (outcome === 'taken' || isRefused) await settleBatch(queue, batch, outcome, answer);
  else await changeSubmissions(batch, { problem: undefined, missedAt: Date.now() });
  return '';
}

/** The portal's list may have caught up; if not, the document itself is asked for. */
async function takeUp(submission: Submission, uuid: string): Promise<string> {
  const open = await loggedInTab();
  // Another company may have an invoice of the same number.
  if (!open || !isOwned(submission, { rin: open.session.taxRin })) return 'PORTAL_LOGIN_REQUIRED';
  const copy = await meantCopy(submission, uuid, open);
  if (typeof copy === 'string') return copy;
  await changeSubmissions([submission], { ...recordOfCopy(copy), problem: undefined });
  return '';
}

/**
 * The run that follows looks once more before it enters the document again: the portal's list may lag. Its page may
 * have heard by now that the portal took it.
 */
async function sendAgain(submission: Submission, { body }: PortalResult): Promise<string> {
  const accepted = parseSubmission(body)?.accepted ?? [];
  const isTaken = accepted.some(({ internalId }) => internalId === submission.internalId);
  const change = isTaken ? { state: 'posting' as const } : { missedAt: Date.now() };
  await changeSubmissions([submission], { ...change, problem: undefined });
  return '';
}
