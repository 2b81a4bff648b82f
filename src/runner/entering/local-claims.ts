import { finishedDocument } from '../../documents/document-from-spec';
import { documentToSign } from '../../localfirst/document/line-codes';
import type { AdapterClaim, QueueAdapter, SubmittedMap } from '../../queue/adapter';
import type { HeldClaim } from '../../submissions/records';
import { isOwned, loadSubmitted } from '../../submissions/submitted';
import { liveCopy, readCopies } from '../portal/copies';
import { loadIssuer } from '../taxpayer/issuer';
import type { Claim, RunContext } from './context';
import { takeInvalid, takeListed } from './listed';

/** Claims from the queue that is kept on this device. */
export async function claimLocally(run: RunContext, adapter: QueueAdapter): Promise<Claim[]> {
  await loadIssuer(run);
  const answer = await adapter.claimBatch(run, await recordsInTheWay(run.taxRin));
  const { claimed = [], skipped = [] } = Array.isArray(answer) ? { claimed: answer } : answer;
  const items = new Map(adapter.items().map((item) => [item.id, item]));
  for (const { id, error } of skipped) {
    const item = items.get(id);
    if (!item || item.status === 'posting' || run.asked.has(id)) continue;
    run.asked.add(id);
    // Another device of the company has it, and may be through with it.
    const copies = await readCopies(run, item.internal_id);
    const copy = liveCopy(copies);
    if (copy?.uuid) await takeListed(run, item, copy);
    else if (error === 'LEASED') await takeInvalid(run, adapter, item, copies);
  }
  return claimed.filter(({ id }) => items.get(id)?.doc_kind !== 'receipt').map(localClaim);
}

/** The claim of an item that a wait kept, unless the item has moved on. */
export function heldLocally(adapter: QueueAdapter, { id, claim_token }: HeldClaim): Claim | undefined {
  const item = adapter.items().find((one) => one.id === id);
  const isHeld = item?.status === 'signing' && item.claim_token === claim_token;
  return isHeld && item.doc_kind === 'invoice' ? localClaim({ ...item, claim_token }) : undefined;
}

/** An invoice that the portal found invalid may be entered again, so its record is in nobody's way. */
async function recordsInTheWay(rin: string): Promise<SubmittedMap> {
  const submissions = await loadSubmitted();
  const standing = submissions.filter((one) => isOwned(one, { rin }) && one.record.final !== 'invalid');
  return Object.fromEntries(standing.map(({ internalId, record }) => [internalId, record]));
}

function localClaim({ id, internal_id, document, claim_token }: AdapterClaim): Claim {
  return {
    id,
    internal_id,
    claim_token,
    document: documentToSign(finishedDocument(document)),
    claimedAt: Date.now(),
  };
}
