/*
 * Plays sixteen random lives of an office, sixty steps each, against fake worlds of account server
 * and portal. `Office` holds the people and notes in `approved` what each decision was based on;
 * `step` draws one person and one action. After each step the documents newly sent are compared
 * with that ledger. Closing rounds then let everyone sync, approve and run, so that in the end
 * whatever is not rejected must be on the portal exactly once.
 */
import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeRunWorld, type RunWorld } from '../../tests/fakes/run';
import { type Chance, chanceOf } from '../../tests/lives/chance';
import { invoiceDocument } from '../../tests/world/account-server/invoice-document';
import type { QueuedInvoice } from '../../tests/world/account-server/invoice-queue';
import { newLogin } from '../../tests/world/tax-portal/login';
import { qDecide } from '../queue/decide';
import { isReadyForReview } from '../queue/item';
import { type QueueItem, tableOf } from '../queue/records';
import { qSync } from '../queue/sync';
import { usePlatform } from '../shared/platform';
import { runCycle } from './cycle/cycle';

vi.mock('../shared/pause', () => ({ pause: async () => undefined }));

const MINUTE = 60_000;

// Only `Date` is faked: real timers keep running, so that asynchronous work such as
// fake-indexeddb's still finishes. Vitest calls the returned function after each test.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  return () => void vi.useRealTimers();
});

/** People decide about one table of the account server, each by what his own device last read of it. */
class Office {
  readonly people: readonly RunWorld[];
  /** By invoice number, the total that somebody saw when he approved it last. */
  readonly approved = new Map<string, number>();
  /**
   * Field initializers run before the constructor's body, so this world exists when the others are
   * built from it.
   */
  private readonly first = fakeRunWorld();

  /** Whether the server goes on with an approval when the invoice's source corrects it. */
  constructor(
    size: number,
    private readonly keepsApprovals: boolean,
  ) {
    this.people = [this.first, ...Array.from({ length: size - 1 }, () => fakeRunWorld(this.first))];
    this.first.portal.sent.verdict = 'Valid';
  }

  get queue() {
    return this.first.queue;
  }
  get sent() {
    return this.first.portal.sent.all;
  }

  /**
   * An approval that is kept stays in force at a new total, while `approved` still holds the old
   * one. A run that sent the invoice without a fresh approval would therefore fail the check.
   */
  correct(item: QueuedInvoice | undefined, net: number): void {
    if (!item || !['queued_review', 'approved'].includes(item.status)) return;
    const document = invoiceDocument(item.internal_id, net);
    Object.assign(item, { document, total: document.totalAmount });
    if (!this.keepsApprovals) item.status = 'queued_review';
  }

  /**
   * The platform is set for the whole module, so acts must be awaited one after the other; two at
   * once would share the later person's device.
   */
  as<Done>(person: RunWorld, act: () => Promise<Done>): Promise<Done> {
    vi.setSystemTime(Date.now() + 6 * MINUTE);
    person.portal.login = newLogin();
    usePlatform(person.platform);
    return act();
  }

  async decide(person: RunWorld, action: 'approve' | 'reject', isMeant: (item: QueueItem) => boolean) {
    // Read before the decision goes out: this copy may be stale, and its totals are what the
    // person really saw. Read afterwards, it could show a newer total.
    const seen = tableOf(person.platform.storage.local.records);
    const ids = Object.values(seen).flatMap((item) => (isMeant(item) ? item.id : []));
    const answer = await this.as(person, () => qDecide(action, ids));
    for (const { id, ok } of answer.ok ? answer.results : []) {
      const { internal_id = '', total } = seen[id]!;
      // NaN equals no real total, so a rejected invoice that is sent all the same fails the
      // comparison.
      if (ok) this.approved.set(internal_id, action === 'approve' ? Number(total) : Number.NaN);
    }
  }
}

async function step(office: Office, chance: Chance): Promise<void> {
  const person = chance.of(office.people);
  const { queue } = office;
  // An entry listed twice is drawn twice as often: approving and entering have two chances in nine
  // each.
  const what = chance.of([
    'sell',
    'correct',
    'look',
    'approve',
    'approve',
    'lose',
    'reject',
    'enter',
    'enter',
  ]);
  if (what === 'sell') queue.add();
  if (what === 'correct') office.correct(chance.of(queue.items), 1 + Math.floor(chance.next() * 1000));
  if (what === 'look') await office.as(person, qSync);
  if (what === 'reject') await office.decide(person, 'reject', () => chance.next() < 0.1);
  if (what === 'enter') await office.as(person, () => runCycle('manual'));
  // Every approve call of this step gets a 503. The reset at the end of `step` keeps the failure
  // from reaching the next one.
  if (what === 'lose')
    queue.intercept = (call) => (call === 'approve' ? { status: 503, body: {} } : undefined);
  if (what === 'approve' || what === 'lose') await office.decide(person, 'approve', isReadyForReview);
  queue.intercept = () => undefined;
}

test.each(Array.from({ length: 16 }, (_, month) => month))(
  'month %i at one table: each sale is on the portal once, at the amount that was approved last',
  async (month) => {
    // Month 0 is one person with a server that keeps approvals, month 1 two people with a server
    // that takes them back on a correction.
    const isAlone = month % 2 === 0;
    const office = new Office(isAlone ? 1 : 2, isAlone);
    const chance = chanceOf(month);
    for (let count = 0; count < 60; count++) {
      // Only what this step sent is compared, and at once, because a later decision may overwrite
      // the ledger's entry.
      const before = office.sent.length;
      await step(office, chance);
      for (const { internalId, total } of office.sent.slice(before))
        expect([internalId, total]).toEqual([internalId, office.approved.get(internalId)]);
    }
    for (const person of [...office.people, ...office.people]) {
      await office.as(person, qSync);
      await office.decide(person, 'approve', isReadyForReview);
      await office.as(person, () => runCycle('manual'));
    }
    const wanted = office.queue.items.filter(({ status }) => status !== 'rejected');
    // The length finds an invoice sent twice, which the sets below would hide; the sets find one
    // missing or wrong.
    expect(office.sent).toHaveLength(wanted.length);
    expect(new Set(office.sent.map(({ internalId }) => internalId))).toEqual(
      new Set(wanted.map(({ internal_id }) => internal_id)),
    );
  },
);
