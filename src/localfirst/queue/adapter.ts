import type { Company } from '../../company/company';
import { deviceQueueInUse } from '../../queue/chosen-queue';
import type { Decision, Refusal, Verdict, VerdictReport } from '../../queue/invoice-queue';
import type { Referred } from '../../queue/referred';
import type { Failure } from '../../shared/messages';
import type { HeldClaim, SubmittedRecord } from '../../submissions/records';
import { ensureLocalCompanyCdk, sessionOf } from '../company-key/company-key';
import { heldCopies, sendCopies } from '../server-copies';
import { offerInCancelled } from './cancelled-offers';
import { claimBatch, type LocalClaims, posting, release } from './claims';
import { followCopies } from './copies';
import { approve, giveBack, reapprove, reject } from './decisions';
import { takeIn } from './intake';
import type { LocalQueue } from './local-queue';
import { publish, publishMissed } from './mirror';
import { noteRead, restore, withdraw } from './recall';
import { announceReceipts, claimReceipts, judgeReceipts, reportReceipts, takeBackReceipts } from './receipts';
import type { LocalQueueItem } from './records';
import { followReferences } from './references';
import type { DecisionReply, ItemRef, PortalDuplicate, PutReply } from './replies';
import {
  noteLost,
  noteRejected,
  reportCancelled,
  reportRejected,
  reportSubmitted,
  resolve,
  setPortalStatus,
} from './reports';
import { bringBack } from './settled';
import {
  loadItems,
  queueTurn,
  refreshItems,
  repaintTable,
  type StoredItems,
  saveItems,
  UNREAD,
} from './store';

/**
 * The queue that this device keeps for one company. Every operation that changes an item also rewrites the
 * table that the pages show. The run reaches it through `device-queue.ts`.
 */
export interface LocalQueueAdapter {
  readonly company: Company;
  /** Copies of the records as last stored. */
  items(): LocalQueueItem[];
  item(id: string): LocalQueueItem | undefined;
  /** Resolves once the stored queue was read; rejects when the company's key does not open. */
  ready(): Promise<unknown>;
  /** Puts this queue into the table that the pages show. Rejects when the company's key does not open. */
  show(): Promise<void>;
  /** Reads the stored queue and the company's key again. */
  reload(): Promise<LocalQueueItem[]>;

  /** Takes a new invoice in; what it needs is for its source to give. */
  put(raw: unknown): Promise<PutReply>;
  /** As `put` for each, with one write for all. */
  putAll(raws: readonly unknown[]): Promise<PutReply[]>;
  approve(id: string): Promise<DecisionReply>;
  reject(id: string): Promise<DecisionReply>;
  /** As `approve` or `reject` for each in turn, stored together. */
  decideAll(decision: Decision, ids: readonly string[]): Promise<DecisionReply[]>;
  /** Replaces one record after a check of it, with nothing in between. */
  updateItem<Answer extends { ok: true; item: LocalQueueItem } | Failure>(
    id: string,
    change: (item: LocalQueueItem) => Answer,
  ): Promise<Answer | Failure>;
  /** Changes records in place; `change` gives the new record, or null to leave it. */
  updateAll(change: (item: LocalQueueItem) => LocalQueueItem | null): Promise<LocalQueueItem[]>;

  /** Holds invoices that their system has taken back. */
  withdraw(ids: readonly string[]): Promise<void>;
  /** Frees them again. */
  restore(ids: readonly string[]): Promise<void>;
  noteRead(ids: readonly string[]): Promise<void>;

  claimBatch(ids?: readonly string[]): Promise<LocalClaims>;
  /** Leaves claimed invoices for later. */
  release(claims: readonly HeldClaim[]): Promise<void>;
  /** Records that the claimed document is about to be submitted. */
  posting(entry: ItemRef): Promise<{ ok: true } | Failure>;
  reportSubmitted(record: SubmittedRecord, internalId: string): Promise<boolean | PortalDuplicate>;
  reportRejected(entry: ItemRef, claimToken: string, text: string): Promise<boolean>;
  bringBack(documents: Parameters<typeof bringBack>[1]): Promise<void>;
  reportCancelled(entry: ItemRef, reason: string): Promise<boolean>;
  /** Those that this device may not send now, by id, with the reason. */
  claimReceipts(ids: readonly string[]): Promise<ReadonlyMap<string, Refusal>>;
  takeBackReceipts(ids: readonly string[]): Promise<void>;
  reportReceipts(receipts: readonly { id: string; uuid: string }[]): Promise<void>;
  judgeReceipts(verdicts: readonly VerdictReport[]): Promise<ReadonlySet<string>>;
  setPortalStatus(
    entry: ItemRef,
    verdict: Verdict,
    payload: { uuid?: string; errors?: string },
  ): Promise<DecisionReply>;
  /** Settles a posting whose answer was lost: the portal lists it (with its uuid), or doesn't (with a reason). */
  resolve(entry: ItemRef, found: boolean, uuidOrReason: string): Promise<DecisionReply>;
  /** Back to approved, as a new attempt; `hasLooked` where the owner knows that no device has entered it. */
  reapprove(entry: ItemRef, hasLooked?: boolean): Promise<(DecisionReply & { attempt?: number }) | Failure>;
  /** The same for an invoice that never left, as long as no other device has it. */
  giveBack(entry: ItemRef): Promise<DecisionReply>;
  noteReferred(id: string, number: string, referred: Referred): Promise<unknown>;
}

type Started = LocalQueue & StoredItems;

