import { vi } from 'vitest';
import type { LocalQueueAdapter } from '../../src/localfirst/queue/adapter';
import type { Platform } from '../../src/shared/platform';
import { fakeRunWorld, type RunWorld } from './run';

const DEVICE_ID = 'quorvalen_device_id';
const ACCOUNT = {
  linked: true as const,
  email: '',
  checked_at: 1,
  company_id: '3f0f1c52-6a0e-4a3c-9f6e-0d6b7c1f2a11',
};

/** One of a company's devices that keep their invoices themselves, with the worker that runs on it. */
export interface Device {
  world: RunWorld;
  queue: LocalQueueAdapter;
  run(trigger?: 'manual' | 'feed'): Promise<unknown>;
  /** The owner says whether he found on the portal what was sent and got no answer. */
  settle(id: string, found: boolean): Promise<unknown>;
  statuses(): string[];
  /** From here on this worker writes nothing any more. */
  end(): void;
}

/** The modules are loaded anew: a worker knows nothing but what its device has stored. */
export async function startDevice(world: RunWorld): Promise<Device> {
  vi.resetModules();
  const { usePlatform } = await import('../../src/shared/platform');
  const { clearHalt } = await import('../../src/core/sign-gate/clear-halt');
  const { ensureLocalAdapterForAccount } = await import('../../src/localfirst/queue/runtime');
  const { runCycle, isRunBusy } = await import('../../src/runner/cycle/cycle');
  const { settleAttention } = await import('../../src/runner/attention');
  const { storage } = world.platform;
  const { local } = storage;
  let hasEnded = false;
  const unlessEnded = <Given>(write: (given: Given) => Promise<void>) => {
    return (given: Given) => (hasEnded ? new Promise<void>(() => undefined) : write(given));
  };
  const writes = {
    set: unlessEnded((records: Record<string, unknown>) => local.set(records)),
    remove: unlessEnded((keys: string | string[]) => local.remove(keys)),
  };
  const own = { ...storage, local: { ...local, ...writes } };
  usePlatform({ ...world.platform, storage: own } as unknown as Platform);
  const queue = ensureLocalAdapterForAccount(ACCOUNT);
  const isIdle = () =>
    vi.waitFor(
      () => {
        if (isRunBusy()) throw new Error('The run goes on.');
      },
      { timeout: 20_000 },
    );
  return {
    world,
    queue,
    async run(trigger = 'manual') {
      // The owner has looked at the token.
      if ('quorvalen_halted' in local.records) await clearHalt();
      const outcome = await runCycle(trigger);
      // One that was asked for meanwhile follows it.
      await isIdle();
      return outcome;
    },
    async settle(id, found) {
      const answer = await settleAttention({ id, found });
      await isIdle();
      return answer;
    },
    statuses: () => queue.items().map(({ status }) => status),
    end() {
      hasEnded = true;
    },
  };
}

/** A further device of the company, with what this one has stored by now. */
export async function secondDevice({ world }: Device): Promise<Device> {
  const second = fakeRunWorld(world);
  const { [DEVICE_ID]: _own, ...records } = structuredClone(world.platform.storage.local.records);
  Object.assign(second.platform.storage.local.records, records);
  return startDevice(second);
}
