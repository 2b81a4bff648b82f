import 'fake-indexeddb/auto';
import fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Device, secondDevice, startDevice } from '../../tests/fakes/devices';
import { fakeRunWorld, type RunWorld } from '../../tests/fakes/run';
import { shopDocument } from '../../tests/fakes/shop-document';
import { newLogin } from '../../tests/world/tax-portal/login';
import type { LocalQueueItem } from '../localfirst/queue/records';

vi.mock('../shared/pause', () => ({ pause: async () => undefined }));

/**
 * Two devices of a company hold the same invoices, and runs of both meet several troubles at once, in random
 * order. What came of it is judged from outside: by the portal's own records.
 */

const MINUTE = 60_000;
const VERDICTS = ['Valid', 'Invalid', 'Submitted'] as const;

/** What happens at one write or request of a run: the nth whose name has this in it. */
const aTrouble = fc.record({
  at: fc.constantFrom(
    '',
    'write',
    'write quorvalen_submitted',
    'write quorvalen_local_queue',
    'state.php',
    'POST /api/v1/documentsubmissions',
    'GET /api/v1/documents/recent',
  ),
  nth: fc.integer({ min: 1, max: 12 }),
  kind: fc.constantFrom(
    'fails',
    'answer lost',
    'worker ends before',
    'worker ends after',
    'other device runs',
    'time passes',
  ),
});
type Trouble = typeof aTrouble extends fc.Arbitrary<infer T> ? T : never;

const aDevice = fc.nat(1);
const aStep = fc.oneof(
  {
    weight: 6,
    arbitrary: fc.record({
      do: fc.constant('run' as const),
      device: aDevice,
      troubles: fc.array(aTrouble, { maxLength: 3 }),
    }),
  },
  {
    weight: 2,
    arbitrary: fc.record({ do: fc.constant('wait' as const), minutes: fc.constantFrom(2, 11, 31) }),
  },
  { weight: 2, arbitrary: fc.record({ do: fc.constant('approve' as const), device: aDevice }) },
  {
    weight: 1,
    arbitrary: fc.record({ do: fc.constant('judge' as const), verdict: fc.constantFrom(...VERDICTS) }),
  },
  { weight: 1, arbitrary: fc.record({ do: fc.constant('lag' as const), minutes: fc.constantFrom(0, 15) }) },
  {
    weight: 1,
    arbitrary: fc.record({ do: fc.constant('token' as const), device: aDevice, isOut: fc.boolean() }),
  },
  { weight: 1, arbitrary: fc.record({ do: fc.constant('close page' as const), device: aDevice }) },
);
type Step = typeof aStep extends fc.Arbitrary<infer T> ? T : never;
const schedules = fc.array(aStep, { minLength: 3, maxLength: 12, size: 'max' });

/** What the portal's page asks, it asks without the worker. */
const isOfPage = (name: string) => /^\w+ \/api\/v1/i.test(name);
const plain: RunWorld['step'] = (_name, effect) => effect();

class Company {
  devices!: Device[];
  readonly log: string[] = [];

  async open() {
    const first = await startDevice(fakeRunWorld());
    await first.queue.ready();
    this.devices = [first, await secondDevice(first)];
    this.portal.sent.verdict = 'Valid';
    for (const { queue } of this.devices)
      for (const number of ['A-1', 'A-2'])
        await queue.put({
          id: number,
          internal_id: number,
          doc_kind: 'invoice',
          source: 'woo',
          document: shopDocument(number),
        });
    for (const [index, { queue }] of this.devices.entries()) {
      const document = { ...shopDocument('N-5'), receiver: { type: 'P', id: '', name: `Buyer ${index}` } };
      await queue.put({
        id: `N-5 ${index}`,
        internal_id: 'N-5',
        doc_kind: 'invoice',
        source: 'manual',
        document,
      });
      for (const { id } of queue.items()) await queue.approve(id);
    }
  }

  get portal() {
    return this.devices[0]!.world.portal;
  }

  set step(step: RunWorld['step']) {
    for (const { world } of this.devices) world.step = step;
  }

  async take(step: Step) {
    this.log.push(JSON.stringify(step));
    const { sent } = this.portal;
    if (step.do === 'run') await this.run(step.device, step.troubles);
    if (step.do === 'wait') this.wait(step.minutes);
    if (step.do === 'approve') await this.approve(this.devices[step.device]!);
    if (step.do === 'judge') this.judge(step.verdict);
    if (step.do === 'lag') sent.lagMs = step.minutes * MINUTE;
    if (step.do === 'token') this.devices[step.device]!.world.signError = step.isOut ? 'TOKEN_NOT_READY' : '';
    if (step.do === 'close page') this.devices[step.device]!.world.page += '+';
  }

