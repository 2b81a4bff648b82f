import type { Refusal } from '../../queue/invoice-queue';
import { rememberSkipped } from '../../queue/skipped';
import { fieldsOf } from '../../shared/records';
import { ignoreStop, stopRun } from '../../submissions/stop';
import type { Run } from '../cycle/portal-login';
import { claimStop } from '../entering/claims';
import { takeListed } from '../entering/listed';
import { noteSkipped } from '../entering/skipped';
import { findCopies, liveCopy, openLists } from '../portal/copies';
import type { ReceiptItem } from './receipt-of';
import { numberOf } from './sent-batches';
import { takeSentReceipts } from './sent-elsewhere';

const SENT_ELSEWHERE = 'SENT_ELSEWHERE';

/** Claims receipts, and gives those that no other device of the company sends. */
export async function claimed(run: Run, items: readonly ReceiptItem[]): Promise<ReceiptItem[]> {
  const refused = await run.queue.claimReceipts(items.map(({ id }) => id));
  let free = items.filter(({ id }) => !refused.has(id));
  // As for invoices: another device may have gone on without this one.
  if (!(await run.queue.mayEnter())) {
    await run.queue.takeBackReceipts(free.map(({ id }) => id));
    throw stopRun('error', 'LEFT_BEHIND');
  }
  // The portal's list may not have had these yet when another device turned out to have sent them.
  const isContested = ({ was_contested }: ReceiptItem) => was_contested === true;
  const contested = free.filter(isContested);
  const unsent = await takeSentReceipts(run, contested).catch(ignoreStop);
  // Where it can't be read now, they wait alone.
  if (!unsent) await leaveElsewhere(run, contested);
  free = free.filter((item) => !isContested(item) || unsent?.includes(item));
  free = await withoutInvoices(run, free, isContested);
  const others = items.filter(({ id }) => refused.get(id)?.error === 'LEASED');
  const [failure] = [...refused.values()].filter(({ error }) => error !== 'LEASED');
  if (free.length === 0 && failure) throw claimStop(failure.error);
  if (others.length) await lookElsewhere(run, others, refused);
  return free;
}

/**
 * The other device may be through with them; of those whose kind was changed here it may have made invoices. What the
 * portal doesn't tell of waits.
 */
export async function lookElsewhere(
  run: Run,
  items: readonly ReceiptItem[],
  refused: ReadonlyMap<string, Refusal> = new Map(),
): Promise<void> {
  const mayBeInvoice = ({ id }: ReceiptItem) => refused.get(id)?.isOtherKind === true;
  // Where the portal's receipts can't be read now, these alone wait.
  const unsent = (await takeSentReceipts(run, items).catch(ignoreStop)) ?? [];
  const open = await withoutInvoices(run, unsent, mayBeInvoice);
  const isStuck = ({ id }: ReceiptItem) => refused.get(id)?.isStuck === true;
  await leaveElsewhere(
    run,
    open.filter((item) => !isStuck(item)),
  );
  await noteSkipped(
    run,
    open.filter(isStuck).map(({ id }) => ({ id, ...refused.get(id)! })),
  );
}

function leaveElsewhere({ queue }: Run, items: readonly ReceiptItem[]): Promise<void> {
  return rememberSkipped(new Map(items.map(({ id }) => [id, SENT_ELSEWHERE])), queue.company);
}

/**
 * Settles those that another device has entered as invoices by now, and gives the others. One of which the portal
 * doesn't tell now waits alone.
 */
async function withoutInvoices(
  run: Run,
  items: readonly ReceiptItem[],
  mayBeInvoice: (item: ReceiptItem) => boolean,
): Promise<ReceiptItem[]> {
  const findListed = openLists(run);
  const left: ReceiptItem[] = [];
  for (const item of items) {
    const sale = { id: item.id, internal_id: numberOf(item), document: fieldsOf(item.document) };
    const found = mayBeInvoice(item)
      ? await findCopies({ ...run, findListed }, sale).catch(ignoreStop)
      : { copies: [] };
    if (!found) continue;
    const copy = liveCopy(found.copies);
    if (copy?.uuid) await takeListed(run, sale, copy);
    else left.push(item);
  }
  return left;
}
