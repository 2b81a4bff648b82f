/*
 * Puts the remote token's operations together over a relay and a signer handed in from outside,
 * and answers messages by looking up their `op`. The handlers turn untyped message fields into
 * text, numbers or booleans before they pass them on. Changes to pairs are made in local storage
 * and noted in the audit log, while the relay is told or asked along the way.
 */
import { KEY_PORTAL_RIN_VERIFIED } from '../company/records';
import type { Failure, Incoming } from '../shared/messages';
import { fieldsOf, textOf } from '../shared/records';
import { changeRecord, localArea, storageSet, storedRecord } from '../shared/storage';
import { appendRtAudit } from './audit';
import { joinPair, type RemoteSignResult, tryRemoteDigestSign } from './client';
import { decideRequest, type LocalSigner } from './decide';
import { ensureStoredIdentity } from './device-identity';
import type { RtOperation, RtReplies } from './messages';
import { expectClient, forgetPeer } from './peers';
import { KEY_RT_CLIENT_PAIR, KEY_RT_POLICY, type RtPolicy } from './records';
import type { Relay } from './relay';
import { dropRequests, pollRequests } from './requests';
import { runLiveSandboxRoundTrip } from './sandbox';
import { DEFAULT_POLICY, readStatus } from './status';

type Message = Incoming<'local-remote-token'>;

export interface RemoteToken {
  /** Answers one operation of the remote token's view. */
  handleWorkerOp(message: Message): Promise<RtReplies[RtOperation] | Failure>;
  tryRemoteDigestSign(
    digests: readonly string[],
    taxRin?: string,
    summary?: readonly unknown[],
    onAsked?: (host: string) => void,
  ): Promise<RemoteSignResult | null>;
}

/** The remote token over this relay and this device's signer. Neither the browser nor the worker is in here. */
export function remoteToken(relay: Relay, sign: LocalSigner): RemoteToken {
  // The mapped type demands a handler for each operation in `RtFields`, with the matching reply; a
  // new one without a handler does not compile.
  const operations: { [K in RtOperation]: (message: Message) => Promise<RtReplies[K] | Failure> } = {
    status: () => readStatus(relay),
    policy_set: setPolicy,
    pair_create: (message) => createPair(relay, message),
    pair_join: ({ pair_code, client_label }) => joinPair(relay, textOf(pair_code), textOf(client_label)),
    pair_revoke: ({ pair_id }) => revokePair(relay, textOf(pair_id)),
    host_poll: () => pollRequests(relay),
    // Only a real `true` approves: a missing field, 1 or 'true' rejects the request.
    host_decide: ({ req_id, approve }) => decideRequest(relay, sign, textOf(req_id), approve === true),
    sandbox_test: testSandbox,
  };
  return {
    async handleWorkerOp(message) {
      // Comes before the lookup, so when the keys can't be read the call rejects, even for a
      // status or an unknown operation.
      await ensureStoredIdentity();
      const op = message.op === undefined ? 'status' : textOf(message.op);
      // A plain index would also find inherited names: 'toString' would be called as if it were an
      // operation.
      if (!Object.hasOwn(operations, op)) return { ok: false, error: 'UNKNOWN_RT_OP' };
      return operations[op as RtOperation](message);
    },
    // Whoever asked gets an answer, also when the keys can't be read.
    tryRemoteDigestSign: (...request) =>
      tryRemoteDigestSign(relay, ...request).catch(() => ({ ok: false, error: 'REMOTE_PUSH_FAILED' })),
  };
}

/**
 * An unknown mode falls back to asking for each request. The cap is held between 1 and 500: 900
 * becomes 500 and -3 becomes 1, while 0 or a text that is no number gives the default.
 */
async function setPolicy({ mode, dailyCap }: Message) {
  const policy: RtPolicy = {
    mode: mode === 'bounded_auto' ? mode : 'approve_each',
    dailyCap: Math.min(Math.max(Number(dailyCap) || DEFAULT_POLICY.dailyCap, 1), 500),
  };
  await storageSet(localArea(), { [KEY_RT_POLICY]: policy });
  return { ok: true as const, policy };
}

/** Asks for a code with which another device may use this one's token. */
async function createPair(relay: Relay, { host_label, tax_rin }: Message) {
  const identity = await ensureStoredIdentity();
  const policy = (await storedRecord(KEY_RT_POLICY)) ?? DEFAULT_POLICY;
  const company = await storedRecord(KEY_PORTAL_RIN_VERIFIED);
  const answer = await relay('pair_create', {
    host_label: textOf(host_label) || 'جهاز الفلاشة الرئيسي',
    host_ecdh_spki: identity.ecdhSpki,
    host_ecdsa_spki: identity.ecdsaSpki,
    tax_rin: textOf(tax_rin) || textOf(fieldsOf(company).rin),
    policy_mode: policy.mode,
    daily_cap: policy.dailyCap,
  });
  // Without a code nobody can join, so no client is expected and nothing is logged.
  if (answer.ok !== true) return answer;
  await expectClient();
  await appendRtAudit('host', 'pair_code_created', 0, masked(textOf(answer.pair_code)));
  return answer;
}

/** The code opens the token to whoever types it first. */
function masked(code: string): string {
  // The first group stays readable to tell codes apart: 'AB-1234-56' is logged as 'AB-••••-••'. A
  // code without a dash is hidden whole, since its first group would be all of it.
  const [first = '', ...rest] = code.split('-');
  const hidden = (part: string) => '•'.repeat(part.length);
  return rest.length > 0 ? [first, ...rest.map(hidden)].join('-') : hidden(first);
}

/** Ends a pair here at once, whatever the relay does about it. */
async function revokePair(relay: Relay, pairId: string) {
  // The local steps come before the relay, so a relay that fails can't keep the pair alive here.
  // The label is taken now, as the log needs it after the peer is forgotten.
  const label = await forgetPeer(pairId);
  // This device may be the client of a different pair; the id is compared so that one is not
  // cleared.
  await changeRecord(KEY_RT_CLIENT_PAIR, (pair) => (pair?.pair_id === pairId ? null : undefined));
  // This also stops a signing under way: `answerFor` no longer finds its request and returns
  // PAIR_NOT_FOUND instead of an envelope.
  await dropRequests(({ pair_id }) => pair_id === pairId);
  const answer = await relay('pair_revoke', { pair_id: pairId });
  await appendRtAudit('owner', 'device_revoked', 0, label || pairId);
  return answer;
}

async function testSandbox() {
  const result = await runLiveSandboxRoundTrip();
  const peer = `تشفير طرف-لطرف على الجهاز ده (${result.durationMs}ms)`;
  await appendRtAudit('sandbox', 'e2ee_loopback_verified', 1, peer);
  return result;
}
