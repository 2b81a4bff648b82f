import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { TAX_PORTAL } from '../../src/shared/settings';
import { WORKING_STATE } from '../world/signing-app/state';
import { openBrowser, type TestBrowser } from './harness';

const TICK = 'tick';
const MINUTE = 60_000;

type Reply = Record<string, unknown>;

/** The application is a program of its own, which takes a while to start. */
const eventually = <T>(read: () => T) => expect.poll(read, { timeout: 10_000 });

let browser: TestBrowser;
let earlierRequests = 0;

beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

/** A worker that has just started and knows the application, which holds its next version ready. */
beforeEach(async () => {
  const { signingApp } = browser.world;
  signingApp.set(WORKING_STATE);
  await (await browser.worker()).evaluate(() => chrome.storage.local.clear());
  await browser.killWorker();
  earlierRequests = signingApp.requests.length;
  await happen({ type: 'token-status' });
  await happen(TICK);
  await eventually(() => browser.stored()).toHaveProperty('quorvalen_host_update.stagedVersion', '1.3.0');
  await eventually(() => browser.stored()).not.toHaveProperty('quorvalen_host_update_lease');
});

/** Hands the worker these events in one pass, as the browser would, and resolves the messages' replies. */
async function happen(...events: (string | Record<string, unknown>)[]): Promise<Reply[]> {
  const worker = await browser.worker();
  return worker.evaluate(
    ({ events, portal }) => {
      type Event = { dispatch(...given: unknown[]): void };
      const { onMessage, id } = chrome.runtime;
      const happened = events.map((event) => {
        if (typeof event === 'string') {
          (chrome.alarms.onAlarm as unknown as Event).dispatch({ name: 'quorvalen-account-refresh' });
          return {};
        }
        const origin = event.type === 'sign' ? portal : `chrome-extension://${id}`;
        return new Promise<Reply>((reply) => {
          (onMessage as unknown as Event).dispatch(event, { id, origin }, reply);
        });
      });
      return Promise.all(happened);
    },
    { events, portal: TAX_PORTAL.origin },
  );
}

const armPin = () => happen({ type: 'arm-pin', pin: WORKING_STATE.pin });
const sign = { type: 'sign', digests: ['ab'.repeat(32)], pressed: true };

/** What the application was asked for in this test, status questions left out. */
function asked(): string[] {
  const requests = browser.world.signingApp.requests.slice(earlierRequests);
  return requests.flatMap(({ cmd, op, digests }) => (digests ? 'sign' : cmd === 'status' ? [] : (op ?? [])));
}

test('a staged version is installed once, and the new one signs at once', async () => {
  await happen(TICK);
  await eventually(() => browser.stored()).toHaveProperty('quorvalen_host_state.host.version', '1.3.0');
  await eventually(() => browser.stored()).not.toHaveProperty('quorvalen_host_updating');
  await happen(TICK);
  await armPin();
  expect(await happen(sign)).toMatchObject([{ ok: true }]);
  expect(asked()).toEqual(['stage', 'apply', 'sign']);
});

test('a signature during an install is refused, and no PIN reaches the application', async () => {
  browser.world.signingApp.set({ installMs: 3000 });
  await happen(TICK);
  await eventually(asked).toContain('apply');
  await armPin();
  expect(await happen({ type: 'token-status' }, sign)).toMatchObject([{}, { error: 'HOST_UPDATING' }]);
  await eventually(() => browser.stored()).toHaveProperty('quorvalen_host_state.host.version', '1.3.0');
  expect(asked()).toEqual(['stage', 'apply']);
});

test.each([
  ['first', [sign, TICK]],
  ['second', [TICK, sign]],
])('a signature that comes %s in the moment of an install is never cut off', async (_place, events) => {
  browser.world.signingApp.set({ installMs: 500, delayMs: 500 });
  await armPin();
  const replies = await happen(...events);
  const { error } = replies.find((reply) => 'error' in reply)!;
  expect(['', 'HOST_UPDATING']).toContain(error);
  expect(asked()).toEqual(['stage', error ? 'apply' : 'sign']);
  expect(await browser.stored()).not.toHaveProperty('quorvalen_halted');
});

test('a failed install is tried again after 5 and 15 minutes, and then no more', async () => {
  browser.world.signingApp.set({ applyOutcome: 'rolled_back' });
  for (const [tries, wait] of [5, 15, 60].entries()) {
    await happen(TICK);
    await eventually(() => browser.stored()).toHaveProperty('quorvalen_host_update.applyTries', tries + 1);
    await eventually(() => browser.stored()).not.toHaveProperty('quorvalen_host_update_lease');
    const { quorvalen_host_update: record } = (await browser.stored()) as Record<
      string,
      Record<string, number>
    >;
    expect(record!.nextTryAt! - record!.lastAttemptAt!).toBe(wait * MINUTE);
    // Too early: nothing happens. The answer to a status question shows that the tick is over.
    await happen(TICK, { type: 'token-status' });
    expect(asked().filter((op) => op === 'apply')).toHaveLength(tries + 1);
    await (await browser.worker()).evaluate(
      (update) => chrome.storage.local.set({ quorvalen_host_update: { ...update, nextTryAt: Date.now() } }),
      record,
    );
  }
  await happen(TICK, { type: 'token-status' });
  expect(asked()).toEqual(['stage', 'apply', 'apply', 'apply']);
});
