import type { Company } from '../../company/company';
import {
  type AdapterItem,
  type DecisionReply,
  type PutReply,
  type QueueAdapter,
  runnerGetQueueAdapter,
} from '../../queue/adapter';
import { chain } from '../../shared/chain';
import type { Failure } from '../../shared/messages';
import { ensureLocalCompanyCdk, sessionOf } from '../company-key/company-key';
import { postStateOp, type StateChange } from '../state-client';
import { claimBatch, posting } from './claims';
import { approve, reapprove, reject } from './decisions';
import { takeIn } from './intake';
import type { LocalQueue } from './local-queue';
import { publish } from './mirror';
import type { LocalQueueItem } from './records';
import {
  reportCancelled,
  reportRejected,
  reportResult,
  reportSubmitted,
  resolve,
  setPortalStatus,
} from './reports';
import { loadItems, queueTurn, refreshItems, repaintTable, type StoredItems, saveItems } from './store';

export interface LocalQueueAdapter extends QueueAdapter {
  company_id: string;
  items(): LocalQueueItem[];
  /** Resolves once the stored queue was read; rejects when the company's key does not open. */
  ready(): Promise<unknown>;
  /** Puts this queue into the table that the pages show. Rejects when the company's key does not open. */
  show(): Promise<void>;
  /** As `put` for each, with one write for all. */
  putAll(raws: readonly unknown[]): Promise<PutReply[]>;
  /** Changes records in place, as `updateItem`; `change` gives the new record, or null to leave it. */
  updateAll(change: (item: LocalQueueItem) => LocalQueueItem | null): Promise<LocalQueueItem[]>;
}

type Started = LocalQueue & StoredItems;

/** A submission without an outcome for this long is told to the run. */
const UNRESOLVED_S = 1800;

/** One after another, beside the queue's own work: a server that hangs holds up no invoice. */
const outgoing = chain();

export function buildLocalQueueAdapter(company: Company): LocalQueueAdapter {
  let listed: LocalQueueItem[] = [];
  // Another account may have taken its place, whose invoices the table shows.
  const isShown = () => runnerGetQueueAdapter()?.company_id === company.id;
  let started = queueTurn(start);
  // Told to whoever asks for an operation.
  started.catch(() => undefined);

  async function start(): Promise<Started> {
    const stored = await loadItems(company);
    const key = await ensureLocalCompanyCdk(company);
    listed = [...stored.items.values()];
    return { ...stored, session: await sessionOf(key), epoch: key.epoch, outbox: [] };
  }

  /** Storage holds every change before the account server or the caller hears of it. */
  function turn<T>(operation: (queue: Started) => Promise<T>): Promise<T> {
    // A reload that comes later waits for this turn, which must not wait for the reload.
    const present = started;
    return queueTurn(async () => {
      const queue = await present;
      await refreshItems(queue, company);
      const answer = await operation(queue);
      await saveItems(queue, company, isShown());
      listed = [...queue.items.values()];
      for (const change of queue.outbox.splice(0)) void outgoing(() => sendChange(change));
      return answer;
    });
  }

  const show = () =>
    turn(async (queue) => {
      if (isShown()) await repaintTable(queue, company);
    });
  const copies = () => structuredClone(listed);
  const putAll = (raws: readonly unknown[]) =>
    turn(async (queue) => {
      const replies = await takeIn(queue.items, raws, company);
      for (const reply of replies)
        if (reply.ok && !reply.duplicate) await publish(queue, queue.items.get(reply.id)!);
      return replies;
    });

  const decideAll = (decision: 'approve' | 'reject', ids: readonly string[]) =>
    turn(async (queue) => {
      const decide = { approve, reject }[decision];
      const replies: DecisionReply[] = [];
      for (const id of ids) replies.push(await decide(queue, id));
      return replies;
    });

  const adapter: LocalQueueAdapter = {
    kind: 'local',
    __auto: true,
    company_id: company.id,
    items: copies,
    ready: () => started,
    show,
    async reload() {
      started = queueTurn(start);
      started.catch(() => undefined);
      await show();
      return copies();
    },
    putAll,
    put: async (raw) => (await putAll([raw]))[0]!,
    approve: async (id) => (await decideAll('approve', [id]))[0]!,
    reject: async (id) => (await decideAll('reject', [id]))[0]!,
    decideAll,
    claimBatch: (_context, submitted) => turn((queue) => claimBatch(queue, submitted)),
    posting: (entry) => turn((queue) => posting(queue, entry)),
    reportSubmitted: (record, internalId, submitted) =>
      turn((queue) => reportSubmitted(queue, record, internalId, submitted)),
    reportRejected: (entry, claimToken, text) =>
      turn((queue) => reportRejected(queue, entry, claimToken, text)),
    reportCancelled: (entry, reason) => turn((queue) => reportCancelled(queue, entry, reason)),
    reportResult: (result) => turn((queue) => reportResult(queue, result)),
    setPortalStatus: (entry, verdict, payload) =>
      turn((queue) => setPortalStatus(queue, entry, verdict, payload)),
    resolve: (entry, found, uuidOrReason) => turn((queue) => resolve(queue, entry, found, uuidOrReason)),
    reapprove: (entry) => turn((queue) => reapprove(queue, entry)),
    unresolved: (nowSeconds = Math.floor(Date.now() / 1000)) =>
      copies().filter(
        ({ status, posting_at }) =>
          status === 'posting' && posting_at > 0 && nowSeconds - posting_at >= UNRESOLVED_S,
      ),
    updateItem: <Answer extends { ok: true; item: AdapterItem } | Failure>(
      id: string,
      change: (item: AdapterItem) => Answer,
    ) =>
      turn<Answer | Failure>(async ({ items }) => {
        const held = items.get(id);
        if (!held) return { ok: false, error: 'ITEM_NOT_FOUND' };
        const answer = change(structuredClone(held));
        if (answer.ok) items.set(id, answer.item as LocalQueueItem);
        return answer;
      }),
    updateAll: (change) =>
      turn(async ({ items }) => {
        const changed = [...items.values()].flatMap((item) => change(structuredClone(item)) ?? []);
        for (const item of changed) items.set(item.id, item);
        return changed;
      }),
  };
  return adapter;
}

/** What becomes of it is the server's business: this device has its own record. */
function sendChange(change: StateChange): Promise<unknown> {
  return postStateOp('sync', { since: 0, changes: [change] }).catch(() => undefined);
}
