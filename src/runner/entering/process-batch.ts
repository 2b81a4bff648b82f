import { completeBuyer } from '../../documents/buyer';
import { docField } from '../../portal/calls/answers';
import { namedSeller } from '../../queue/item';
import { markResign } from '../../queue/resign';
import { isRecent } from '../../shared/recent';
import { type Fields, isFields } from '../../shared/records';
import { isSameNumber, westernDigits } from '../../shared/typed-figure';
import { RUN_TEXT } from '../../submissions/run-text';
import { ignoreStop } from '../../submissions/stop';
import {
  archiveSubmission,
  changeSubmissions,
  deadAttempts,
  findSubmission,
  type Submission,
} from '../../submissions/submitted';
import { findCopies, findInRecent, isDeadPortalDoc, liveCopy } from '../portal/copies';
import { isOfAnother } from '../portal/likeness';
import { isListedUntil, LIST_LAG_MS, newestListed } from '../portal/recent-documents';
import { wentAsReceipt } from '../receipts/sent-elsewhere';
import { applyIssuer, loadIssuer, needsIssuer } from '../taxpayer/issuer';
import { type Claim, loadDrafts, type RunContext } from './context';
import { enterBatch } from './enter-batch';
import { takeListed } from './listed';
import { NUMBER_TAKEN } from './refusal-text';
import { mayStandRenumbered } from './renumbered';
import { reportSubmitted } from './reports';

const WRONG_NUMBER = 'VERIFY_FAILED: UNAPPROVED_DOCUMENT';
const DRAFT_EXISTS = 'DRAFT_EXISTS_IN_PORTAL: فيه مسودة بنفس الرقم على البوابة، امسحها الأول.';

/** Enters those invoices of a batch that neither our records nor the portal know. */
export async function processBatch(run: RunContext, batch: readonly Claim[]): Promise<void> {
  const claims = batch.filter((claim) => ['', run.taxRin].includes(namedSeller(claim)));
  // Their claims end by themselves, and a run under their company's login takes them up.
  if (claims.length < batch.length && !run.notes.includes(RUN_TEXT.OTHER_SELLER))
    run.notes.push(RUN_TEXT.OTHER_SELLER);
  const fresh = new Map<string, Claim>();
  for (const claim of claims) {
    const { internal_id: number, document } = claim;
    // Each of these would have the portal's answer for the whole batch look wrong.
    if (docField(document, ['internalID', 'internalId']) !== number)
      await run.queue.reportRejected(claim, WRONG_NUMBER);
    else if (fresh.has(westernDigits(number))) await run.queue.reportRejected(claim, NUMBER_TAKEN);
    else if (await isFresh(run, claim)) fresh.set(westernDigits(number), claim);
  }
  if (fresh.size === 0) return;
  const complete: Claim[] = [];
  // The signature covers both parties.
  for (const claim of fresh.values()) {
    const document = withBuyer(claim.document);
    complete.push({
      ...claim,
      document: needsIssuer(claim) ? applyIssuer(document, await loadIssuer(run)) : document,
    });
  }
  await enterBatch(run, complete);
}

function withBuyer(document: Fields): Fields {
  return isFields(document.receiver) ? { ...document, receiver: completeBuyer(document.receiver) } : document;
}

/** False for an invoice that was, or may have been, entered before; its queue learns what is known of it. */
async function isFresh(run: RunContext, claim: Claim): Promise<boolean> {
  const { internal_id: internalId, id: item_id, claim_token } = claim;
  const known = await findSubmission(internalId, { rin: run.taxRin });
  const death = known && (await causeOfDeath(run, known));
  if (known && death) {
    // Stored first: the same document has the same digest, whose old signature the portal refused.
    claim.resign = true;
    await markResign([internalId, item_id]);
    await archiveSubmission(known, death);
  } else if (known && isOfAnother(known.record, claim, await queuedIds(run))) {
    await run.queue.reportRejected(claim, NUMBER_TAKEN);
    return false;
  } else if (known) {
    // What "posting" and "unknown" became, only the portal's list tells.
    if (known.record.state === 'submitted' && known.record.uuid) {
      // The queue that offers it again has not kept the verdict either.
      await changeSubmissions([known], { item_id, claim_token, reported: false, final: undefined });
      await reportSubmitted(run.queue, known);
    }
    return false;
  }

  // Read first: all that the portal took in before its newest is then in what is searched.
  const isListed = await isListedByNow(run, claim.contested_at);
  const { copies, isTaken } = await findCopies(run, claim);
  const copy = liveCopy(copies);
  if (copy?.uuid) {
    await takeListed(run, claim, copy);
    return false;
  }
  if (isTaken) {
    await run.queue.reportRejected(claim, NUMBER_TAKEN);
    return false;
  }
  if (!isListed) return false;
  if (await mayStandRenumbered(run, claim)) return false;
  // Where the portal's receipts can't be read now, it waits alone.
  if (claim.was_contested && (await wentAsReceipt(run, claim).catch(ignoreStop)) !== false) return false;
  // The list may not have the last attempt yet.
  claim.deadCopies = [...(await deadAttempts(internalId)), ...copies.map(({ uuid }) => uuid)].filter(Boolean);
  if ((await loadDrafts(run)).some((draft) => isSameNumber(draft.internalId, internalId))) {
    await run.queue.reportRejected(claim, DRAFT_EXISTS);
    return false;
  }
  return true;
}

/** Whether the portal's list, which may lag, has what another device entered until a time. */
async function isListedByNow({ tabId }: RunContext, time: number | undefined): Promise<boolean> {
  if (time === undefined || !isRecent(time, LIST_LAG_MS)) return true;
  return isListedUntil(await newestListed(tabId), time);
}

async function queuedIds({ queue }: RunContext): Promise<ReadonlySet<string>> {
  return new Set((await queue.items()).map(({ id }) => id));
}

/** Why the portal disregards an earlier attempt; null where it stands, or nobody knows. */
async function causeOfDeath(run: RunContext, known: Submission): Promise<'invalid' | 'portal_dead' | null> {
  const { state, uuid, final } = known.record;
  if (state !== 'submitted' || !uuid) return null;
  if (final) return final === 'invalid' ? final : null;
  const copy = await findInRecent(run, known);
  return copy?.uuid === uuid && isDeadPortalDoc(copy) ? 'portal_dead' : null;
}
