import { beforeEach, expect, test, vi } from 'vitest';
import { fakeRunWorld, type RunWorld } from '../../tests/fakes/run';
import { KEY_HALTED } from '../core/sign-gate/halt';
import { KEY_SUBMITTED, type SubmittedRecord } from './records';

vi.mock('../shared/pause', () => ({ pause: async () => undefined }));

const MINUTE = 60_000;
const WORKERS_AFTER = 5;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  return () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
});

/** A worker that starts with nothing but what is stored; the owner clears a halt and presses the run's button. */
async function runWorker({ platform }: RunWorld): Promise<void> {
  vi.resetModules();
  const { usePlatform } = await import('../shared/platform');
  usePlatform(platform);
  const { clearHalt } = await import('../core/sign-gate/clear-halt');
  const { runCycle } = await import('./cycle/cycle');
  if (KEY_HALTED in platform.storage.local.records) await clearHalt();
  await runCycle('manual');
}

function withTwoInvoices() {
  const world = fakeRunWorld();
  world.portal.sent.verdict = 'Valid';
  // The next worker does not find there what the last one sent.
  world.portal.sent.lagMs = 15 * MINUTE;
  return { world, invoices: [1, 2].map(() => world.queue.add({ status: 'approved' })) };
}

/** The writes and requests of a run that nothing disturbs. */
async function stepsOfRun(): Promise<string[]> {
  const { world } = withTwoInvoices();
  const steps: string[] = [];
  world.step = (name, effect) => {
    steps.push(name);
    return effect();
  };
  await runWorker(world);
  return steps;
}

interface Trouble {
  hasEffect: boolean;
  endsWorker: boolean;
}

async function runIntoTrouble(
  world: RunWorld,
  at: number,
  { hasEffect, endsWorker }: Trouble,
): Promise<void> {
  let count = -1;
  const ended = new Promise<void>((end) => {
    const nothingMore = new Promise(() => undefined);
    world.step = async (name, effect) => {
      count++;
      if (count > at && endsWorker) return nothingMore;
      if (count !== at) return effect();
      if (hasEffect) await effect();
      if (!endsWorker) throw new Error(`Trouble: ${name}`);
      end();
      return nothingMore;
    };
  });
  await Promise.race([runWorker(world), ended]);
  world.step = (_name, effect) => effect();
}

const SUBMIT = 'POST /api/v1/documentsubmissions/ui';
const RECORD = `write ${KEY_SUBMITTED}`;

test.each<[string, Trouble, string[]]>([
  ['the worker ends before', { hasEffect: false, endsWorker: true }, [SUBMIT]],
  ['the worker ends after', { hasEffect: true, endsWorker: true }, [RECORD]],
  ['without effect fails', { hasEffect: false, endsWorker: false }, [SUBMIT]],
  ['the answer is lost of', { hasEffect: true, endsWorker: false }, [RECORD]],
])(
  'two invoices reach the portal once when %s any write or request',
  async (_name, trouble, unclear) => {
    for (const [at, step] of (await stepsOfRun()).entries()) {
      const { world, invoices } = withTwoInvoices();
      await runIntoTrouble(world, at, trouble);
      const statuses = () => invoices.map(({ status }) => status).join();
      for (let worker = 0; worker < WORKERS_AFTER && statuses() !== 'valid,valid'; worker++) {
        vi.setSystemTime(Date.now() + 11 * MINUTE);
        await runWorker(world);
      }
      const copies = world.portal.sent.all.map(({ internalId }) => internalId);
      if (copies.length) {
        expect([copies.join(), statuses()], `${at} ${step}`).toEqual(['INV-0001,INV-0002', 'valid,valid']);
        continue;
      }
      // Nobody can know that they never left, so they are the owner's, and not sent again.
      expect(unclear, `${at}`).toContain(step);
      const records = world.platform.storage.local.records[KEY_SUBMITTED] as Record<string, SubmittedRecord>;
      const problems = Object.values(records).map(({ problem }) => problem);
      expect(problems).toEqual(['NEEDS_ATTENTION', 'NEEDS_ATTENTION']);
      expect(Object.keys(world.platform.notifications.shown)).toContain('qv-attn-INV-0002');
      unclear.splice(unclear.indexOf(step), 1);
    }
  },
  30_000,
);
