import { INTERNAL_SENDER } from '../../core/senders';
import { runSign } from '../../core/sign-gate/sign-gate';
import type { PortalResult } from '../../portal/calls/answers';
import { guardPortal, isRefused } from '../../portal/calls/guard-portal';
import { PORTAL_PATHS } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import { KEY_Q_SKIPPED } from '../../queue/records';
import { clearResign, markResign, resignMarks } from '../../queue/resign';
import { rememberSkipped, skippedOf } from '../../queue/skipped';
import { NOT_PREPARED } from '../../queue/status';
import { pause } from '../../shared/pause';
import { storedRecord } from '../../shared/storage';
import { setRun } from '../../submissions/run-record';
import { stopRun } from '../../submissions/stop';
import { canonicalOrder } from '../checks/serialize';
import { type SigningEntry, verifySignables, verifySignedDocs } from '../checks/signing-data';
import { signStop } from '../cycle/sign-stop';
import { type Claim, heldOf, type RunContext } from './context';
import { refusalText } from './refusal-text';
import { reportAllRejected } from './reports';
import { type SignedClaim, submitBatch } from './submit-batch';

/** What is waited before the portal is asked once more for a batch at which it failed. */
const PATIENCE_MS = [2000, 5000];
/** Until the next reading of the queue. */
const FIRST_WAIT_MS = 4 * 60_000;

/**
 * Has the portal compute what is to be signed, proves that against the claimed documents, signs it and
 * submits it. Nothing is signed that the owner did not approve exactly so.
 */
export async function enterBatch(run: RunContext, claims: readonly Claim[]): Promise<void> {
  // The portal keeps members in this order: the copy that is proved is the one that is sent.
  const batch = claims.map((claim) => ({ ...claim, document: canonicalOrder(claim.document) }));
  const answer = await askPatiently(run, batch);
  if (isRefused(answer) || fails(answer)) return enterOneByOne(run, batch, answer);
  if (guardPortal(answer).status !== 200) throw stopRun('blocked', 'PORTAL_CHANGED');
  run.isPreparing = true;
  const proved = await prove(run, batch, answer.body);
  await submitBatch(run, await sign(proved.claims, proved.entries));
}

function askSignables({ tabId }: RunContext, batch: readonly Claim[]): Promise<PortalResult> {
  const documents = batch.map(({ document }) => JSON.stringify(document));
  const body = { documents, signatureTypeCode: 'I' };
  return portalFetch(tabId, 'PUT', PORTAL_PATHS.signable, body, undefined, 'application/json-patch+json');
}

async function askPatiently(run: RunContext, batch: readonly Claim[]): Promise<PortalResult> {
  let answer = await askSignables(run, batch);
  for (const wait of PATIENCE_MS) {
    if (!fails(answer)) break;
    await pause(wait);
    answer = await askSignables(run, batch);
  }
  return answer;
}

/** An error of the portal, or a page in place of its answer. */
const fails = ({ status = 0 }: PortalResult) => status >= 500;

/**
 * One faulty document has its whole batch refused, or lets the portal fail at all of it; asked alone, each shows
 * whether it is that one.
 */
async function enterOneByOne(run: RunContext, batch: readonly Claim[], answer: PortalResult): Promise<void> {
  const good: Claim[] = [];
  const refused: { claim: Claim; alone: PortalResult }[] = [];
  const failed: Claim[] = [];
  for (const claim of batch) {
    const alone = batch.length > 1 ? await askSignables(run, [claim]) : answer;
    if (fails(alone)) failed.push(claim);
    else if (isRefused(alone)) refused.push({ claim, alone });
    else if (guardPortal(alone).status === 200) good.push(claim);
    else throw stopRun('blocked', 'PORTAL_CHANGED');
  }
  const areAllGood = good.length === batch.length;
  if (areAllGood && isRefused(answer))
    return reportAllRejected(run.queue, batch, refusalText('PORTAL_VALIDATION', answer));
  for (const { claim, alone } of refused)
    await run.queue.reportRejected(claim, refusalText('PORTAL_VALIDATION', alone));
  run.isPreparing ||= failed.length < batch.length;
  // Twice in a row at all that it is asked for: nothing tells that these documents are at fault.
  if (!run.isPreparing && run.unprepared.length > 0) throw stopRun('error', 'PORTAL_ERROR');
  run.unprepared.push(...failed);
  // Together they may be too much for it.
  for (const part of areAllGood ? good.map((claim) => [claim]) : [good])
    if (part.length > 0) await enterBatch(run, part);
}