export function buildLocalQueueAdapter(company: Company): LocalQueueAdapter {
  let listed: LocalQueueItem[] = [];
  // Another account may have taken its place, whose invoices the table shows.
  const isShown = () => deviceQueueInUse()?.company.id === company.id;
  let started = queueTurn(start);
  // Told to whoever asks for an operation.
  started.catch(() => undefined);

  async function start(): Promise<Started> {
    const stored = await loadItems(company);
    const key = await ensureLocalCompanyCdk(company);
    listed = [...stored.items.values()];
    return { ...stored, company, session: await sessionOf(key), epoch: key.epoch, outbox: [] };
  }

  /** Storage holds every change before the account server or the caller hears of it. */
  function turn<T>(operation: (queue: Started) => Promise<T>): Promise<T> {
    // A reload that comes later waits for this turn, which must not wait for the reload.
    const present = started;
    return queueTurn(async () => {
      const queue = await present;
      await refreshItems(queue, company);
      const answer = await storing(queue, () => operation(queue));
      listed = [...queue.items.values()];
      if (queue.outbox.length > 0) void sendCopies(company, queue.session, queue.outbox.splice(0));
      return answer;
    });
  }

  /** What could not be stored has not happened: the next operation reads the queue anew. */
  async function storing<T>(queue: Started, operation: () => Promise<T>): Promise<T> {
    try {
      const answer = await operation();
      offerInCancelled(queue.items);
      followCopies(queue.items);
      await followReferences(queue);
      await saveItems(queue, company, isShown());
      return answer;
    } catch (failure) {
      queue.write = UNREAD;
      queue.outbox.length = 0;
      throw failure;
    }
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

  const decideAll = (decision: Decision, ids: readonly string[]) =>
    turn(async (queue) => {
      const decide = { approve, reject }[decision];
      const replies: DecisionReply[] = [];
      for (const id of ids) replies.push(await decide(queue, id));
      return replies;
    });

  return {
    company,
    items: copies,
    item: (id) => structuredClone(listed.find((item) => item.id === id)),
    ready: () => started,
    show,
    async reload() {
      started = queueTurn(start);
      started.catch(() => undefined);
      await show();
      await turn(async (queue) => publishMissed(queue, await heldCopies(company, queue.session)));
      return copies();
    },
    putAll,
    put: async (raw) => (await putAll([raw]))[0]!,
    approve: async (id) => (await decideAll('approve', [id]))[0]!,
    reject: async (id) => (await decideAll('reject', [id]))[0]!,
    decideAll,
    withdraw: (ids) => turn((queue) => withdraw(queue, ids)),
    restore: (ids) => turn(async (queue) => restore(queue, ids)),
    noteRead: (ids) => turn(async (queue) => noteRead(queue, ids)),
    claimBatch: (ids) => turn((queue) => claimBatch(queue, ids)),
    release: (claims) => turn((queue) => release(queue, claims)),
    posting: (entry) => turn((queue) => posting(queue, entry)),
    reportSubmitted: (record, internalId) => turn((queue) => reportSubmitted(queue, record, internalId)),
    async reportRejected(entry, claimToken, text) {
      await turn((queue) => noteRejected(queue, entry, text));
      return turn((queue) => reportRejected(queue, entry, claimToken));
    },
    bringBack: (documents) => turn((queue) => bringBack(queue, documents)),
    reportCancelled: (entry, reason) => turn((queue) => reportCancelled(queue, entry, reason)),
    async claimReceipts(ids) {
      const refused = await turn((queue) => claimReceipts(queue, ids));
      const claimed = ids.filter((id) => !refused.has(id));
      return new Map([...refused, ...(await turn((queue) => announceReceipts(queue, claimed)))]);
    },
    takeBackReceipts: (ids) => turn((queue) => takeBackReceipts(queue, ids)),
    reportReceipts: (receipts) => turn((queue) => reportReceipts(queue, receipts)),
    judgeReceipts: (verdicts) => turn((queue) => judgeReceipts(queue, verdicts)),
    setPortalStatus: (entry, verdict, payload) =>
      turn((queue) => setPortalStatus(queue, entry, verdict, payload)),
    async resolve(entry, found, uuidOrReason) {
      const told = uuidOrReason || (found ? '' : 'NEEDS_ATTENTION');
      if (!found) await turn((queue) => noteLost(queue, entry, told));
      return turn((queue) => resolve(queue, entry, found, told));
    },
    reapprove: (entry, hasLooked) => turn((queue) => reapprove(queue, entry, hasLooked)),
    giveBack: (entry) => turn((queue) => giveBack(queue, entry)),
    noteReferred: (id, number, referred) =>
      turn(async ({ items }) => {
        const note = items.get(id);
        if (note) note.referred = { ...note.referred, [number]: { ...referred, looked_at: Date.now() } };
      }),
    updateItem: <Answer extends { ok: true; item: LocalQueueItem } | Failure>(
      id: string,
      change: (item: LocalQueueItem) => Answer,
    ) =>
      turn<Answer | Failure>(async ({ items }) => {
        const held = items.get(id);
        if (!held) return { ok: false, error: 'ITEM_NOT_FOUND' };
        const answer = change(structuredClone(held));
        if (answer.ok) items.set(id, answer.item);
        return answer;
      }),
    updateAll: (change) =>
      turn(async ({ items }) => {
        const changed = [...items.values()].flatMap((item) => change(structuredClone(item)) ?? []);
        for (const item of changed) items.set(item.id, item);
        return changed;
      }),
  };
}
