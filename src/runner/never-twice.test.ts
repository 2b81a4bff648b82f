import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeRunWorld, type RunWorld } from '../../tests/fakes/run';
import { shopDocument } from '../../tests/fakes/shop-document';
import type { AccountRecord } from '../core/account/account-record';
import { KEY_HALTED } from '../core/sign-gate/halt';
import { KEY_Q_ITEMS } from '../queue/records';
import { KEY_SUBMITTED, type SubmittedRecord } from '../submissions/records';

vi.mock('../shared/pause', () => ({ pause: async () => undefined }));

const MINUTE = 60_000;
const RUNS_AFTER = 5;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  return () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
});

const LOCAL_FIRST: AccountRecord = {
  linked: true,
  email: '',
  checked_at: 1,
  company_id: '3f0f1c52-6a0e-4a3c-9f6e-0d6b7c1f2a11',
};

/** A new worker: it knows nothing but what is stored. */
async function startWorker() {
  vi.resetModules();
  const { usePlatform } = await import('../shared/platform');
  const { clearHalt } = await import('../core/sign-gate/clear-halt');
  const { runCycle } = await import('./cycle/cycle');
  const { ensureLocalAdapterForAccount } = await import('../localfirst/queue/runtime');
  return {
    async run({ platform }: RunWorld) {
      usePlatform(platform);
      // The owner has looked at the token, and presses the run's button.
      if (KEY_HALTED in platform.storage.local.records) await clearHalt();
      await runCycle('manual');
    },
    /** Puts the run on the queue that the device keeps itself. */
    openOwnQueue({ platform }: RunWorld) {
      usePlatform(platform);
      return ensureLocalAdapterForAccount(LOCAL_FIRST);
    },
  };
}
/** Here, so that no test waits for the code to be compiled. */
let worker = await startWorker();

function withSlowPortal(): RunWorld {
  const world = fakeRunWorld();
  world.portal.sent.verdict = 'Valid';
  // The next worker does not find there what the last one sent.
  world.portal.sent.lagMs = 15 * MINUTE;
  return world;
}

/** What the portal's page asks, it asks without the worker. */
const isOfPage = (name: string) => /^\w+ \/api\/v1/i.test(name);

interface Trouble {
  hasEffect: boolean;
  endsWorker: boolean;
  closesPage?: true;
}

/** Resolves the write or request that met the trouble; nothing when the run makes fewer. */
async function runIntoTrouble(
  world: RunWorld,
  nth: number,
  { hasEffect, endsWorker, closesPage }: Trouble,
): Promise<string> {
  let count = 0;
  let met = '';
  const ended = new Promise<void>((end) => {
    const nothingMore = new Promise(() => undefined);
    world.step = async (name, effect) => {
      if (endsWorker && isOfPage(name)) return effect();
      count++;
      if (count > nth && endsWorker) return nothingMore;
      if (count !== nth) return effect();
      met = name;
      if (hasEffect) await effect();
      if (!endsWorker) throw new Error(`Trouble: ${name}`);
      end();
      return nothingMore;
    };
  });
  await Promise.race([worker.run(world), ended]);
  if (endsWorker) worker = await startWorker();
  if (closesPage) world.page = 'the next one';
  world.step = (_name, effect) => effect();
  return met;
}

/** A run makes dozens of writes and requests; each test takes every fourth. */
const PARTS = 4;
const inParts = <Row extends unknown[]>(rows: Row[]) =>
  rows.flatMap((row) => Array.from({ length: PARTS }, (_, part) => [part + 1, ...row] as const));

const SUBMIT = '/api/v1/documentsubmissions/ui';

test.each(
  inParts<[name: string, trouble: Trouble, unclear: string]>([
    ['the worker ends before any write or request', { hasEffect: false, endsWorker: true }, ''],
    ['the worker ends after any write or request', { hasEffect: true, endsWorker: true }, ''],
    [
      "the worker ends before any write or request, and the portal's page with it",
      { hasEffect: false, endsWorker: true, closesPage: true },
      `script fetch ${SUBMIT}`,
    ],
    ['any write or request fails', { hasEffect: false, endsWorker: false }, `POST ${SUBMIT}`],
    ['the answer to any write or request is lost', { hasEffect: true, endsWorker: false }, ''],
  ]),
)(
  'part %i: two invoices reach the portal once when %s',
  async (first, _name, trouble, unclear) => {
    worker = await startWorker();
    for (let nth = first; ; nth += PARTS) {
      const world = withSlowPortal();
      const invoices = [1, 2].map(() => world.queue.add({ status: 'approved' }));
      const step = await runIntoTrouble(world, nth, trouble);
      if (!step) break;
      const statuses = () => invoices.map(({ status }) => status).join();
      for (let after = 0; after < RUNS_AFTER && statuses() !== 'valid,valid'; after++) {
        vi.setSystemTime(Date.now() + 11 * MINUTE);
        await worker.run(world);
      }
      const copies = world.portal.sent.all.map(({ internalId }) => internalId);
      if (copies.length) {
        expect([copies.join(), statuses()], `${nth} ${step}`).toEqual(['INV-0001,INV-0002', 'valid,valid']);
        continue;
      }
      // Nobody can know that they never left, so they are the owner's, and not sent again.
      expect(step, `${nth}`).toBe(unclear);
      const records = world.platform.storage.local.records[KEY_SUBMITTED] as Record<string, SubmittedRecord>;
      const problems = Object.values(records).map(({ problem }) => problem);
      expect(problems).toEqual(['NEEDS_ATTENTION', 'NEEDS_ATTENTION']);
      expect(Object.keys(world.platform.notifications.shown)).toContain('qv-attn-INV-0002');
    }
  },
  30_000,
);

test.each(
  inParts<[string, Trouble]>([
    ['the worker ends after any write or request', { hasEffect: true, endsWorker: true }],
    ['the answer to any write or request is lost', { hasEffect: true, endsWorker: false }],
  ]),
)(
  "part %i: two invoices of the device's own queue reach the portal once when %s",
  async (first, _name, trouble) => {
    for (let nth = first; ; nth += PARTS) {
      const world = withSlowPortal();
      worker = await startWorker();
      const queue = worker.openOwnQueue(world);
      for (const id of ['A-1', 'A-2']) {
        await queue.put({ id, internal_id: id, doc_kind: 'invoice', document: shopDocument(id) });
        await queue.approve(id);
      }
      const step = await runIntoTrouble(world, nth, trouble);
      if (!step) break;
      const { records } = world.platform.storage.local;
      const rows = () => Object.values(records[KEY_Q_ITEMS] as Record<string, { status: string }>);
      const isThrough = () => rows().every(({ status }) => status === 'valid');
      for (let after = 0; after < RUNS_AFTER && !isThrough(); after++) {
        vi.setSystemTime(Date.now() + 11 * MINUTE);
        worker.openOwnQueue(world);
        await worker.run(world);
      }
      const copies = world.portal.sent.all.map(({ internalId }) => internalId);
      expect(copies, `${nth} ${step}`).toHaveLength(2);
      expect([copies.includes('A-1'), copies.includes('A-2'), isThrough()], `${nth} ${step}`).not.toContain(
        false,
      );
    }
  },
  60_000,
);
