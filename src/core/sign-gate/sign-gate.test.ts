/*
 * Runs whole sign requests against a fake signing application and checks what their end leaves
 * behind: the reply, the marks, the halt, the badge and the PIN. How the application reacts is set
 * with `gate.answerWith` before the request is made. Later groups let the storage fail, hold a
 * request open while the clock jumps, and send requests to a paired computer or take them from
 * one. Several tests make a second request, because whether the first end holds shows only there.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { FakeNativePort } from '../../../tests/fakes/platform';
import { digest, fakeSignGate, PORTAL_SCRIPT } from '../../../tests/fakes/sign-gate';
import { neighbours } from '../neighbours';
import { APPROVED_DEVICE, INTERNAL_SENDER } from '../senders';
import { armPin } from './arm-pin';
import { clearHalt } from './clear-halt';
import { runSign } from './sign-gate';

const [A, B] = [digest('a'), digest('b')];
let gate: ReturnType<typeof fakeSignGate>;
beforeEach(() => {
  gate = fakeSignGate();
});
afterEach(() => {
  vi.useRealTimers();
  // `neighbours` outlives a test, so a pair left here would answer for the next one.
  neighbours.remoteToken = null;
});

interface End {
  when: string;
  answer: (port: FakeNativePort) => void;
  reply: object;
  marks: object;
  /**
   * Left out, no halt may be stored and the badge has to stay empty.
   */
  halt?: object;
}

const UNKNOWN = { code: 'HOST_OUTCOME_UNKNOWN', tries_left: null };
const ends: End[] = [
  {
    when: 'it signed',
    // One signature for each different digest. The request names A, B and A again, so x serves
    // twice.
    answer: (port) => port.answer({ ok: true, cms: ['x', 'y'] }),
    reply: { ok: true, error: '', signatures: ['x', 'y', 'x'] },
    marks: { a: 'signed', b: 'signed' },
  },
  {
    when: 'a signature is missing',
    // One signature for two digests cannot be matched for certain, so the whole answer is refused
    // and neither digest gets a mark.
    answer: (port) => port.answer({ ok: true, cms: ['x'] }),
    reply: { ok: false, error: 'SIGN_FAILED', signatures: [] },
    marks: {},
  },
  {
    when: 'no PIN is saved',
    // A missing PIN is no failed try: it frees the digests without halting.
    answer: (port) => port.answer({ ok: false, error: 'PIN_REQUIRED' }),
    reply: { ok: false, error: 'PIN_REQUIRED' },
    marks: {},
  },
  {
    when: 'the PIN was wrong',
    // The number of tries left is read out of the error text; `pin_forgotten` comes as a field and
    // goes into both the halt and the reply.
    answer: (port) =>
      port.answer({ ok: false, error: 'PIN_VERIFY_FAILED tries_left=2', pin_forgotten: true }),
    reply: { ok: false, error: 'PIN_VERIFY_FAILED', halted: true, tries_left: 2, pin_forgotten: true },
    marks: {},
    halt: { code: 'PIN_VERIFY_FAILED', tries_left: 2, pin_forgotten: true },
  },
  {
    when: 'the application has halted itself',
    // The digests are freed, yet the application's own halt is taken over with its code, which the
    // reply tells as `halt_code`.
    answer: (port) => port.answer({ ok: false, error: 'HALTED', halt_code: 'PIN_LOCKED', tries_left: 0 }),
    reply: { ok: false, error: 'HALTED', halted: true, halt_code: 'PIN_LOCKED', tries_left: 0 },
    marks: {},
    halt: { code: 'PIN_LOCKED', tries_left: 0 },
  },
  {
    when: 'the application died',
    // The application had the request when it went, so the token may have signed: the digests
    // become unknown and signing halts.
    answer: (port) => port.close('Native host has exited.'),
    reply: { ok: false, error: 'HOST_OUTCOME_UNKNOWN', cause: 'HOST_DISCONNECTED', halted: true },
    marks: { a: 'unknown', b: 'unknown' },
    halt: UNKNOWN,
  },
  {
    when: 'no answer came in time',
    // Two digests get 500 ms more than `HOST_TIMEOUT_MS`. The microtask lets the code that sent
    // the request return before the clock moves.
    answer: () => queueMicrotask(() => vi.advanceTimersByTime(60_500)),
    reply: { ok: false, error: 'HOST_OUTCOME_UNKNOWN', cause: 'HOST_TIMEOUT', halted: true },
    marks: { a: 'unknown', b: 'unknown' },
    halt: UNKNOWN,
  },
  {
    when: 'the application could not be started',
    // Reported as a disconnection too, but an application that never started cannot have signed,
    // so nothing is marked and nothing halts.
    answer: (port) => port.close('Failed to start native messaging host.'),
    reply: { ok: false, error: 'HOST_DISCONNECTED' },
    marks: {},
  },
  {
    when: 'there is no application',
    answer: (port) => port.close('Specified native messaging host not found.'),
    reply: { ok: false, error: 'HOST_NOT_INSTALLED' },
    marks: {},
  },
];

