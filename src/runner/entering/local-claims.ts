import { documentProblems } from '../../documents/checks/document-problems';
import { equationProblems } from '../../documents/checks/equation-problems';
import { type DocumentSpec, documentFromSpec } from '../../documents/document-from-spec';
import type { AdapterClaim, AdapterItem, QueueAdapter, SubmittedMap } from '../../queue/adapter';
import { type Fields, fieldsOf } from '../../shared/records';
import { loadIssuer } from '../issuer';
import type { HeldClaim } from '../records';
import { isOwned, loadSubmitted } from '../submitted';
import type { Claim, RunContext } from './context';

/** Claims from the queue that is kept on this device. */
export async function claimLocally(run: RunContext, adapter: QueueAdapter): Promise<Claim[]> {
  await loadIssuer(run);
  const answer = await adapter.claimBatch(run, await recordsInTheWay(run.taxRin));
  const claimed = Array.isArray(answer) ? answer : (answer.claimed ?? []);
  const kinds = new Map(adapter.items().map(({ id, doc_kind }) => [id, doc_kind]));
  const claims: Claim[] = [];
  for (const one of claimed) {
    if (kinds.get(one.id) === 'receipt') continue;
    const claim = localClaim(one);
    const problems = problemsOf(one, claim);
    if (problems.length) await giveBack(adapter, one, problems);
    else claims.push(claim);
  }
  return claims;
}

/** The claim of an item that a wait kept, unless the item has moved on. */
export function heldLocally(adapter: QueueAdapter, { id, claim_token }: HeldClaim): Claim | undefined {
  const item = adapter.items().find((one) => one.id === id);
  if (!item || item.doc_kind === 'receipt' || !['signing', 'approved'].includes(item.status))
    return undefined;
  return localClaim({ ...item, claim_token: claim_token || item.claim_token || '' });
}

/** An invoice that the portal found invalid may be entered again, so its record is in nobody's way. */
async function recordsInTheWay(rin: string): Promise<SubmittedMap> {
  const submissions = await loadSubmitted();
  const standing = submissions.filter((one) => isOwned(one, { rin }) && one.record.final !== 'invalid');
  return Object.fromEntries(standing.map(({ internalId, record }) => [internalId, record]));
}

function localClaim({ id, internal_id, document, claim_token }: AdapterClaim): Claim {
  return { id, internal_id, claim_token, document: builtDocument(document), claimedAt: Date.now() };
}

/** Connectors hand over a specification; what can't be built shows in the checks as an empty document. */
function builtDocument(document: AdapterItem['document']): Fields {
  if (!isSpec(document)) return fieldsOf(document);
  try {
    return { ...documentFromSpec(document) };
  } catch {
    return {};
  }
}

function isSpec(document: AdapterItem['document']): document is DocumentSpec {
  return document !== null && 'lines' in document && !('invoiceLines' in document);
}

/** Only what was built here has not been checked before. */
function problemsOf({ document }: AdapterClaim, claim: Claim): string[] {
  if (!isSpec(document)) return [];
  return [...equationProblems(claim.document), ...documentProblems(claim.document)];
}

async function giveBack(
  adapter: QueueAdapter,
  claim: AdapterClaim,
  problems: readonly string[],
): Promise<void> {
  await adapter.reportRejected(claim, claim.claim_token, problems.join(', '));
  await adapter.updateItem(claim.id, (item) => ({ ok: true, item: { ...item, problems } }));
}
