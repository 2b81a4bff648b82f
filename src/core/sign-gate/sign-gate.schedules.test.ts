/*
 * Turns each generated list of steps into calls on a `World`, which holds the fake platform, the
 * worker loaded at the moment and a log of the requests that reached the signing application.
 * Storage calls wait in a queue until a step releases them, so the schedule decides how requests
 * interleave. `receive` and `watch` compare events with the log and note breaches in `faults`,
 * which the property at the end expects to be empty. `restart` has to run before the first step,
 * because it loads the worker.
 */
import fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  EXTENSION_ID,
  type FakeNativePort,
  type FakePlatform,
  fakePlatform,
} from '../../../tests/fakes/platform';
import type { Platform } from '../../shared/platform';
import { TAX_PORTAL } from '../../shared/settings';
import type { DigestTable } from './digest-table';
import type { SignReply } from './sign-reply';

/**
 * Overlapping requests, every outcome of the signing application, a clock that jumps and a worker that
 * dies between any two of its storage steps, in random order. What must never happen is judged from
 * outside: by what reaches the signing application and what the askers get.
 */

const DIGESTS = ['a', 'b', 'c', 'd', 'e'].map((letter) => letter.repeat(64));
/**
 * Has to equal the age at which the gate takes a mark for lost, or the world would reckon `lostAt`
 * wrongly and report faults that are none.
 */
const MARK_LIFE_MS = 120_000;
const PORTAL = { id: EXTENSION_ID, origin: TAX_PORTAL.origin };

const ENDINGS = [
  'signed',
  'wrong PIN',
  'no PIN saved',
  'too few signatures',
  'own halt',
  'died',
  'missing',
] as const;
type Ending = (typeof ENDINGS)[number];

type Step =
  | { do: 'sign'; digests: string[]; runner: boolean; pressed: boolean }
  | { do: 'arm' | 'clear' | 'restart' | 'wait' | 'sleep' }
  | { do: 'answer'; which: number; ending: Ending }
  /** Lets that many storage steps happen, each time the one that `pick` names. */
  | { do: 'go'; count: number; pick: number };

/**
 * A subarray has no repeats and keeps the order of `DIGESTS`. With five digests for all requests,
 * overlaps are frequent.
 */
const aSign = fc.record({
  do: fc.constant('sign' as const),
  digests: fc.subarray(DIGESTS, { minLength: 1, maxLength: 3 }),
  runner: fc.boolean(),
  pressed: fc.boolean(),
});
/**
 * Half of the draws are 'signed' outright and the other half pick among all seven endings, so
 * about 4 in 7 sign and each other ending gets 1 in 14.
 */
const anAnswer = fc.record({
  do: fc.constant('answer' as const),
  which: fc.nat(3),
  ending: fc.oneof(fc.constant('signed' as const), fc.constantFrom(...ENDINGS)),
});
const aGo = fc.record({
  do: fc.constant('go' as const),
  count: fc.integer({ min: 1, max: 20 }),
  pick: fc.nat(3),
});
const anEvent = fc
  .constantFrom('arm', 'clear', 'restart', 'wait', 'sleep')
  .map((event) => ({ do: event }) as Step);
/**
 * The weights add up to 20, so 8 in 20 steps release storage. Size 'max' lets the lists grow to 80
 * steps instead of staying near the minimum.
 */
const steps: fc.Arbitrary<Step[]> = fc.array(
  fc.oneof(
    { weight: 4, arbitrary: aSign },
    { weight: 4, arbitrary: anAnswer },
    { weight: 8, arbitrary: aGo },
    { weight: 4, arbitrary: anEvent },
  ),
  { minLength: 20, maxLength: 80, size: 'max' },
);

/** One request as the signing application saw it. */
interface Sending {
  digests: string[];
  /**
   * The time of the digest's stored mark, not of the request's arrival, since the gate reckons a
   * mark's age from there.
   */
  at: number;
  port: FakeNativePort;
  /** From when on its loss can be known; null while it may still be answered, or once it was. */
  lostAt: number | null;
  /** The application said that it signed nothing. */
  refused: boolean;
}

class World {
  readonly fake: FakePlatform = fakePlatform();
  readonly sendings: Sending[] = [];
  readonly handedOut = new Set<string>();
  readonly shownPins: string[] = [];
  readonly clearedAt: number[] = [];
  readonly faults: string[] = [];
  armings = 0;
  private waiting: (() => void)[] = [];
  private worker!: Awaited<ReturnType<World['load']>>;

