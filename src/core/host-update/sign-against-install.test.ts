/*
 * Plays one signature against one install of a staged update in many interleavings and collects
 * how both ended. Storage calls and the application's answers to signing and update requests wait
 * in one queue until their side is told to go on. A storage call finds its side through the async
 * context it was started in. The fake application closes a signature's port when an install is
 * open too, so an overlap can show in the outcome.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { type FakeNativePort, fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { isFields } from '../../shared/records';
import { INTERNAL_SENDER } from '../senders';
import { runSign } from '../sign-gate/sign-gate';
import { hostUpdateApplyIfStaged } from './apply';
import { KEY_HOST_STATE } from './host-records';

type Side = 'sign' | 'install';

/** Lets a side take its next step (a storage call or an answer of the application) only when told. */
function turns() {
  // The store follows a side through its awaits, so a storage call deep inside the code under test
  // still knows who made it.
  const side = new AsyncLocalStorage<Side>();
  const waiting: { side: Side | undefined; go: () => void }[] = [];
  const turn = (of = side.getStore()) =>
    new Promise<void>((go) => {
      waiting.push({ side: of, go });
    });
  async function advance(which: Side, steps: number): Promise<void> {
    for (let step = 0; step < steps; step += 1) {
      // Lets the step released before run on to its next wait, so that this wait is in the queue
      // when it is looked for.
      await setImmediate();
      const next = waiting.findIndex((one) => one.side === which);
      // A side that has ended, or that waits for the other, has nothing queued; the remaining
      // steps are dropped.
      if (next < 0) return;
      waiting.splice(next, 1)[0]?.go();
    }
    await setImmediate();
  }
  return { side, turn, advance, isOver: () => waiting.length === 0 };
}

/** One signature and one install; `first` takes some steps, the other some, then each the rest. */
async function meet(first: Side, firstSteps: number, otherSteps: number) {
  const { side, turn, advance, isOver } = turns();
  const platform = fakePlatform();
  usePlatform(platform);
  const { local } = platform.storage;
  const update = { state: 'staged', staged: '2.0.0' };
  local.records[KEY_HOST_STATE] = { host: { version: '1.4.0', protocol: 2, caps: ['update'], update } };
  for (const name of ['get', 'set', 'remove'] as const) {
    // Read before the replacement goes in, or the wrapper would call itself.
    const call = local[name] as (...given: unknown[]) => Promise<unknown>;
    Object.assign(local, { [name]: (...given: unknown[]) => turn().then(() => call(...given)) });
  }

  // The install ends every other request that the application is working on.
  const open: { isInstall: boolean; port: FakeNativePort }[] = [];
  platform.native.onRequest = (request, port) => {
    if (isFields(request) && request.cmd === 'status') return port.answer({ ok: true });
    const isInstall = isFields(request) && request.cmd === 'update';
    open.push({ isInstall, port });
    // Covers both orders: an install closes the signatures already open, and a signature that
    // arrives during an install is closed at once.
    if (open.some((one) => one.isInstall)) {
      for (const one of open) if (!one.isInstall) one.port.close();
    }
    void turn(isInstall ? 'install' : 'sign').then(() => {
      // An answered request leaves the list first, so an install that comes later does not close
      // its port.
      open.splice(0, open.length, ...open.filter((one) => one.port !== port));
      port.answer(isInstall ? { phase: 'applied' } : { ok: true, cms: ['AAAA'] });
    });
  };

  // The first turn holds back the start itself, so that either side can be the one to begin.
  const signed = side.run('sign', () =>
    turn().then(() => runSign({ digests: ['ab'.repeat(32)] }, INTERNAL_SENDER)),
  );
  const installed = side.run('install', () =>
    turn().then(() => hostUpdateApplyIfStaged({ forRequiredStep: true })),
  );
  const other = first === 'sign' ? 'install' : 'sign';
  await advance(first, firstSteps);
  await advance(other, otherSteps);
  // One side may be unable to go on before the other does, so they alternate until the queue is
  // empty.
  do {
    await advance(first, 100);
    await advance(other, 100);
  } while (!isOver());
  const [signature, install] = await Promise.all([signed, installed]);
  return `${signature.error || 'signed'}, ${install.skipped ?? install.phase}`;
}

test('a signature and an install that begin together never run together', { timeout: 30_000 }, async () => {
  const seen = new Set<string>();
  for (const first of ['sign', 'install'] as const) {
    for (let firstSteps = 0; firstSteps < 10; firstSteps += 1) {
      for (let otherSteps = 0; otherSteps < 10; otherSteps += 1) {
        seen.add(await meet(first, firstSteps, otherSteps));
      }
    }
  }
  // The 200 meetings (2 × 10 × 10) must produce each of these three outcomes at least once and no
  // other.
  expect(seen).toEqual(new Set(['signed, applied', 'signed, NATIVE_IN_FLIGHT', 'HOST_UPDATING, applied']));
});
