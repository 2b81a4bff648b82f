import type { Company } from '../../company/company';
import { fieldsOf, listOf, textOf } from '../../shared/records';
import type { Decision } from '../invoice-queue';
import { changeItems, dropGone, queueItems } from '../items-store';
import type { ApproveResult, DecideReply } from '../messages';
import type { QueueStatus } from '../records';
import { markResign } from '../resign';
import { forgetSkipped } from '../skipped';
import type { AskErp } from './erp-call';

/** Most ids in one call. */
const CHUNK = 25;
const DECIDED = { approve: 'approved', reject: 'rejected' } as const;

/** By their ids, the account server's invoices are told from this device's. */
export function isServerId(id: string): boolean {
  return /^[0-9a-f]{32}$/.test(id);
}

export async function decideOnServer(
  ask: AskErp,
  action: Decision,
  given: readonly string[],
  company: Company,
): Promise<DecideReply> {
  const ids = given.filter(isServerId);
  if (ids.length === 0) return { ok: false, error: 'NO_IDS' };
  const results: ApproveResult[] = [];
  for (let start = 0; start < ids.length; start += CHUNK) {
    const chunk = ids.slice(start, start + CHUNK);
    if (action === 'approve') await renewSignatures(chunk);
    const answer = await ask('POST', { action, ids: chunk });
    if (!answer.ok) return { ok: false, error: answer.error, done: countDone(results) };
    results.push(...(await patchItems(listOf(answer.body.results), DECIDED[action])));
    if (action === 'approve') await forgetSkipped(chunk, company);
  }
  return { ok: true, done: countDone(results), results };
}

/** The portal refused what was signed for an invalid document; sent again, it needs a new signature. */
async function renewSignatures(ids: readonly string[]): Promise<void> {
  const items = await queueItems();
  const refused = ids.map((id) => items.get(id)).filter((item) => item?.status === 'invalid');
  await markResign(refused.flatMap((item) => [item?.id ?? '', item?.internal_id ?? '']));
}

/** Takes over what the server decided about each item. */
async function patchItems(answers: readonly unknown[], decided: QueueStatus): Promise<ApproveResult[]> {
  const results = answers.map(fieldsOf);
  const done = new Set<unknown>();
  await changeItems((items) => {
    dropGone(items, results);
    for (const { id, ok, status, error } of results) {
      const item = items.get(textOf(id));
      // There it was approved all along: only this device had held it.
      const isApproved = item?.recalled && decided === 'approved' && error === 'INVALID_ITEM_STATE';
      if (ok !== true && !isApproved) continue;
      done.add(id);
      const now = (textOf(status) as QueueStatus) || decided;
      if (item) items.set(item.id, { ...item, status: now, legacy: false, recalled: false });
    }
    return {};
  });
  return results.map(({ id, error }) => ({
    id: textOf(id),
    ok: done.has(id),
    error: done.has(id) ? '' : textOf(error),
  }));
}

function countDone(results: readonly ApproveResult[]): number {
  return results.filter(({ ok }) => ok).length;
}