  constructor() {
    this.fake.native.onRequest = (request, port) =>
      this.receive(request as { digests: string[]; pin: string }, port);
  }

  /** A worker's death takes its waiting steps, its ports and its memory; storage stays. */
  async restart() {
    // Replaced before `load`, whose platform takes hold of the array that is current at that
    // moment.
    this.waiting = [];
    for (const sending of this.sendings) {
      // The dead worker can no longer notice a loss, so only the mark's age tells of it: a mark
      // set at 1,000 is known to be lost from 121,000 on.
      if (!sending.port.closed) sending.lostAt = sending.at + MARK_LIFE_MS;
      sending.port.closed = true;
    }
    this.worker = await this.load();
  }

  private async load() {
    // Makes the imports below run their modules again, so open digests, unstored ends and the gate
    // chain start empty as in a new worker. The platform is set before the gate is loaded.
    vi.resetModules();
    const { usePlatform } = await import('../../shared/platform');
    usePlatform(this.slowPlatform());
    const { runSign } = await import('./sign-gate');
    const { armPin } = await import('./arm-pin');
    const { clearHalt } = await import('./clear-halt');
    // Taken from the same load as `runSign`, because the gate compares the asker with it by
    // identity.
    const { INTERNAL_SENDER } = await import('../senders');
    return { runSign, armPin, clearHalt, INTERNAL_SENDER };
  }

  /** Every storage step waits for its turn, before it happens and again before its caller goes on. */
  private slowPlatform(): Platform {
    // Each worker keeps its own array. After a restart the old worker's calls go on queueing in
    // the old one, which nobody empties, so they never finish.
    const { waiting } = this;
    const turn = () => new Promise<void>((resolve) => waiting.push(resolve));
    const slow = <T extends object>(area: T): T =>
      new Proxy(area, {
        get: (target, name) => {
          const member = Reflect.get(target, name);
          if (typeof member !== 'function') return member;
          return async (...given: unknown[]) => {
            await turn();
            const result = await member.apply(target, given);
            // Without this second turn a worker could not die after its write has happened but
            // before its code goes on.
            await turn();
            return result;
          };
        },
      });
    const { local, session, sync } = this.fake.storage;
    const storage = { ...this.fake.storage, local: slow(local), session: slow(session), sync: slow(sync) };
    return { ...this.fake, storage } as unknown as Platform;
  }

  private receive({ digests, pin }: { digests: string[]; pin: string }, port: FakeNativePort) {
    const stored = this.fake.storage.local.records;
    if ('quorvalen_halted' in stored) this.faults.push('signed while halted');
    // Each arming gets a PIN of its own, so an equal value can only be the same armed PIN again.
    // Requests that rely on the saved PIN carry none and are exempt.
    if (pin && this.shownPins.includes(pin)) this.faults.push('presented a PIN twice');
    this.shownPins.push(pin);
    for (const digest of digests) {
      // No step asks for a signed digest to be dropped, so one whose signature was handed out must
      // not come back.
      if (this.handedOut.has(digest)) this.faults.push('signed a digest twice');
      const earlier = this.sendings.filter((sending) => sending.digests.includes(digest)).at(-1);
      if (!earlier || earlier.refused) continue;
      if (!earlier.port.closed) this.faults.push('sent a digest whose request is still open');
      // An answered request has no `lostAt`, but its worker may have died before storing the end.
      // Then the mark ages: set at 5,000, it needs a clearing at 125,000 or later.
      const lostAt = earlier.lostAt ?? earlier.at + MARK_LIFE_MS;
      const ownerLooked = this.clearedAt.some((at) => at >= lostAt);
      if (!ownerLooked) this.faults.push('sent a digest again before its owner had looked');
    }
    this.sendings.push({ digests, at: markTime(stored, digests[0]!), port, lostAt: null, refused: false });
  }

