import { randomUUID } from 'node:crypto';
import { vi } from 'vitest';
import type { AccountRecord } from '../../src/core/account/account-record';
import type { LocalQueueAdapter } from '../../src/localfirst/queue/adapter';
import type { QueueItem } from '../../src/queue/records';
import type { Failure } from '../../src/shared/messages';
import type { Platform } from '../../src/shared/platform';
import { fakeRunWorld, type RunWorld } from './run';

const DEVICE_ID = 'quorvalen_device_id';
/** Of a company of its own: what the last test's device still tells its server must not count for this one's. */
const newAccount = (): AccountRecord & { is_seller: boolean } => ({
  linked: true,
  email: '',
  checked_at: 1,
  company_id: randomUUID(),
  /** Such an account has its invoices on the account server. */
  is_seller: false,
});

/** One of a company's devices, with the worker that runs on it. */
export interface Device {
  world: RunWorld;
  run(trigger?: 'manual' | 'feed'): Promise<unknown>;
  /** The documents that may have been sent, here or by another device, so that the owner has to look for them. */
  lost(): QueueItem[];
  /** He says whether he found one on the portal; a run follows. */
  answer(id: string, found: boolean, uuid?: string): Promise<{ ok: true } | Failure>;
  /** As above, until that run is through. */
  settle(id: string, found: boolean): Promise<unknown>;
  rest(): Promise<void>;
  /** Brings back what a device of the company had stored once. */
  restore(records: Record<string, unknown>): Promise<void>;
  /** From here on this worker writes nothing any more. */
  end(): void;
}

/** One that keeps its invoices itself. */
export interface OwnDevice extends Device {
  queue: LocalQueueAdapter;
  statuses(): string[];
  /** Its account now keeps its invoices on the account server, or on its devices again. */
  move(isServed: boolean): Promise<void>;
  /** Whether the owner still sees the device's own invoices. */
  isInSight(): boolean;
}

/** The modules are loaded anew: a worker knows nothing but what its device has stored. */
export async function startDevice(world: RunWorld): Promise<Device> {
  vi.resetModules();
  const { usePlatform } = await import('../../src/shared/platform');
  const { clearHalt } = await import('../../src/core/sign-gate/clear-halt');
  const { runCycle, isRunBusy } = await import('../../src/runner/cycle/cycle');
  const { qSync } = await import('../../src/queue/sync');
  const { queueTable } = await import('../../src/queue/table');
  const { settleAttention } = await import('../../src/runner/attention');
  const { submissionsPart } = await import('../../src/submissions/backup-part');
  const { localQueuePart } = await import('../../src/localfirst/queue/backup-part');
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
  const rest = async () => {
    while (isRunBusy()) await new Promise((look) => setTimeout(look, 1));
  };
  return {
    world,
    async run(trigger = 'manual') {
      // The owner has looked at the token.
      if ('quorvalen_halted' in local.records) await clearHalt();
      // As every five minutes.
      if (trigger === 'feed') await qSync();
      return runCycle(trigger);
    },
    lost: () =>
      queueTable({ ...local.records }, 'all')
        .rows.filter(({ isLost }) => isLost)
        .map(({ item }) => item),
    answer: (id, found, uuid) => settleAttention({ id, found, uuid }),
    async settle(id, found) {
      const answer = await settleAttention({ id, found });
      await rest();
      return answer;
    },
    rest,
    async restore(records) {
      for (const part of [submissionsPart, localQueuePart]) {
        const covered = Object.entries(records).filter(([key]) => part.covers(key));
        await part.putBack(structuredClone(Object.fromEntries(covered)), false);
      }
    },
    end() {
      hasEnded = true;
    },
  };
}

export async function startOwnDevice(world: RunWorld): Promise<OwnDevice> {
  const { records } = world.platform.storage.local;
  records.quorvalen_account ??= newAccount();
  const account = records.quorvalen_account as ReturnType<typeof newAccount>;
  const device = await startDevice(world);
  const { ensureLocalAdapterForAccount, localAdapterOf, syncCustomerLocalRuntime } = await import(
    '../../src/localfirst/queue/runtime'
  );
  const { deviceQueueInUse } = await import('../../src/queue/chosen-queue');
  const checkIn = async () => {
    await syncCustomerLocalRuntime(account);
    own.queue = (await localAdapterOf(account)) ?? own.queue;
  };
  const own: OwnDevice = {
    ...device,
    queue: ensureLocalAdapterForAccount(account),
    async run(trigger) {
      if (account.is_seller) await checkIn();
      return device.run(trigger);
    },
    statuses: () => own.queue.items().map(({ status }) => status),
    async move(isServed) {
      account.is_seller = isServed;
      await checkIn();
    },
    isInSight: () => deviceQueueInUse() !== null,
  };
  await own.queue.ready();
  if (account.is_seller) await checkIn();
  return own;
}

/** What a further device of the company meets, with what this one has stored by now. */
export function worldOfSecond({ world }: Device): RunWorld {
  const second = fakeRunWorld(world);
  const { [DEVICE_ID]: _own, ...records } = structuredClone(world.platform.storage.local.records);
  Object.assign(second.platform.storage.local.records, records);
  return second;
}
