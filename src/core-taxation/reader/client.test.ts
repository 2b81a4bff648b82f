/*
 * Runs the client against a scripted list of replies and checks which waits, requests and errors
 * come out. Each test builds its own client, so failure counts and statistics don't carry over. No
 * wait is really slept and the random part is fixed at 0.5, which makes the expected delays exact.
 */
import { expect, test } from 'vitest';
import { createPoliteClient } from './client';

interface Reply {
  status?: number;
  headers?: Record<string, string>;
  body?: string;
}

/** A client without real waits, before a portal that gives these answers in turn; null is no answer. */
function client(replies: (Reply | null)[], options = {}) {
  const waits: number[] = [];
  const sent: RequestInit[] = [];
  const { getJson, getStats } = createPoliteClient({
    fetchFn: async (_address, init) => {
      sent.push(init!);
      const reply = replies.shift();
      // A list that has run out fails just as null does, so a request too many shows up as a
      // network failure.
      if (!reply) throw new TypeError('Failed to fetch');
      return new Response(reply.body ?? '{"d":{"results":[1,2]}}', reply);
    },
    sleepFn: async (milliseconds) => waits.push(milliseconds),
    randomFn: () => 0.5,
    ...options,
  });
  const optional = () => getJson('x', '/x', { optional: true });
  return { waits, sent, getStats, required: () => getJson('x', '/x'), optional };
}

test('asks at once, then leaves a pause before each request, and only ever reads', async () => {
  const { required, waits, sent } = client([{}, {}, {}]);
  for (let request = 0; request < 3; request++)
    expect(await required()).toMatchObject({ ok: true, rows: [1, 2] });
  // 950 + 0.5 × 550 = 1225; three requests give two pauses, as nothing precedes the first.
  expect(waits).toEqual([1225, 1225]);
  expect(sent.map(({ method, credentials }) => [method, credentials])).toEqual(
    Array(3).fill(['GET', 'include']),
  );
});

// A busy portal gives 3000 × 2.2^(n-1) + 0.5 × 600, so 3300 and then 6900; no answer gives 3000
// and 6000, without a random part. The 45 seconds asked for are cut to 30. The third attempt is
// the last, and its status names the error.
test.each<[string, (Reply | null)[], number[], string]>([
  ['is busy', [{ status: 503 }, { status: 429 }, { status: 503 }], [3300, 6900], 'SAP_RATE_LIMITED_503'],
  [
    'says how long to wait',
    [
      { status: 429, headers: { 'Retry-After': '5' } },
      { status: 503, headers: { 'Retry-After': '45' } },
      { status: 429 },
    ],
    [5000, 30_000],
    'SAP_RATE_LIMITED_429',
  ],
  ['does not answer', [null, null, null], [3000, 6000], 'SAP_NETWORK_ERROR: Failed to fetch'],
  ['fails', [{ status: 500 }], [], 'SAP_HTTP_500'],
  ['wants a login', [{ status: 401 }], [], 'SAP_SESSION_EXPIRED'],
  ['shows its login page', [{ body: '<!DOCTYPE html><form>' }], [], 'SAP_SESSION_EXPIRED'],
])('when the portal %s', async (_name, replies, waited, error) => {
  const { required, waits } = client(replies);
  await expect(required()).rejects.toThrow(error);
  expect(waits).toEqual(waited);
});

test('after two failures in a row only what can be missed is asked, until the portal answers again', async () => {
  const { required, optional, sent } = client([{ status: 500 }, { status: 500 }, {}, {}]);
  expect(await optional()).toMatchObject({ ok: false, status: 500, rows: [] });
  await expect(required()).rejects.toThrow('SAP_HTTP_500');
  await expect(required()).rejects.toThrow('SAP_CIRCUIT_BREAKER_OPEN');
  // The refused third call sent nothing. The optional read that succeeds next sets the failure
  // count back to 0, which lets required reads through again.
  expect(sent).toHaveLength(2);
  expect(await optional()).toMatchObject({ ok: true });
  expect(await required()).toMatchObject({ ok: true });
});

test('what the portal does not offer is no failure', async () => {
  const { required, getStats } = client([{ status: 404 }, { status: 501 }, { status: 400 }, {}]);
  for (const status of [404, 501, 400])
    expect(await required()).toEqual({ ok: false, status, optional: true, rows: [], data: null });
  expect(await required()).toMatchObject({ ok: true });
  // The count named skipped501 takes in 404 and 400 as well.
  expect(getStats()).toMatchObject({ totalRequests: 4, skipped501: 3, retries: 0 });
});

test('a pause takes effect before the next request, also between attempts', async () => {
  let paused = false;
  // The flag turns during the wait after the 503. The client checks it again after sleeping, so
  // the second reply stays unused.
  const sleepFn = async () => {
    paused = true;
  };
  const { required, sent } = client([{ status: 503 }, {}], { sleepFn, isCancelled: () => paused });
  await expect(required()).rejects.toThrow('SAP_SYNC_CANCELLED');
  expect(sent).toHaveLength(1);
});
