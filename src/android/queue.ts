import type { Company } from '../company/company';
import { linkedCompany } from '../company/linked-company';
import { corrected } from '../localfirst/invoice/edit-invoice';
import { type QuickInvoiceReply, takeWritten } from '../localfirst/invoice/quick-invoice';
import { followCopies, isLeftToCopy } from '../localfirst/queue/copies';
import { approvalFault, wasEntered } from '../localfirst/queue/decisions';
import { takeIn } from '../localfirst/queue/intake';
import type { LocalQueueItem } from '../localfirst/queue/records';
import type { DecisionReply } from '../localfirst/queue/replies';
import { freeNumber } from '../localfirst/queue/shared-number';
import { withChangeSeen } from '../localfirst/queue/source-change';
import { loadItems, queueTurn, repaintTable, saveItems } from '../localfirst/queue/store';
import type { Decision } from '../queue/invoice-queue';
import type { ApproveReply } from '../queue/messages';
import type { Failure } from '../shared/messages';
import { NOT_ON_PHONE } from '../shared/not-on-phone';
import { type Fields, fieldsOf } from '../shared/records';
import { correctedDocument, hasTableTax, isWritable, phoneDocument } from './document';

/**
 * The invoices that the owner writes and decides on the phone. Nothing is entered from here: they wait for a
 * computer, which gets them from the backup. Their records are those of a computer's own queue.
 */

type Items = Map<string, LocalQueueItem>;

/** One step after another, each with the records as the last one left them. */
async function turn<T>(step: (items: Items, company: Company) => T | Promise<T>): Promise<T> {
  return queueTurn(async () => {
    const company = await linkedCompany();
    const queue = await loadItems(company);
    const answer = await step(queue.items, company);
    followCopies(queue.items);
    await saveItems(queue, company);
    return answer;
  });
}

/** Puts the linked company's invoices into the table that the pages show; how many there are. */
export function showQueue(): Promise<number> {
  return queueTurn(async () => {
    const company = await linkedCompany();
    const queue = await loadItems(company);
    followCopies(queue.items);
    await saveItems(queue, company);
    await repaintTable(queue, company);
    return queue.items.size;
  });
}

/** What the item codes need of a queue. */
export async function codedQueue() {
  return {
    company: await linkedCompany(),
    updateAll: (change: (item: LocalQueueItem) => LocalQueueItem | null) =>
      turn((items) => {
        const changed = [...items.values()].flatMap((item) => change(item) ?? []);
        for (const item of changed) items.set(item.id, item);
        return changed;
      }),
  };
}

export async function decideAll(decision: Decision, ids: readonly string[]): Promise<ApproveReply> {
  const replies = await turn((items) => ids.map((id) => ({ ...decide(items, id, decision), id })));
  return { ok: true, done: replies.filter(({ ok }) => ok).length, results: replies };
}

function decide(items: Items, id: string, decision: Decision): DecisionReply {
  const item = items.get(id);
  if (!item) return { ok: false, error: 'NOT_FOUND' };
  // What a computer has begun to enter is for it to end.
  if (wasEntered(item) || !OPEN.includes(item.status)) return { ok: false, error: 'INVALID_STATE' };
  const fault = decision === 'approve' && approvalFault(item);
  if (fault) return fault;
  item.status = decision === 'approve' ? 'approved' : 'rejected';
  if (decision === 'reject') freeNumber(items, item);
  return { ok: true, id, status: item.status };
}

const OPEN: readonly string[] = ['review', 'approved', 'rejected'];

export async function createInvoice(invoice: Fields, isApproved: boolean): Promise<QuickInvoiceReply> {
  if (hasTableTax(invoice)) return NOT_ON_PHONE;
  return takeWritten(invoice, {
    company: await linkedCompany(),
    documentOf: phoneDocument,
    put: (raw) => turn(async (items, company) => (await takeIn(items, [raw], company))[0]!),
    giveUp: (id) =>
      turn((items) => {
        const copied = items.get(id);
        if (copied && isLeftToCopy(copied)) decide(items, id, 'reject');
      }),
    approve: async (id) => isApproved && (await decideAll('approve', [id])).done === 1,
  });
}

export async function noteSourceSeen(id: string): Promise<{ ok: true }> {
  await turn((items) => {
    const item = items.get(id);
    if (item) items.set(id, withChangeSeen(item));
  });
  return { ok: true };
}

export function editInvoice(
  id: string,
  patch: Fields,
): Promise<{ ok: true; item: LocalQueueItem } | Failure> {
  return turn((items) => {
    const item = items.get(id);
    if (!item) return { ok: false, error: 'INVOICE_NOT_FOUND' };
    const answer = corrected(item, patch, correctedDocument);
    if (!answer.ok) return answer;
    if (hasTableTax(patch) || !isWritable(fieldsOf(item.document))) return NOT_ON_PHONE;
    // Nobody has approved what is wrong now.
    if (answer.item.status === 'approved' && answer.item.problems.length > 0) answer.item.status = 'review';
    items.set(id, answer.item);
    return answer;
  });
}