test.each(ends)('the end of a request when $when', async ({ answer, reply, marks, halt }) => {
  gate.answerWith(answer);
  await armPin({ pin: '1234' });
  expect(
    await runSign({ digests: [A, B, ` ${A.toUpperCase()}`], pressed: true }, PORTAL_SCRIPT),
  ).toMatchObject(reply);
  // The third digest is A in capitals with a leading space. It is sent only once, although the
  // reply above has a signature for each of the three.
  expect(gate.sent).toEqual([{ digests: [A, B], pin: '1234', remember_pin: true }]);
  expect(gate.marks()).toEqual(marks);
  // Without an expected halt this compares with undefined, so a stray record fails the test as
  // well.
  expect(gate.local.quorvalen_halted).toEqual(halt && { ...halt, at: Date.now() });
  expect(gate.fake.action.badge.text).toBe(halt ? '!' : '');
  expect(gate.isPinArmed()).toBe(false);
});

describe('when the end cannot be stored', () => {
  test('the signature still reaches its asker, and the digest is never signed again', async () => {
    const { local } = gate.fake.storage;
    const store = local.set;
    // The storage is changed only when the request arrives, because the in-flight marks must have
    // been written before it leaves.
    gate.answerWith((port) => {
      // The disk has room for anything but signatures.
      local.set = async (records: Record<string, unknown>) => {
        // The first try to store the end carries the signature and fails; the second leaves it out
        // and succeeds, so the digest at least stands as signed.
        if (JSON.stringify(records).includes('cms')) throw new Error('QUOTA_BYTES quota exceeded');
        await store(records);
      };
      port.answer({ ok: true, cms: ['x'] });
    });
    expect(await runSign({ digests: [A] }, INTERNAL_SENDER)).toMatchObject({ ok: true, signature: 'x' });
    // The table knows that A is signed but has no signature to give, hence a refusal and no second
    // sending.
    expect(await runSign({ digests: [A] }, INTERNAL_SENDER)).toMatchObject({ error: 'DUPLICATE' });
    expect(gate.sent).toHaveLength(1);
  });

  test('the halt holds all the same, and is stored as soon as that works again', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    const { local } = gate.fake.storage;
    gate.answerWith((port) => {
      // Set this late for the same reason: an earlier write error would stop the request before it
      // is sent.
      local.writeError = 'IO error';
      port.answer({ ok: false, error: 'PIN_VERIFY_FAILED tries_left=1' });
    });
    await armPin({ pin: '1234' });
    expect(await runSign({ digests: [A], pressed: true }, PORTAL_SCRIPT)).toMatchObject({ tries_left: 1 });
    // The halt is not in storage yet; it is found among the ends that the worker still holds in
    // memory.
    expect(await armPin({ pin: '1234' })).toMatchObject({ error: 'HALTED', tries_left: 1 });
    expect(await clearHalt()).toMatchObject({ error: 'HALTED' });
    // The next try to store fails too and has to set a new timer, or the halt would never reach
    // the disk.
    vi.advanceTimersByTime(5000);
    // Waits in the gate chain behind that failed try, so the new timer is running when the clock
    // moves again.
    expect(await runSign({ digests: [B] }, INTERNAL_SENDER)).toMatchObject({ error: 'HALTED' });
    local.writeError = null;
    vi.advanceTimersByTime(5000);
    // The timer only starts the storing, which is asynchronous, so the record appears a little
    // later.
    await vi.waitUntil(() => gate.local.quorvalen_halted);
    expect(gate.local.quorvalen_halted).toMatchObject({ code: 'PIN_VERIFY_FAILED', tries_left: 1 });
    expect(gate.marks()).toEqual({});
    expect(await clearHalt()).toEqual({ ok: true });
    expect(gate.sent).toHaveLength(1);
  });
});

test('a digest stays in flight as long as its request is open, whatever the clock says', async () => {
  let open: FakeNativePort | undefined;
  gate.answerWith((port) => {
    open = port;
  });
  const first = runSign({ digests: [A] }, INTERNAL_SENDER);
  await vi.waitUntil(() => open);
  // Three minutes are past a mark's life of two. By its age alone the digest would be lost and
  // signing would halt.
  vi.setSystemTime(Date.now() + 180_000);
  expect(await runSign({ digests: [A] }, INTERNAL_SENDER)).toMatchObject({ error: 'IN_FLIGHT' });
  // Clearing does not free A either, as the requests before and after it show.
  expect(await clearHalt()).toEqual({ ok: true });
  await armPin({ pin: '1234' });
  // This refusal leaves the PIN armed, and the last press below signs with it without arming anew.
  expect(await runSign({ digests: [A], pressed: true }, PORTAL_SCRIPT)).toMatchObject({ error: 'IN_FLIGHT' });
  open!.answer({ ok: false, error: 'PIN_REQUIRED' });
  expect(await first).toMatchObject({ error: 'PIN_REQUIRED' });
  gate.answerWith((port) => port.answer({ ok: true, cms: ['x'] }));
  expect(await runSign({ digests: [A], pressed: true }, PORTAL_SCRIPT)).toMatchObject({ ok: true });
});

