import { normalizeReceipt } from '../../archive/normalize/receipt';
import { firstArray } from '../../portal/calls/answers';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import { rememberSkipped } from '../../queue/skipped';
import { stopRun } from '../../submissions/stop';
import { type DocumentOwner, putSubmissions } from '../../submissions/submitted';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import type { Run } from '../cycle/portal-login';
import { claimStop } from '../entering/claims';
import { NUMBER_TAKEN } from '../entering/refusal-text';
import type { ReceiptBatch } from './batch';
import { portalText } from './portal-text';
import { type ReceiptItem, receiptTotal } from './receipt-of';
import { numberOf } from './sent-batches';

export const SENT_ELSEWHERE = 'SENT_ELSEWHERE';

/** Of a batch, what no other device of the company sends; the chain leads through these alone. */
export async function claimed(
  run: Run,
  wanted: ReceiptBatch,
  fill: (items: readonly ReceiptItem[]) => Promise<ReceiptBatch>,
): Promise<{ batch: ReceiptBatch; skipped?: typeof SENT_ELSEWHERE }> {
  const items = wanted.receipts.map(({ item }) => item);
  const refused = await run.queue.claimReceipts(items.map(({ id }) => id));
  const free = items.filter(({ id }) => !refused.has(id));
  // As for invoices: another device may have gone on without this one.
  if (!(await run.queue.mayEnter())) {
    await run.queue.takeBackReceipts(free.map(({ id }) => id));
    throw stopRun('error', 'LEFT_BEHIND');
  }
  if (refused.size === 0) return { batch: wanted };
  const others = items.filter(({ id }) => refused.get(id) === 'LEASED');
  const [failure] = [...refused.values()].filter((code) => code !== 'LEASED');
  if (free.length === 0 && failure) throw claimStop(failure);
  if (others.length) await lookElsewhere(run, others);
  return { batch: await fill(free), ...(others.length && { skipped: SENT_ELSEWHERE }) };
}

/** The other device may be through with them; the portal's latest receipts tell, where it lets them be read. */
export async function lookElsewhere(run: Run, items: readonly ReceiptItem[]): Promise<void> {
  const { tabId, taxRin, queue } = run;
  const path = portalPath(PORTAL_PATHS.receiptRecent, { PageSize: 100, PageNo: 1 });
  const { body } = await portalFetch(tabId, 'GET', path);
  const listed = (firstArray(body, ['result', 'receipts']) ?? []).map(normalizeReceipt);
  const found: { item: ReceiptItem; uuid: string }[] = [];
  const open: string[] = [];
  for (const item of items) {
    const { id } = item;
    const number = portalText(numberOf(item)).trim();
    const copies = listed.filter((one) => one.internalId === number && isStanding(one));
    const own = copies.find(({ totalAmount }) => Math.abs(totalAmount - receiptTotal(item)) < 0.015);
    if (own) found.push({ item, uuid: own.uuid });
    else if (copies.some(({ totalAmount }) => totalAmount > 0))
      await queue.reportRejected({ id, claim_token: '' }, NUMBER_TAKEN);
    else open.push(id);
  }
  if (found.length) await takeUp(queue, found, { rin: taxRin, kind: 'receipt' });
  await rememberSkipped(new Map(open.map((id) => [id, SENT_ELSEWHERE])), queue.company);
}

/** An own one that the portal took and hasn't found invalid. */
const isStanding = ({ status, direction }: LedgerDocument) =>
  direction === 'sale' && (status === 'valid' || status === 'submitted');

/** On record, so that this device learns of the portal's verdict, too. */
async function takeUp(
  queue: InvoiceQueue,
  found: readonly { item: ReceiptItem; uuid: string }[],
  owner: DocumentOwner,
): Promise<void> {
  const at = Date.now();
  const documents = found.map(({ item, uuid }) => ({
    internalId: numberOf(item),
    record: { state: 'submitted', at, uuid, item_id: item.id, reported: true } as const,
  }));
  await putSubmissions(documents, owner);
  await queue.reportReceipts(found.map(({ item, uuid }) => ({ id: item.id, uuid })));
}
