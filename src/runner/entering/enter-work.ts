import type { RunRecord } from '../../submissions/records';
import { getRun, setRun } from '../../submissions/run-record';
import { RunStop } from '../../submissions/stop';
import { isOwned, loadSubmitted } from '../../submissions/submitted';
import { touchLock } from '../cycle/lock';
import type { Run } from '../cycle/portal-login';
import { readQueue } from '../cycle/queue-work';
import { ensureSigner } from '../cycle/signer';
import { openLists } from '../portal/copies';
import { pollStatuses } from '../verdicts/poll-statuses';
import type { Work } from '../work';
import { claimBatch, resumeHeld } from './claims';
import { type Claim, heldOf, type RunContext } from './context';
import { endRun } from './end-run';
import { putOffUnprepared } from './enter-batch';
import { reportLate } from './late-reports';
import { processBatch } from './process-batch';
import { findReferred } from './referred';
import { resolveUnresolved } from './unresolved';

const ENTERING: RunRecord = {
  phase: 'entering',
  code: '',
  text: 'جاري إدخال الفواتير على البوابة…',
};
const RUN_MAX_BATCHES = 10;
const RUN_POLL_TRIES = 6;

/** The work of a run that is logged in: first what earlier runs left open, then batch by batch. */
export async function enterWork(entering: Run, work: Work): Promise<void> {
  const total = work.candidates.length + work.unresolved.length;
  const findListed = openLists(entering);
  const run: RunContext = {
    ...entering,
    total,
    added: [],
    notes: [],
    asked: new Set(),
    findListed,
    unprepared: [],
  };
  await setRun({ ...ENTERING, done: 0, total });
  await reportLate(run, work.toReport);
  await resolveUnresolved(run, work.unresolved);

  if (await hasToSign(run)) {
    await ensureSigner(run.taxRin);
    await enterBatches(run, work.candidates);
  }

  await setRun({ phase: 'verifying', code: '', text: 'بنتأكد من حالة الفواتير عند الضرائب…' });
  await pollStatuses(run, RUN_POLL_TRIES);
  await endRun(run);
}

/** What is only to be told or looked for needs no token. */
async function hasToSign(run: RunContext): Promise<boolean> {
  const { held = [] } = await getRun();
  return held.length > 0 || (await readQueue(run.queue, run)).candidates.length > 0;
}

async function enterBatches(run: RunContext, candidates: Work['candidates']): Promise<void> {
  await findReferred(run, candidates);

  let batch = await resumeHeld(run);
  for (let count = 0; count < RUN_MAX_BATCHES; count++) {
    if (batch.length === 0) batch = await claimBatch(run);
    if (batch.length === 0) break;
    await touchLock();
    await setRun(ENTERING);
    await holdingClaims(run, batch);
    batch = [];
  }
  await putOffUnprepared(run);
}

/** Where a batch has to wait, the claims of which nothing has left yet are kept for the next run. */
async function holdingClaims(run: RunContext, batch: readonly Claim[]): Promise<void> {
  try {
    await processBatch(run, batch);
  } catch (failure) {
    if (!(failure instanceof RunStop) || failure.held.length) throw failure;
    const { kind, code, text } = failure;
    const left = heldOf(await withoutRecord(run, batch));
    if (KEEPS_CLAIMS.includes(kind)) throw new RunStop(kind, code, text, left);
    await run.queue.release(left);
    throw failure;
  }
}

const KEEPS_CLAIMS: readonly string[] = ['wait_login', 'wait_token', 'wait_pin', 'halted', 'error'];

async function withoutRecord(run: RunContext, batch: readonly Claim[]): Promise<Claim[]> {
  const owner = { rin: run.taxRin };
  const recorded = (await loadSubmitted()).filter((one) => isOwned(one, owner));
  const numbers = new Set(recorded.map(({ internalId }) => internalId));
  const kept: Claim[] = [];
  for (const claim of batch) {
    // An invoice may have gone back to approved; it is then claimed anew.
    const isHeld = !numbers.has(claim.internal_id) && (await run.queue.standOf(claim.id)) === 'claimed';
    if (isHeld) kept.push(claim);
  }
  return kept;
}