/**
 * Invoices at which the portal fails, while it prepares others, wait, so that they hold up none: first for minutes, since
 * it may have failed at whatever it got then, and for an hour once it fails at them again. Where it prepared nothing, it
 * is an outage.
 */
export async function putOffUnprepared({ queue, unprepared, isPreparing }: RunContext): Promise<void> {
  const before = skippedOf(await storedRecord(KEY_Q_SKIPPED), queue.company);
  const isKnown = ({ id }: Claim) => before[id]?.code === NOT_PREPARED;
  if (!isPreparing && !unprepared.every(isKnown)) throw stopRun('error', 'PORTAL_ERROR', heldOf(unprepared));
  const codes = (claims: readonly Claim[]) => new Map(claims.map(({ id }) => [id, NOT_PREPARED]));
  await rememberSkipped(codes(unprepared.filter(isKnown)), queue.company);
  await rememberSkipped(codes(unprepared.filter((one) => !isKnown(one))), queue.company, FIRST_WAIT_MS);
  await queue.release(unprepared);
}

/** Leaves only documents whose digest is that of the very document which was claimed. */
async function prove(run: RunContext, batch: readonly Claim[], body: unknown) {
  const numbers = batch.map(({ internal_id }) => internal_id);
  const signables = await verifySignables(body, numbers);
  if (!signables.ok) {
    if (signables.code === 'SHAPE') throw stopRun('blocked', 'PORTAL_CHANGED');
    return refuseAll(run, batch, signables.code);
  }
  const { entries } = signables;
  const check = await verifySignedDocs(batch, entries);
  if (check.ok) return { claims: batch, entries };
  const code = 'SIGNED_DOC_MISMATCH';
  const isBad = (number: string) => check.bad.includes(number);
  if (check.unmatched || numbers.every(isBad)) return refuseAll(run, batch, code);
  const claims = batch.filter(({ internal_id }) => !isBad(internal_id));
  const bad = batch.filter(({ internal_id }) => isBad(internal_id));
  await reportAllRejected(run.queue, bad, `VERIFY_FAILED: ${code}`);
  return { claims, entries: entries.filter(({ internalId }) => !isBad(internalId)) };
}

async function refuseAll(run: RunContext, batch: readonly Claim[], code: string): Promise<never> {
  await reportAllRejected(run.queue, batch, `VERIFY_FAILED: ${code}`);
  throw stopRun('blocked', 'VERIFY_FAILED');
}

/** One request and one PIN for the whole batch. */
async function sign(claims: readonly Claim[], entries: readonly SigningEntry[]): Promise<SignedClaim[]> {
  const byNumber = new Map(claims.map((claim) => [claim.internal_id, claim]));
  const ordered = entries.map(({ internalId, digest }) => ({ claim: byNumber.get(internalId)!, digest }));
  const marks = await resignMarks();
  const isAnew = ({ resign, internal_id, id }: Claim) => resign || marks.has(internal_id) || marks.has(id);
  const digests = ordered.map(({ digest }) => digest);
  const dropSigned = ordered.filter(({ claim }) => isAnew(claim)).map(({ digest }) => digest);

  await setRun({ phase: 'entering', text: `جاري التوقيع الإلكتروني بالفلاشة (${digests.length})…` });
  const reply = await runSign({ digests, ...(dropSigned.length && { dropSigned }) }, INTERNAL_SENDER);
  // The stored signature is lost, and nothing was submitted with it: the next run has a new one made.
  if (!reply.ok && reply.error === 'DUPLICATE') await markResign(claims.map(({ id }) => id));
  if (!reply.ok) throw signStop(reply, heldOf(claims));
  await clearResign(claims.flatMap(({ internal_id, id }) => [internal_id, id]));
  await setRun({ tokenWaitSince: 0, outageSince: 0 });
  return ordered.map(({ claim }, index) => ({ claim, signature: reply.signatures[index]! }));
}
