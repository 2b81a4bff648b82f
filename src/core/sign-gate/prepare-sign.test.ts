/*
 * Checks which sign requests are answered at once and which reach the signing application, and
 * what becomes of the armed PIN either way. A test first places digest marks and arms a PIN, then
 * calls `runSign` as some asker, and last looks at the reply, the marks, the PIN and the list of
 * what was sent. That order matters, because a request is judged by the records it finds. The fake
 * gate is built anew for each test, so no record passes from one to the next.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { digest, fakeSignGate, PORTAL_SCRIPT } from '../../../tests/fakes/sign-gate';
import { neighbours } from '../neighbours';
import { INTERNAL_SENDER } from '../senders';
import { armPin } from './arm-pin';
import { runSign } from './sign-gate';

const [A, B] = [digest('a'), digest('b')];
const DAY = 24 * 60 * 60_000;
let gate: ReturnType<typeof fakeSignGate>;
beforeEach(() => {
  gate = fakeSignGate();
});
afterEach(() => void vi.useRealTimers());

interface Refusal {
  what: string;
  error: string;
  marks?: Parameters<typeof gate.mark>[0];
  digests?: string[];
  asker?: { id: string; origin: string };
  /**
   * Left out, the request must use up the PIN that was armed for it, though it is refused.
   */
  pinStays?: true;
}

/**
 * Invalid digests and an unknown outcome go through `spendingPin`; the other refusals here return
 * without touching the PIN.
 */
const refusals: Refusal[] = [
  {
    what: 'a page of the extension',
    error: 'FORBIDDEN_SENDER',
    asker: { ...PORTAL_SCRIPT, origin: 'chrome-extension://x' },
    pinStays: true,
  },
  { what: 'no digest', error: 'INVALID_DIGEST', digests: [] },
  { what: '101 digests', error: 'INVALID_DIGEST', digests: Array(101).fill(A) },
  { what: 'a digest of 63 characters', error: 'INVALID_DIGEST', digests: [A, B.slice(1)] },
  {
    what: 'a digest whose signature is gone',
    error: 'DUPLICATE',
    marks: { a: { state: 'signed' } },
    pinStays: true,
  },
  {
    what: 'a digest under way',
    error: 'IN_FLIGHT',
    marks: { a: { state: 'in_flight', age: 119_999 } },
    pinStays: true,
  },
  { what: 'a digest with a lost answer', error: 'OUTCOME_UNKNOWN', marks: { a: { state: 'unknown' } } },
];

// By default the marked digest A comes second, so one bad digest has to refuse the whole list and
// not only itself.
test.each(refusals)(
  'refuses $what: $error',
  async ({ error, marks = {}, digests = [B, A], asker = PORTAL_SCRIPT, pinStays }) => {
    gate.mark(marks);
    await armPin({ pin: '1234' });
    // Copied after the marks and the PIN are set, so a difference can only come from the refused
    // request.
    const before = structuredClone(gate.local);
    expect(await runSign({ digests, pressed: true }, asker)).toMatchObject({
      ok: false,
      error,
      signatures: [],
    });
    expect(gate.isPinArmed()).toBe(pinStays === true);
    expect(gate.local).toEqual(before);
    expect(gate.sent).toEqual([]);
  },
);

test('a mark of two minutes halts signing, whoever meets it', async () => {
  // Exactly 120,000 ms already counts as lost, while the 119,999 ms in the table above is still in
  // flight.
  gate.mark({ a: { state: 'in_flight', age: 120_000 }, c: { state: 'in_flight', age: 120_000 } });
  await armPin({ pin: '1234' });
  const reply = await runSign({ digests: [B, A], pressed: true }, PORTAL_SCRIPT);
  expect(reply).toMatchObject({ error: 'HALTED', halt_code: 'HOST_OUTCOME_UNKNOWN' });
  // Only the digest that was asked for changes its mark; c is just as old, but waits until a
  // request names it.
  expect(gate.marks()).toEqual({ a: 'unknown', c: 'in_flight' });
  expect(gate.isPinArmed()).toBe(false);
  expect(gate.fake.action.badge.text).toBe('!');
  expect(await armPin({ pin: '1234' })).toMatchObject({ error: 'HALTED' });
  expect(gate.sent).toEqual([]);
});

test('signed digests are answered from the table and leave the PIN armed', async () => {
  gate.mark({ a: { state: 'signed', cms: 'x' }, b: { state: 'signed', cms: 'y' } });
  await armPin({ pin: '1234' });
  const reply = await runSign({ digests: [B, A], pressed: true }, PORTAL_SCRIPT);
  // The signatures follow the request, B before A, not the order of the table.
  expect(reply).toMatchObject({ ok: true, replayed: true, signatures: ['y', 'x'] });
  expect(gate.isPinArmed()).toBe(true);
  expect(gate.sent).toEqual([]);
});

test('only new digests are sent; a mark older than 90 days is none', async () => {
  // Mark c holds no signature, so within its 90 days it would be refused as a duplicate. One
  // millisecond more and it is pruned, and c is signed like a new digest.
  gate.mark({ a: { state: 'signed', cms: 'x' }, c: { state: 'signed', age: 90 * DAY + 1 } });
  const reply = await runSign({ digests: [B, A, digest('c')] }, INTERNAL_SENDER);
  expect(reply.signatures).toEqual(['cms of b', 'x', 'cms of c']);
  // No PIN was armed, so the runner's request leaves without `remember_pin`.
  expect(gate.sent).toEqual([{ digests: [B, digest('c')], pin: '' }]);
});

