import type { InvoiceQueue } from '../../queue/invoice-queue';
import { groupBy } from '../../shared/group-by';
import { ignoreStop } from '../../submissions/stop';
import {
  changeSubmissions,
  isAwaitingVerdict,
  isOwned,
  loadSubmitted,
  type Submission,
  watchedSubmissions,
} from '../../submissions/submitted';
import type { StatusPoll } from '../verdicts/poll-statuses';
import { type ReceiptStates, stateReader } from './receipt-states';

const CALLS_MAX = 20;
/** So often the portal may say nothing of a receipt; then it is no longer asked. */
const SILENT_MAX = 5;

/** When each batch was last asked about, so that none holds up the others. */
const askedAt = new Map<string, number>();
let asked = 0;

/**
 * Learns what the portal found of the company's receipts: taking them said nothing of that. Gives how many it
 * found invalid.
 */
export async function followReceipts({ tabId, taxRin, queue }: StatusPoll): Promise<number> {
  const isOpen = (one: Submission) =>
    isOwned(one, { rin: taxRin, kind: 'receipt' }) && isAwaitingVerdict(one);
  const open = (await loadSubmitted()).filter(isOpen);
  const batches = [...groupBy(open, ({ key, record }) => record.call?.id ?? key)];
  batches.sort(([a], [b]) => (askedAt.get(a) ?? 0) - (askedAt.get(b) ?? 0));
  const reader = stateReader(tabId);
  const silent: Submission[] = [];
  for (const [id, batch] of batches) {
    if (reader.calls() >= CALLS_MAX) break;
    askedAt.set(id, ++asked);
    const isShown = await reader.read(batch).catch(ignoreStop);
    // The portal doesn't answer now; what it has told counts.
    if (isShown === undefined) break;
    // Its list may lag behind.
    const isEarly = isShown && watchedSubmissions(batch).length > 0;
    if (!isEarly) silent.push(...batch.filter(({ record }) => !reader.states.has(record.uuid ?? '')));
  }
  const invalid = await tellStates(queue, open, reader.states);
  // The queue doesn't know these any more.
  silent.push(
    ...open.filter(({ record }) => !record.judged && reader.states.get(record.uuid ?? '')?.verdict),
  );
  await countSilence(silent);
  return invalid;
}

/** Tells the queue what the portal found of these receipts, and then remembers it. */
export async function tellStates(
  queue: InvoiceQueue,
  receipts: readonly Submission[],
  states: ReceiptStates,
): Promise<number> {
  const verdicts = receipts.flatMap(({ record: { item_id: id = '', uuid = '' } }) => {
    const { verdict: status, reason: errors } = states.get(uuid) ?? {};
    return status ? [{ id, status, uuid, errors }] : [];
  });
  if (verdicts.length === 0) return 0;
  const known = await queue.judgeReceipts(verdicts);
  const told = receipts.filter(({ record }) => known.has(record.item_id ?? ''));
  const byVerdict = groupBy(told, ({ record }) => states.get(record.uuid ?? '')?.verdict);
  for (const [final, judged] of byVerdict)
    if (final) await changeSubmissions(judged, { final, judged: true });
  return byVerdict.get('invalid')?.length ?? 0;
}

async function countSilence(receipts: readonly Submission[]): Promise<void> {
  for (const [tries, silent] of groupBy(receipts, ({ record }) => (record.statusTries ?? 0) + 1))
    await changeSubmissions(silent, {
      statusTries: tries,
      ...(tries >= SILENT_MAX && { final: 'unsettled' }),
    });
}
