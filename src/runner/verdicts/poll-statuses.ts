import type { PortalDocInfo } from '../../portal/calls/answers';
import { markSignatureBroken } from '../../queue/approval/sign-broken';
import type { InvoiceQueue, Verdict, VerdictReport } from '../../queue/invoice-queue';
import { WITHDRAWN } from '../../queue/withdrawn';
import { pause } from '../../shared/pause';
import { cut } from '../../shared/text';
import { ignoreStop } from '../../submissions/stop';
import {
  changeSubmissions,
  isAwaitingVerdict,
  isOwned,
  loadSubmitted,
  type Submission,
} from '../../submissions/submitted';
import { findInRecent, type PortalLogin } from '../portal/copies';
import { invalidReasons, readPortalDocDetailsInfo } from './invalid-reasons';

const RUN_POLL_DELAY_MS = 10_000;
const DOCUMENTS_A_PASS = 30;
const REASONS_MAX = 3500;

/** A document of which it is known and told what became on the portal. */
export interface Settled {
  internalId: string;
  uuid: string;
  longId: string;
  verdict: Verdict | 'withdrawn';
}

/** Refusals after which a verdict is no longer told. */
const STATUS_TRIES = 5;

/** A login on the portal, and the queue whose documents are asked about. */
export interface StatusPoll extends PortalLogin {
  queue: InvoiceQueue;
}

/** When each document was last asked about: some stay without a verdict for long, and must not hold up the others. */
const askedAt = new Map<string, number>();
let asked = 0;

/**
 * Reads the portal's verdicts on the company's documents and tells them to the queue's owner. With
 * `probeDetails` a document is also asked for itself where the portal's list still lags.
 */
export async function pollStatuses(
  login: StatusPoll,
  tries: number,
  { probeDetails = false } = {},
): Promise<Settled[]> {
  const settled: Settled[] = [];
  const refused = new Set<string>();
  try {
    for (let pass = 1; ; pass++) {
      for (const submission of (await readPending(login, refused)).slice(0, DOCUMENTS_A_PASS)) {
        askedAt.set(submission.key, ++asked);
        const copy = await judgedCopy(login, submission, probeDetails);
        if (!copy) continue;
        const outcome =
          copy.verdict === 'withdrawn'
            ? await tellWithdrawn(login, submission, copy)
            : await tellVerdict(login, submission, copy);
        if (outcome === 'refused') refused.add(submission.key);
        else if (outcome !== 'later') settled.push(outcome);
      }
      if (pass >= tries || (await readPending(login, refused)).length === 0) return settled;
      await pause(RUN_POLL_DELAY_MS);
    }
  } catch (failure) {
    // A later reading goes on; what has been told counts.
    ignoreStop(failure);
    return settled;
  }
}

async function readPending(
  { taxRin, queue }: StatusPoll,
  refused: ReadonlySet<string>,
): Promise<Submission[]> {
  const submissions = await loadSubmitted();
  // Another account's documents wait until that one is linked again: this one's may have the same numbers.
  const ids = new Set((await queue.items()).map(({ id }) => id));
  const isOurs = (one: Submission) => isOwned(one, { rin: taxRin }) && ids.has(one.record.item_id ?? '');
  return submissions
    .filter((one) => isAwaitingVerdict(one) && isOurs(one) && !refused.has(one.key))
    .sort((a, b) => (askedAt.get(a.key) ?? 0) - (askedAt.get(b.key) ?? 0));
}

type JudgedCopy = PortalDocInfo & { verdict: Verdict };
type WithdrawnCopy = PortalDocInfo & { verdict: 'withdrawn' };

async function judgedCopy(
  login: PortalLogin,
  submission: Submission,
  probeDetails: boolean,
): Promise<JudgedCopy | WithdrawnCopy | undefined> {
  const listed = judged(await findInRecent(login, submission));
  if (listed || !probeDetails) return listed;
  const { internalId, record } = submission;
  return judged(await readPortalDocDetailsInfo(login.tabId, record.uuid ?? '', internalId));
}

function judged(copy: PortalDocInfo | undefined): JudgedCopy | WithdrawnCopy | undefined {
  if (copy && copy.status.toLowerCase() in WITHDRAWN) return { ...copy, verdict: 'withdrawn' };
  const verdict = verdictIn(copy?.status ?? '');
  return copy && verdict && { ...copy, verdict };
}

/** The verdict that the portal's word for a document's state is; none while it looks into the document. */
export function verdictIn(status: string): Verdict | undefined {
  const word = status.toLowerCase();
  if (word === 'valid') return word;
  return word === 'invalid' || word === 'rejected' ? 'invalid' : undefined;
}

async function tellVerdict(
  { tabId, queue }: StatusPoll,
  submission: Submission,
  copy: JudgedCopy,
): Promise<Settled | 'refused' | 'later'> {
  const report = await reportOf(tabId, submission, copy);
  const told = await queue.reportVerdict(submission.record, report);
  if (told === 'refused') await countRefusal(submission);
  if (told === 'refused' || told === 'later') return told;
  await changeSubmissions([submission], { final: told });
  const { uuid = '', long_id: longId = '' } = report;
  return { internalId: submission.internalId, uuid, longId, verdict: told };
}

async function tellWithdrawn(
  { queue }: StatusPoll,
  submission: Submission,
  { status, reason, uuid, longId, verdict }: WithdrawnCopy,
): Promise<Settled | 'later'> {
  const id = submission.record.item_id ?? '';
  if (await queue.reportCancelled({ id, uuid }, reason || WITHDRAWN[status.toLowerCase()]!)) return 'later';
  // Which it had been.
  await changeSubmissions([submission], { final: 'valid' });
  return { internalId: submission.internalId, uuid, longId, verdict };
}

async function countRefusal(submission: Submission): Promise<void> {
  const statusTries = (submission.record.statusTries ?? 0) + 1;
  const isLast = statusTries >= STATUS_TRIES;
  await changeSubmissions([submission], { statusTries, ...(isLast && { final: 'unsettled' }) });
}

async function reportOf(tabId: number, { record }: Submission, copy: JudgedCopy): Promise<VerdictReport> {
  const uuid = record.uuid || copy.uuid;
  const longId = copy.longId || record.longId;
  const report: VerdictReport = {
    id: record.item_id ?? '',
    status: copy.verdict,
    ...(uuid && { uuid }),
    ...(longId && { long_id: longId }),
  };
  if (copy.verdict === 'valid') return report;
  const reasons = uuid ? await invalidReasons(tabId, uuid) : null;
  const errors = cut(reasons?.text || copy.reason || copy.status || 'INVALID_ON_PORTAL', REASONS_MAX);
  if (reasons?.signature && record.ver) await markSignatureBroken(errors, record.ver);
  return { ...report, errors, ...(record.ver && { client_version: record.ver }) };
}