  wait(minutes: number) {
    vi.setSystemTime(Date.now() + minutes * MINUTE);
    this.portal.login = newLogin();
  }

  judge(verdict: (typeof VERDICTS)[number]) {
    const { sent } = this.portal;
    for (const document of sent.all) if (document.status === 'Submitted') document.status = verdict;
    sent.verdict = verdict;
  }

  /** The owner has what was refused entered again, unless its number is another's. */
  async approve({ queue }: Device) {
    for (const { id, status, error_text = '' } of queue.items())
      if (['invalid', 'rejected'].includes(status) && !error_text.startsWith('NUMBER_TAKEN'))
        await queue.approve(id);
  }

  async run(which: number, troubles: readonly Trouble[]) {
    const counts = troubles.map(() => 0);
    let isDead = false;
    let others: Promise<unknown> | undefined;
    const device = this.devices[which]!;
    const nothingMore = new Promise<never>(() => undefined);
    let end: () => void = () => undefined;
    const ended = new Promise<void>((resolve) => {
      end = resolve;
    });
    const step: RunWorld['step'] = async (name, effect) => {
      if (isDead) return isOfPage(name) ? effect() : nothingMore;
      for (const [index, { at, nth, kind }] of troubles.entries()) {
        if (!name.includes(at) || ++counts[index]! !== nth) continue;
        this.log.push(`  ${kind}: ${name}`);
        if (kind === 'fails') throw new TypeError(`Trouble: ${name}`);
        if (kind === 'answer lost') {
          await effect();
          if (/^(POST|GET|PUT)/.test(name)) return new Response('Bad gateway', { status: 502 });
          throw new Error(`Trouble: ${name}`);
        }
        if (kind === 'time passes') this.wait(12);
        if (kind === 'other device runs') {
          this.step = plain;
          others = this.devices[1 - which]!.run();
          await others;
          this.step = step;
        }
        if (kind === 'worker ends before' || kind === 'worker ends after') {
          if (isOfPage(name)) return effect();
          isDead = true;
          if (kind === 'worker ends after') await effect();
          device.end();
          end();
          return nothingMore;
        }
      }
      return effect();
    };
    this.step = step;
    await Promise.race([device.run(), ended]);
    // What the first one tells of its invoices goes out beside its run.
    await others;
    this.step = plain;
    if (isDead) this.devices[which] = await startDevice(device.world);
    delete device.world.platform.storage.local.records.quorvalen_run_lock;
  }

  /** The troubles are over: what is open comes to its end. */
  async settle() {
    this.portal.sent.lagMs = 0;
    this.judge('Valid');
    for (const { world } of this.devices) world.signError = '';
    for (let round = 0; round < 6; round++) {
      this.wait(31);
      for (const device of this.devices) {
        for (const item of device.queue.items())
          if (item.status === 'attention') await device.settle(item.id, this.stands(item));
        await this.approve(device);
        await device.run();
      }
    }
  }

  stands({ internal_id, document }: LocalQueueItem) {
    const buyer = document?.receiver?.name;
    return this.portal.sent.all.some(
      (one) => one.internalId === internal_id && one.buyer === buyer && one.status === 'Valid',
    );
  }

  /** What the portal has, and what each device makes of it. */
  outcome() {
    const valid = this.portal.sent.all.filter(({ status }) => status !== 'Invalid');
    const numbers = valid.map(({ internalId }) => internalId).sort();
    const told = this.devices.map(({ queue }) => queue.items().map(({ status }) => status));
    const winner = valid.find(({ internalId }) => internalId === 'N-5')?.buyer;
    const expected = [0, 1].map((index) => [
      'valid',
      'valid',
      winner === `Buyer ${index}` ? 'valid' : 'rejected',
    ]);
    return { numbers, told, expected };
  }
}

// Here, so that no test waits for the code to be compiled.
await startDevice(fakeRunWorld());

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('each invoice stands on the portal once, and both devices know it, whatever came together', async () => {
  await fc.assert(
    fc.asyncProperty(schedules, async (schedule) => {
      const company = new Company();
      await company.open();
      for (const step of schedule) await company.take(step);
      await company.settle();
      const { numbers, told, expected } = company.outcome();
      expect({ numbers, told }, company.log.join('\n')).toEqual({
        numbers: ['A-1', 'A-2', 'N-5'],
        told: expected,
      });
    }),
    { numRuns: 12, seed: 7, endOnFailure: true },
  );
}, 60_000);
