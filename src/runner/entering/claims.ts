import { runnerGetQueueAdapter } from '../../queue/adapter';
import { erpCall } from '../../queue/server/erp-call';
import { fieldsOf, isFields, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { HeldClaim } from '../../submissions/records';
import { getRun, setRun } from '../../submissions/run-record';
import { RunStop, stopRun } from '../../submissions/stop';
import { readQueue } from '../cycle/queue-work';
import { loadIssuer } from '../taxpayer/issuer';
import type { Claim, RunContext } from './context';
import { claimLocally, heldLocally } from './local-claims';
import { noteSkipped } from './skipped';

const BATCH_MAX = 10;
const NOT_BOUND = 'ISSUER_INVALID_OR_NOT_BOUND_TAX_ID';

/** The next invoices to enter, handed out by their queue for this run alone. */
export function claimBatch(run: RunContext): Promise<Claim[]> {
  const adapter = runnerGetQueueAdapter();
  return adapter ? claimLocally(run, adapter) : claimFromServer(run);
}

async function claimFromServer(run: RunContext): Promise<Claim[]> {
  const { candidates } = await readQueue(run.taxRin);
  const ids = candidates
    .map(({ id }) => id)
    .filter((id) => !run.asked.has(id))
    .slice(0, BATCH_MAX);
  if (ids.length === 0) return [];
  // First, so that an incomplete profile of the company wastes no lease.
  const { issuer, activity } = await loadIssuer(run);
  const answer = await erpCall('POST', {
    action: 'claim',
    ids,
    issuer,
    ...(activity && { activity_code: activity }),
  });
  for (const id of ids) run.asked.add(id);
  if (!answer.ok) throw claimStop(answer.error);

  const skipped = listOf(answer.body.skipped).map(fieldsOf);
  await noteSkipped(run, skipped);
  const claims = listOf(answer.body.claimed).flatMap(serverClaim);
  if (claims.length === 0 && skipped.length && skipped.every(({ error }) => error === NOT_BOUND))
    throw stopRun('blocked', 'ISSUER_NOT_BOUND');
  // Ten that are refused must not hold up those behind them.
  return claims.length ? claims : claimFromServer(run);
}

function claimStop(error: string): RunStop {
  if (error === 'SERVER_UNREACHABLE')
    return new RunStop('error', error, 'السيرفر مش بيرد. هنحاول تاني في الدورة الجاية.');
  const code = error || 'CLAIM_FAILED';
  return new RunStop('error', code, `تعذّر حجز الفواتير من السيرفر (${code}).`);
}

/** Receipts are never entered as invoices. */
function serverClaim(given: unknown): Claim[] {
  const item = fieldsOf(given);
  if (item.doc_kind === 'receipt' || !isFields(item.document)) return [];
  return [
    {
      id: asText(item.id),
      internal_id: asText(item.internal_id),
      document: item.document,
      claim_token: asText(item.claim_token),
      issuer_from_portal: item.issuer_from_portal === true,
      claimedAt: Date.now(),
    },
  ];
}

/** The claims that a wait kept, as far as they can be renewed. */
export async function resumeHeld(): Promise<Claim[]> {
  const { held = [] } = await getRun();
  if (held.length === 0) return [];
  const adapter = runnerGetQueueAdapter();
  const claims: Claim[] = [];
  for (const one of held) {
    const claim = adapter ? heldLocally(adapter, one) : await renewClaim(one);
    if (claim) claims.push(claim);
  }
  await setRun({ held: [] });
  return claims;
}

/** One claim under a new lease; undefined when the server has given it away. */
export async function renewClaim({ id, claim_token }: HeldClaim): Promise<Claim | undefined> {
  const answer = await erpCall('POST', { action: 'claim', ids: [id], claim_token });
  return answer.ok ? listOf(answer.body.claimed).flatMap(serverClaim)[0] : undefined;
}
