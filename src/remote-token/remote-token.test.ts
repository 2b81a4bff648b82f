/*
 * Plays whole signing exchanges between two fake devices, a host that has the token and a client,
 * over a fake relay that `betray` can make lie. Each test starts with the two freshly paired. The
 * client's request stays open while the host polls and decides, and only `answer()` lets the
 * client's time run and gives its result. What counts in the end is mostly `host.signed`, the
 * batches that reached the token, and `relay.requests`, what the relay got to hold.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeDevice } from '../../tests/fakes/paired-devices';
import { RemoteRelay } from '../../tests/world/account-server/remote-relay';
import { generateDeviceIdentity } from './envelope/identity';
import type { RtReplies, RtStatus } from './messages';
import type { RtPendingApproval } from './records';

/** The client's time stands still until a test waits for its answer; then it passes at once. */
const clock = vi.hoisted(() => ({ runs: false }));
// Moves the faked date on by the whole pause instead of waiting, so a client that polls until its
// deadline gets there in moments.
vi.mock('../shared/pause', () => ({
  async pause(ms: number) {
    // Yields at least once even while the clock runs, so that the other device's pending work gets
    // its turn between two pauses.
    do await new Promise((over) => setImmediate(over));
    while (!clock.runs);
    vi.setSystemTime(Date.now() + ms);
  },
}));

type Device = Awaited<ReturnType<typeof fakeDevice>>;
const [A, B] = ['a'.repeat(64), 'b'.repeat(64)];
let relay: RemoteRelay;
let host: Device;
let client: Device;

beforeEach(async () => {
  // Only the date is faked: the mocked pause needs a real `setImmediate` to yield.
  vi.useFakeTimers({ toFake: ['Date'] });
  relay = new RemoteRelay();
  host = await fakeDevice('host', relay, true);
  client = await fakeDevice('client', relay);
  const { pair_code } = (await host.handleWorkerOp({ op: 'pair_create' })) as { pair_code: string };
  expect(await client.handleWorkerOp({ op: 'pair_join', pair_code, client_label: 'المكتب' })).toMatchObject({
    ok: true,
  });
});
afterEach(() => void vi.useRealTimers());

const status = async (device: Device) => (await device.handleWorkerOp({ op: 'status' })) as RtStatus;
const poll = async () => (await host.handleWorkerOp({ op: 'host_poll' })) as RtReplies['host_poll'];
const decide = (req_id: string, approve: boolean) =>
  host.handleWorkerOp({ op: 'host_decide', req_id, approve });

/** Has the client ask, and waits until the relay has its request. */
async function ask(digests = [B, A]) {
  // Counted before asking, because a test may ask twice and an earlier request must not end the
  // wait.
  const before = relay.requests.length;
  // Not awaited here: the client goes on waiting inside this promise while the test acts as the
  // relay or the owner.
  const result = client.tryRemoteDigestSign(digests);
  await vi.waitUntil(() => relay.requests.length > before);
  return {
    async answer() {
      clock.runs = true;
      // Stops the clock again even after a failure, or the next request would run out before its
      // test had acted.
      return result.finally(() => {
        clock.runs = false;
      });
    },
  };
}

/** As the host's owner does it: refresh, then approve what is there. */
async function approveAll(): Promise<void> {
  for (const { req_id } of (await poll()).pending) await decide(req_id, true);
}

test('the paired token signs once its owner approves, and the relay reads nothing', async () => {
  const asked = await ask();
  const { pending } = await poll();
  expect(pending).toMatchObject([{ client_label: 'المكتب', digests: [B, A] }]);
  // A second poll finds the same request at the relay and must neither list it twice nor refuse it
  // as a replay.
  expect((await poll()).pending).toHaveLength(1);
  const id = pending[0]!.req_id;
  // Runs in the middle of the signing below, so a second decision meets one that is still under
  // way.
  host.whileSigning = async () =>
    expect(await decide(id, false)).toMatchObject({ error: 'DECISION_IN_PROGRESS' });
  expect(await decide(id, true)).toMatchObject({ outcome: 'signed' });
  // Signatures come back in the order of the digests asked for, B before A, not sorted.
  expect(await asked.answer()).toEqual({ ok: true, signatures: ['cms of b', 'cms of a'] });
  expect(host.signed).toEqual([[B, A]]);
  expect((await status(host)).pendingApprovals).toEqual([]);
  expect(JSON.stringify(relay.requests)).not.toMatch(/aaaa|bbbb|cms of/);
  expect(JSON.stringify(host.stored.quorvalen_rt_audit_log)).toContain('QVN-••••-••••');
  // `d` is the private part of a JWK, so finding it in either storage would mean a private key
  // kept unencrypted.
  expect(JSON.stringify([host.stored, client.stored])).not.toContain('"d":');
});