  async take(step: Step) {
    const { worker } = this;
    if (step.do === 'sign') {
      const asker = step.runner ? worker.INTERNAL_SENDER : PORTAL;
      // Not awaited, since the reply may need later steps, or never come when the worker dies.
      this.watch(worker.runSign({ digests: step.digests, pressed: step.pressed }, asker), step.digests);
    }
    if (step.do === 'arm') void worker.armPin({ pin: `pin-${++this.armings}` });
    if (step.do === 'clear') {
      // Only a halt in storage counts as seen by the owner; clearing without one permits no second
      // sending.
      if ('quorvalen_halted' in this.fake.storage.local.records) this.clearedAt.push(Date.now());
      void worker.clearHalt();
      // The worker takes note of the halt that the owner sees before anything else happens.
      for (const _ of ['asked', 'read']) await this.go(1, this.waiting.length - 1);
    }
    if (step.do === 'restart') await this.restart();
    if (step.do === 'wait') this.wait();
    // The clock jumps but no timer fires, unlike in `wait`: requests stay open while their marks
    // look old.
    if (step.do === 'sleep') vi.setSystemTime(Date.now() + MARK_LIFE_MS);
    if (step.do === 'answer') this.answer(step.which, step.ending);
    if (step.do === 'go') await this.go(step.count, step.pick);
    await settled();
  }

  /** Two minutes in which the worker's timers run. */
  private wait() {
    // The gate's timeout for the application is shorter than a mark's life, so it may run out
    // anywhere in these two minutes; the earliest moment is noted.
    for (const sending of this.open()) sending.lostAt = Date.now();
    vi.advanceTimersByTime(MARK_LIFE_MS);
  }

  private open() {
    return this.sendings.filter((sending) => !sending.port.closed);
  }

  private answer(which: number, ending: Ending) {
    const open = this.open();
    // With no open request the index is NaN, which finds nothing, and the step has no effect.
    const sending = open[which % open.length];
    if (!sending) return;
    const { port, digests } = sending;
    const cms = digests.map((digest) => `cms of ${digest}`);
    if (ending === 'signed') return port.answer({ ok: true, cms });
    if (ending === 'died') {
      sending.lostAt = Date.now();
      return port.close('Native host has exited.');
    }
    // The endings from here on count as nothing signed, so the digests may be sent again without a
    // clearing.
    sending.refused = true;
    if (ending === 'missing') port.close('Specified native messaging host not found.');
    if (ending === 'too few signatures') port.answer({ ok: true, cms: cms.slice(1) });
    if (ending === 'own halt') port.answer({ ok: false, error: 'HALTED' });
    if (ending === 'no PIN saved') port.answer({ ok: false, error: 'PIN_REQUIRED' });
    if (ending === 'wrong PIN') port.answer({ ok: false, error: 'PIN_VERIFY_FAILED tries_left=2' });
  }

  async go(count: number, pick: number) {
    for (let done = 0; done < count && this.waiting.length > 0; done++) {
      vi.advanceTimersByTime(1);
      // The remainder keeps the pick in range: with three steps waiting, a pick of 3 takes the
      // oldest and a pick of 2 the newest.
      this.waiting.splice(pick % this.waiting.length, 1)[0]!();
      await settled();
    }
  }

  private watch(reply: Promise<SignReply>, digests: string[]) {
    void reply.then(({ ok, signatures }) => {
      if (!ok) return;
      // The fake application writes the digest into its signature, so a mix-up shows in the text,
      // also when the reply comes from the table.
      const isInOrder = digests.every((digest, index) => signatures[index] === `cms of ${digest}`);
      if (!isInOrder) this.faults.push('gave a signature to the wrong digest');
      for (const digest of digests) this.handedOut.add(digest);
    });
  }
}

/** The computer may have slept between a digest's mark and its request. */
function markTime(stored: Record<string, unknown>, digest: string) {
  return (stored.quorvalen_digests as DigestTable)[digest]!.at;
}

function settled() {
  return new Promise((resolve) => setImmediate(resolve));
}

// `setImmediate` stays real, because `settled` relies on it to run once the pending promises are
// done.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

test('no digest is signed twice and no PIN presented twice, whatever happens in between', async () => {
  await fc.assert(
    fc.asyncProperty(steps, async (schedule) => {
      const world = new World();
      await world.restart();
      for (const step of schedule) await world.take(step);
      // Releases what still waits, the oldest first, so that faults of unfinished requests show up
      // before the check.
      await world.go(1000, 0);
      expect(world.faults).toEqual([]);
    }),
    { numRuns: 250 },
  );
}, 60_000);