test('the newest 500 signatures are kept', async () => {
  const names = Array.from({ length: 501 }, (_, index) => index.toString(16).padStart(64, '0'));
  // Each entry is a millisecond older than the one before: index 499 is the 500th newest and keeps
  // its signature, index 500 loses it but stays marked as signed.
  gate.local.quorvalen_digests = Object.fromEntries(
    names.map((name, index) => [name, { state: 'signed', cms: 'x', at: Date.now() - index }]),
  );
  expect(await runSign({ digests: [names[499]] }, PORTAL_SCRIPT)).toMatchObject({ replayed: true });
  expect(await runSign({ digests: [names[500]] }, PORTAL_SCRIPT)).toMatchObject({ error: 'DUPLICATE' });
});

test('only the runner may have a digest signed anew', async () => {
  gate.mark({ a: { state: 'signed', cms: 'x' } });
  // The list is normalized like the digests: capitals still match, and an entry that is no digest
  // is passed over without refusing the request.
  const request = { digests: [A], dropSigned: [A.toUpperCase(), 'no digest'] };
  expect(await runSign(request, PORTAL_SCRIPT)).toMatchObject({ signature: 'x' });
  expect(await runSign(request, INTERNAL_SENDER)).toMatchObject({ signature: 'cms of a' });
  // The new signature has replaced 'x' in the table, so the portal now gets it too.
  expect(await runSign({ digests: [A] }, PORTAL_SCRIPT)).toMatchObject({ signature: 'cms of a' });
});

test('without an armed PIN the portal page has to prove itself', async () => {
  // A spy without a stub calls the real method, so the first request meets the neighbour's own
  // answer; only `mockResolvedValue` below makes the proof succeed.
  const proof = vi.spyOn(neighbours.runner, 'portalPageMayUseSavedPin');
  const press = { digests: [A], pressed: true };
  expect(await runSign(press, PORTAL_SCRIPT)).toMatchObject({ error: 'NOT_ARMED' });
  expect(gate.marks()).toEqual({});
  proof.mockResolvedValue(true);
  // Not for a script's own request, whatever the owner approved.
  expect(await runSign({ digests: [A] }, PORTAL_SCRIPT)).toMatchObject({ error: 'NOT_ARMED' });
  expect(await runSign(press, PORTAL_SCRIPT)).toMatchObject({ ok: true });
  expect(gate.sent).toEqual([{ digests: [A], pin: '' }]);
  // `neighbours` is shared by the tests of this file, so a stub left here would approve their
  // requests too.
  proof.mockRestore();
});

describe('a PIN that its owner typed', () => {
  // The first two are presses and the last two are not; the second table below relies on this
  // order.
  const requests: [string, Parameters<typeof runSign>, error: string][] = [
    ['a press', [{ digests: [A], pressed: true }, PORTAL_SCRIPT], 'NOT_ARMED'],
    ['a press that is refused', [{ digests: ['?'], pressed: true }, PORTAL_SCRIPT], 'INVALID_DIGEST'],
    ['a script of the page', [{ digests: [A] }, PORTAL_SCRIPT], 'NOT_ARMED'],
    ['a script that is refused', [{ digests: ['?'] }, PORTAL_SCRIPT], 'INVALID_DIGEST'],
  ];

  test.each(requests)('for a run is not for %s', async (_, request, error) => {
    // Armed with `true`, the PIN is for the runner. Other requests neither get it nor use it up,
    // even when their digests are invalid.
    await armPin({ pin: '1234' }, true);
    expect(await runSign(...request)).toMatchObject({ error });
    expect(gate.isPinArmed()).toBe(true);
    expect(await runSign({ digests: [B] }, INTERNAL_SENDER)).toMatchObject({ ok: true });
    expect(gate.sent).toEqual([{ digests: [B], pin: '1234', remember_pin: true }]);
  });

  // The two presses are left out, since they would rightly take this PIN themselves.
  test.each(requests.slice(2))('for a press is not for %s', async (_, request, error) => {
    await armPin({ pin: '1234' });
    expect(await runSign(...request)).toMatchObject({ error });
    expect(await runSign({ digests: [B], pressed: true }, PORTAL_SCRIPT)).toMatchObject({ ok: true });
    expect(gate.sent).toEqual([{ digests: [B], pin: '1234', remember_pin: true }]);
  });
});

test('an application that is too old gets no PIN', async () => {
  gate.local.quorvalen_host_state = { host: { version: '1.0.0', protocol: 1 }, updated_at: 0 };
  await armPin({ pin: '1234' });
  const reply = await runSign({ digests: [A], pressed: true }, PORTAL_SCRIPT);
  expect(reply).toMatchObject({ error: 'HOST_TOO_OLD', host_class: 'too_old' });
  // The PIN is taken before the application's version is looked at, so this refusal uses it up;
  // marks are written only after that check.
  expect(gate.isPinArmed()).toBe(false);
  expect(gate.marks()).toEqual({});
  expect(gate.sent.filter((request) => 'digests' in (request as object))).toEqual([]);
});

test('of two requests that share a digest one signs, and one PIN serves one request', async () => {
  await armPin({ pin: '1234' });
  const replies = await Promise.all([
    runSign({ digests: [A, B], pressed: true }, PORTAL_SCRIPT),
    runSign({ digests: [B], pressed: true }, PORTAL_SCRIPT),
    runSign({ digests: [digest('c')], pressed: true }, PORTAL_SCRIPT),
  ]);
  // The first request marks A and B and takes the PIN. The second meets B's mark before any PIN is
  // looked for, and the third has a new digest but finds the PIN gone.
  expect(replies.map(({ error }) => error)).toEqual(['', 'IN_FLIGHT', 'NOT_ARMED']);
  expect(gate.sent).toHaveLength(1);
});