test('a refusal reaches the client, and so does silence in seventy seconds', async () => {
  const first = await ask();
  await decide((await poll()).pending[0]!.req_id, false);
  expect(await first.answer()).toEqual({ ok: false, error: 'REMOTE_HOST_REJECTED' });

  const started = Date.now();
  const second = await ask();
  const { pending } = await poll();
  expect(await second.answer()).toEqual({ ok: false, error: 'REMOTE_SIGN_TIMEOUT' });
  expect(Date.now() - started).toBeLessThan(70_000);
  // Its owner comes back late.
  vi.setSystemTime(started + 121_000);
  // At 121 seconds the request is too old to sign, though it was timely when the host took it in.
  expect(await decide(pending[0]!.req_id, true)).toEqual({ ok: false, error: 'REQUEST_EXPIRED' });
  expect(host.signed).toEqual([]);
});

test('more than fifty digests never leave', async () => {
  // One more than the limit, and refused on the client itself: the relay has no request
  // afterwards.
  const result = await client.tryRemoteDigestSign(Array(51).fill(A));
  expect(result).toEqual({ ok: false, error: 'INVALID_DIGEST_BATCH_SIZE' });
  expect(relay.requests).toEqual([]);
});

/** Lists the pair with the keys of a device that the relay made up. */
async function listWithOwnKeys(side: 'host' | 'client') {
  const { ecdhSpki, ecdsaSpki } = await generateDeviceIdentity();
  // Only the listing lies. The ids, labels and states stay true, so nothing but the keys can give
  // the relay away.
  relay.betray.status = (answer) => ({
    ...answer,
    pairs: (answer.pairs as object[]).map((pair) => ({
      ...pair,
      [`${side}_ecdh_spki`]: ecdhSpki,
      [`${side}_ecdsa_spki`]: ecdsaSpki,
    })),
  });
}

