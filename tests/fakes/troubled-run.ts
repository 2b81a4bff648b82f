import { vi } from 'vitest';
import type { AccountRecord } from '../../src/core/account/account-record';
import { KEY_HALTED } from '../../src/core/sign-gate/halt';
import { fakeRunWorld, type RunWorld } from './run';

/** Runs whose writes and requests fail or end the worker, one after another. */

export const MINUTE = 60_000;
export const RUNS_AFTER = 5;

/** For `beforeEach`: the clock moves by the test alone, and expected failures stay out of the output. */
export function standStill(): () => void {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  return () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
}

const LOCAL_FIRST: AccountRecord = {
  linked: true,
  email: '',
  checked_at: 1,
  company_id: '3f0f1c52-6a0e-4a3c-9f6e-0d6b7c1f2a11',
};

/** A new worker: it knows nothing but what is stored. */
export async function startWorker() {
  vi.resetModules();
  const { usePlatform } = await import('../../src/shared/platform');
  const { clearHalt } = await import('../../src/core/sign-gate/clear-halt');
  const { runCycle } = await import('../../src/runner/cycle/cycle');
  const { ensureLocalAdapterForAccount } = await import('../../src/localfirst/queue/runtime');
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

export function withSlowPortal(): RunWorld {
  const world = fakeRunWorld();
  world.portal.sent.verdict = 'Valid';
  // The next worker does not find there what the last one sent.
  world.portal.sent.lagMs = 15 * MINUTE;
  return world;
}

/** What the portal's page asks, it asks without the worker. */
const isOfPage = (name: string) => /^\w+ \/api\/v1/i.test(name);

export interface Trouble {
  hasEffect: boolean;
  endsWorker: boolean;
  closesPage?: true;
}

/** Runs into a trouble at its nth write or request; resolves which that was, nothing when the run makes fewer. */
export async function runIntoTrouble(
  world: RunWorld,
  worker: Pick<Awaited<ReturnType<typeof startWorker>>, 'run'>,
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
  if (closesPage) world.page = 'the next one';
  world.step = (_name, effect) => effect();
  return met;
}

/** A run makes dozens of writes and requests; each test takes every fourth. */
export const PARTS = 4;
export const inParts = <Row extends unknown[]>(rows: Row[]) =>
  rows.flatMap((row) => Array.from({ length: PARTS }, (_, part) => [part + 1, ...row] as const));
