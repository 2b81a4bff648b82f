import { INTERNAL_SENDER } from '../../core/senders';
import { runSign } from '../../core/sign-gate/sign-gate';
import type { PortalResult } from '../../portal/calls/answers';
import { guardPortal, isRefused } from '../../portal/calls/guard-portal';
import { PORTAL_PATHS } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import { clearResign, markResign, resignMarks } from '../../queue/resign';
import { setRun } from '../../submissions/run-record';
import { stopRun } from '../../submissions/stop';
import { canonicalOrder } from '../checks/serialize';
import { type SigningEntry, verifySignables, verifySignedDocs } from '../checks/signing-data';
import { signStop } from '../cycle/sign-stop';
import { type Claim, heldOf, type RunContext } from './context';
import { refusalText } from './refusal-text';
import { reportAllRejected } from './reports';
import { type SignedClaim, submitBatch } from './submit-batch';

/**
 * Has the portal compute what is to be signed, proves that against the claimed documents, signs it and
 * submits it. Nothing is signed that the owner did not approve exactly so.
 */
export async function enterBatch(run: RunContext, claims: readonly Claim[]): Promise<void> {
  // The portal keeps members in this order: the copy that is proved is the one that is sent.
  const batch = claims.map((claim) => ({ ...claim, document: canonicalOrder(claim.document) }));
  const answer = await askSignables(run, batch);
  if (isRefused(answer)) return enterWithoutRefused(run, batch, answer);
  if (guardPortal(answer).status !== 200) throw stopRun('blocked', 'PORTAL_CHANGED');
  const proved = await prove(run, batch, answer.body);
  await submitBatch(run, await sign(proved.claims, proved.entries));
}

function askSignables({ tabId }: RunContext, batch: readonly Claim[]): Promise<PortalResult> {
  const documents = batch.map(({ document }) => JSON.stringify(document));
  const body = { documents, signatureTypeCode: 'I' };
  return portalFetch(tabId, 'PUT', PORTAL_PATHS.signable, body, undefined, 'application/json-patch+json');
}

/** One faulty document has its whole batch refused; asked alone, each shows whether it is that one. */
async function enterWithoutRefused(
  run: RunContext,
  batch: readonly Claim[],
  answer: PortalResult,
): Promise<void> {
  const good: Claim[] = [];
  const refused: { claim: Claim; alone: PortalResult }[] = [];
  for (const claim of batch.length > 1 ? batch : []) {
    const alone = await askSignables(run, [claim]);
    if (isRefused(alone)) refused.push({ claim, alone });
    else if (guardPortal(alone).status === 200) good.push(claim);
    else throw stopRun('blocked', 'PORTAL_CHANGED');
  }
  if (good.length === 0 || refused.length === 0)
    return reportAllRejected(run.queue, batch, refusalText('PORTAL_VALIDATION', answer));
  for (const { claim, alone } of refused)
    await run.queue.reportRejected(claim, refusalText('PORTAL_VALIDATION', alone));
  await enterBatch(run, good);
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