const betrayals: { what: string; betray: () => unknown }[] = [
  { what: "swaps the client's keys", betray: () => listWithOwnKeys('client') },
  {
    what: 'alters the request',
    // Changes the first character of the ciphertext to another valid base64 one: "A" becomes "B"
    // and anything else becomes "A", so the envelope still decodes but to other bytes.
    betray: () => {
      relay.betray.host_poll = (answer) =>
        JSON.parse(
          JSON.stringify(answer).replace(/(?<="ciphertext":")./, (first) => (first === 'A' ? 'B' : 'A')),
        );
    },
  },
  { what: 'holds the request back', betray: () => vi.setSystemTime(Date.now() + 121_000) },
];

// Each betrayal fails at another place: swapped keys make the pair untrusted, so it isn't polled
// for; an altered envelope doesn't open; a late one is no longer timely. The client sees the same
// timeout in all three.
test.each(betrayals)('a relay that $what gets nothing signed', async ({ betray }) => {
  // The host records the client's keys at the first active listing, so it has to see the true ones
  // before the relay begins to lie.
  await status(host);
  const asked = await ask();
  await betray();
  await approveAll();
  expect(await asked.answer()).toEqual({ ok: false, error: 'REMOTE_SIGN_TIMEOUT' });
  expect(host.signed).toEqual([]);
});

test('a repeated request is signed once', async () => {
  const asked = await ask();
  await approveAll();
  expect(await asked.answer()).toMatchObject({ ok: true });
  const [request] = relay.requests;
  // The same envelope under a new id gets past the comparison of ids; only its remembered nonce
  // shows that it was here before.
  relay.requests.push({ ...request!, req_id: 'again', state: 'pending' });
  expect(await poll()).toEqual({ ok: true, pending: [], refused: 'REPLAY_DETECTED' });
  expect(host.signed).toHaveLength(1);
});

test("the answer to another request is not taken for this one's", async () => {
  const first = await ask([A]);
  await approveAll();
  await first.answer();
  const { answer } = relay.requests[0]!;
  // A genuine answer of the host, over the same digest as the second request, so neither its
  // signature nor its digests tell the two apart.
  relay.betray.request_poll = () => ({ ok: true, state: 'signed', envelope: answer });
  const second = await ask([A]);
  expect(await second.answer()).toEqual({ ok: false, error: 'REMOTE_SIGNATURE_INVALID' });
});

test('a host whose keys the relay swaps is asked nothing more', async () => {
  await listWithOwnKeys('host');
  expect((await status(client)).pairs).toMatchObject([{ state: 'untrusted' }]);
  expect(await client.tryRemoteDigestSign([A])).toEqual({ ok: false, error: 'REMOTE_KEYS_CHANGED' });
  expect(relay.requests).toEqual([]);
});

test('a pair that nobody made here is no pair', async () => {
  const own = (await status(host)).pairs[0]!;
  // Has the real client's keys but an id that the host never recorded. Peers are kept by pair id,
  // so known keys don't help it.
  const invented = { ...own, pair_id: 'rtp_invented' };
  relay.betray.status = (answer) => ({ ...answer, pairs: [invented] });
  expect((await status(host)).pairs).toMatchObject([{ state: 'untrusted' }]);
  relay.betray.status = (answer) => ({ ...answer, pairs: [{ ...invented, role: 'client' }] });
  // The joined pair is missing from this list, and an untrusted one is never chosen in its place.
  expect((await status(client)).clientPair).toBeNull();
});

test('a revoked device gets no signature, also from a relay that goes on listing it', async () => {
  const { pair_id } = (await status(host)).pairs[0]!;
  const asked = await ask();
  const [waiting] = (await poll()).pending as [RtPendingApproval];
  // The relay refuses the revocation and lists the pair as active below, so only the host's own
  // record can stop the signing.
  relay.betray.pair_revoke = () => ({ ok: false, error: 'NOT_NOW' });
  await host.handleWorkerOp({ op: 'pair_revoke', pair_id });
  relay.pairs[0]!.state = 'active';
  expect(await decide(waiting.req_id, true)).toEqual({ ok: false, error: 'PENDING_REQUEST_NOT_FOUND' });
  await approveAll();
  expect(await asked.answer()).toMatchObject({ ok: false });
  expect(host.signed).toEqual([]);
});

test('an answer that did not arrive is sent again, not signed again', async () => {
  const asked = await ask();
  const { req_id } = (await poll()).pending[0]!;
  relay.betray.host_respond = () => ({ ok: false, error: 'BAD_RELAY_JSON' });
  expect(await decide(req_id, true)).toEqual({ ok: false, error: 'BAD_RELAY_JSON' });
  relay.betray = {};
  // Puts the request back as if no answer had come, so that the second decision has something to
  // answer.
  relay.requests[0]!.state = 'pending';
  expect(await decide(req_id, true)).toMatchObject({ ok: true, outcome: 'signed' });
  expect(await asked.answer()).toMatchObject({ ok: true });
  expect(host.signed).toHaveLength(1);
});

test('an owner who changes his mind before anything arrived has refused', async () => {
  const asked = await ask();
  const { req_id } = (await poll()).pending[0]!;
  relay.betray.host_respond = () => ({ ok: false, error: 'BAD_RELAY_JSON' });
  await decide(req_id, true);
  relay.betray = {};
  relay.requests[0]!.state = 'pending';
  // The first decision was signed but never delivered, so the later refusal replaces it and the
  // client hears only that.
  expect(await decide(req_id, false)).toMatchObject({ ok: true, outcome: 'rejected' });
  expect(await asked.answer()).toEqual({ ok: false, error: 'REMOTE_HOST_REJECTED' });
});

test('a pair that the host ended is no longer the one to ask', async () => {
  expect((await status(client)).clientPair).toMatchObject({ state: 'active' });
  relay.pairs[0]!.state = 'revoked';
  // Offline there is no list to compare with, so the stored pair stays; the ended one is dropped
  // at the first answer after that.
  client.online = false;
  expect((await status(client)).clientPair).toMatchObject({ state: 'active' });
  client.online = true;
  expect((await status(client)).clientPair).toBeNull();
  // Null, not a failure: there is no host to ask.
  expect(await client.tryRemoteDigestSign([A])).toBeNull();
});
