import type { PortalDocInfo } from '../../portal/calls/answers';
import { runnerGetQueueAdapter } from '../../queue/adapter';
import { markSignatureBroken } from '../../queue/approval/sign-broken';
import { queueIds } from '../../queue/items-store';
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
import { reportLocally, reportToServer } from './report-verdict';

const RUN_POLL_DELAY_MS = 10_000;
const DOCUMENTS_A_PASS = 30;
const REASONS_MAX = 3500;

export type Verdict = 'valid' | 'invalid';

/** A document on which the portal's verdict is known and told. */
export interface Settled {
  internalId: string;
  uuid: string;
  longId: string;
  verdict: Verdict;
}

/** What the queue's owner is told of a verdict. */
export interface StatusReport {
  id: string;
  status: Verdict;
  uuid?: string;
  long_id?: string;
  errors?: string;
  client_version?: string;
}

/** When each document was last asked about: some stay without a verdict for long, and must not hold up the others. */
const askedAt = new Map<string, number>();
let asked = 0;

/**
 * Reads the portal's verdicts on the company's documents and tells them to the queue's owner. With
 * `probeDetails` a document is also asked for itself where the portal's list still lags.
 */
export async function pollStatuses(
  login: PortalLogin,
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
        const outcome = await tellVerdict(login, submission, copy);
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

async function readPending({ taxRin }: PortalLogin, refused: ReadonlySet<string>): Promise<Submission[]> {
  const [submissions, ids] = [await loadSubmitted(), await queueIds()];
  const isOurs = (one: Submission) => isOwned(one, { rin: taxRin }) && ids.has(one.record.item_id);
  return submissions
    .filter((one) => isAwaitingVerdict(one) && isOurs(one) && !refused.has(one.key))
    .sort((a, b) => (askedAt.get(a.key) ?? 0) - (askedAt.get(b.key) ?? 0));
}

type JudgedCopy = PortalDocInfo & { verdict: Verdict };

async function judgedCopy(
  login: PortalLogin,
  submission: Submission,
  probeDetails: boolean,
): Promise<JudgedCopy | undefined> {
  const listed = judged(await findInRecent(login, submission));
  if (listed || !probeDetails) return listed;
  const { internalId, record } = submission;
  return judged(await readPortalDocDetailsInfo(login.tabId, record.uuid ?? '', internalId));
}

function judged(copy: PortalDocInfo | undefined): JudgedCopy | undefined {
  const status = copy?.status.toLowerCase();
  if (copy && status === 'valid') return { ...copy, verdict: status };
  return copy && (status === 'invalid' || status === 'rejected')
    ? { ...copy, verdict: 'invalid' }
    : undefined;
}

async function tellVerdict(
  { tabId }: PortalLogin,
  submission: Submission,
  copy: JudgedCopy,
): Promise<Settled | 'refused' | 'later'> {
  const report = await reportOf(tabId, submission, copy);
  const told = runnerGetQueueAdapter()
    ? await reportLocally(submission, report)
    : await reportToServer(submission, report);
  if (told === 'refused' || told === 'later') return told;
  await changeSubmissions([submission], { final: told });
  const { uuid = '', long_id: longId = '' } = report;
  return { internalId: submission.internalId, uuid, longId, verdict: told };
}

async function reportOf(tabId: number, { record }: Submission, copy: JudgedCopy): Promise<StatusReport> {
  const uuid = record.uuid || copy.uuid;
  const longId = copy.longId || record.longId;
  const report: StatusReport = {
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