describe('with a paired computer', () => {
  const noApplication = () =>
    gate.answerWith((port) => port.close('Specified native messaging host not found.'));
  const PRESS = { digests: [A], pressed: true };
  // Hands back the spy, so that a test can check whether and with what the paired token was asked.
  const pairWith = (answer: { ok: boolean; signatures?: string[]; error?: string }, isPaired = true) => {
    const trySign = vi.fn(async () => answer);
    neighbours.remoteToken = { isPaired: async () => isPaired, trySign };
    return trySign;
  };

  test('its token signs what the portal page asks without a PIN, when there is no application here', async () => {
    noApplication();
    const trySign = pairWith({ ok: true, signatures: ['x', 'y'] });
    const asker = { ...PORTAL_SCRIPT, tab: { id: 7 } as chrome.tabs.Tab };
    expect(await runSign({ digests: [B, A, B], pressed: true }, asker)).toMatchObject({
      signatures: ['x', 'y', 'x'],
    });
    // The paired token gets each digest once, along with the number of the asker's tab.
    expect(trySign).toHaveBeenCalledExactlyOnceWith([B, A], 7);
    expect(gate.marks()).toEqual({ a: 'signed', b: 'signed' });
    // The application here was only asked for its status; no digest was sent to it.
    expect(gate.sent).toEqual([{ cmd: 'status' }]);
  });

  test('its refusal is told, and the next press asks again', async () => {
    noApplication();
    const trySign = pairWith({ ok: false, error: 'REMOTE_HOST_REJECTED' });
    for (const _ of ['first', 'second'])
      expect(await runSign(PRESS, PORTAL_SCRIPT)).toMatchObject({ error: 'REMOTE_HOST_REJECTED' });
    // The refusal left neither a mark nor a halt, either of which would have stopped the second
    // press.
    expect(trySign).toHaveBeenCalledTimes(2);
    expect(gate.marks()).toEqual({});
    expect(gate.local.quorvalen_halted).toBeUndefined();
  });

  // Each case lacks one of the conditions for asking the paired token: no application here, the
  // portal page as asker, a press, a pair, and no installation under way.
  test.each([
    { when: 'the application is here', error: 'NOT_ARMED' },
    { when: 'the runner asks', error: 'HOST_NOT_INSTALLED', before: noApplication, asker: INTERNAL_SENDER },
    { when: 'nobody pressed', error: 'NOT_ARMED', before: noApplication, request: { digests: [A] } },
    { when: 'the pair is gone', error: 'NOT_ARMED', before: noApplication, isPaired: false },
    {
      when: 'the application is being installed',
      error: 'HOST_UPDATING',
      before: () => {
        noApplication();
        gate.local.quorvalen_host_updating = { at: Date.now(), version: '1.3.0' };
      },
    },
  ])(
    'nobody else is asked when $when',
    async ({ error, before, isPaired, request = PRESS, asker = PORTAL_SCRIPT }) => {
      before?.();
      const trySign = pairWith({ ok: true, signatures: ['x'] }, isPaired);
      expect(await runSign(request, asker)).toMatchObject({ error });
      expect(trySign).not.toHaveBeenCalled();
      expect(gate.marks()).toEqual({});
    },
  );
});

describe('for a paired computer', () => {
  test('the token signs with its saved PIN; one that was typed here stays for the portal', async () => {
    // This answer has no `ok` field; for a device, success is derived from the absence of an
    // error.
    gate.answerWith((port) => port.answer({ signatures: ['x', 'y'] }));
    await armPin({ pin: '123456' });
    const reply = { ok: true, signatures: ['x', 'y'] };
    expect(await runSign({ digests: [B, A] }, APPROVED_DEVICE)).toMatchObject(reply);
    expect(await runSign({ digests: [B, A] }, APPROVED_DEVICE)).toMatchObject(reply);
    // The second, equal request is answered from the table, so a single batch is sent.
    expect(gate.sent).toEqual([{ cmd: 'sign_batch', digests: [B, A] }]);
    expect(gate.isPinArmed()).toBe(true);
  });

  test.each([
    ['a refused PIN', (port: FakeNativePort) => port.answer({ error: 'PIN_VERIFY_FAILED tries_left=2' })],
    ['a lost answer', (port: FakeNativePort) => port.close('Native host has exited.')],
  ])('%s halts, and no further try is spent', async (_, answer) => {
    gate.answerWith(answer);
    expect(await runSign({ digests: [A] }, APPROVED_DEVICE)).toMatchObject({ ok: false, halted: true });
    // B is new and its request valid, but the stored halt is looked at first, so the token is not
    // asked again.
    expect(await runSign({ digests: [B] }, APPROVED_DEVICE)).toMatchObject({ error: 'HALTED' });
    expect(gate.sent).toHaveLength(1);
  });
});
