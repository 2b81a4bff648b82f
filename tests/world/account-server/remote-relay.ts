/*
 * Pairs two devices and carries requests and their answers between them, all held in memory. The
 * host creates a pair and gets a code, the client joins with that code, and then requests can be
 * pushed, fetched by the host, answered and polled. `answer` finds the operation by its action and
 * lets `betray` alter the result before the status is set. Envelopes are stored and passed on
 * without a look inside. Requests age without a timer: `requestOf` marks them as expired when they
 * are looked up.
 */
import { randomBytes } from 'node:crypto';
import type { Answer, WorldRequest } from '../system';

type Fields = Record<string, unknown>;

interface Pair {
  pair_id: string;
  state: 'waiting_client' | 'active' | 'revoked';
  /** By what the relay tells devices apart. */
  devices: { host: string; client: string };
  /** Labels and public keys, as the devices gave them. */
  given: Fields;
}

interface Request {
  req_id: string;
  pair: Pair;
  state: 'pending' | 'signed' | 'rejected' | 'expired';
  question: unknown;
  answer?: unknown;
  at: number;
}

const LIFE_MS = 70_000;

/** Passes envelopes between the devices of an account. A test may play the relay false with `betray`. */
export class RemoteRelay {
  readonly pairs: Pair[] = [];
  readonly requests: Request[] = [];
  /** What every answer becomes on its way, by action. */
  betray: Record<string, (answer: Fields) => Fields> = {};
  /**
   * Codes that still wait for a client. A code leaves the map when it is used, so it joins one
   * client at most.
   */
  private readonly codes = new Map<string, Pair>();

  answer({ method, query, json }: WorldRequest): Answer {
    const asked = (method === 'GET' ? query : json) as Fields;
    const action = String(asked.action);
    const answer = this.operations[action]?.(asked, String(asked.device_id)) ?? refused('UNKNOWN_ACTION');
    // The copy is deep because answers share envelopes and labels with the stored pairs and
    // requests; a test that alters them in place would otherwise change the relay's own state. The
    // status follows the altered answer, so a forged `ok` also changes the HTTP code.
    const told = this.betray[action]?.(structuredClone(answer)) ?? answer;
    return { status: told.ok ? 200 : 409, body: told };
  }

  private readonly operations: Record<string, (asked: Fields, device: string) => Fields> = {
    status: (_, device) => ({
      ok: true,
      pairs: this.pairs
        .filter(({ state, devices }) => state !== 'revoked' && Object.values(devices).includes(device))
        .map((pair) => listed(pair, device)),
    }),
    pair_create: ({ host_label, host_ecdh_spki, host_ecdsa_spki }, device) => {
      const pair: Pair = {
        pair_id: `rtp_${randomBytes(8).toString('hex')}`,
        state: 'waiting_client',
        devices: { host: device, client: '' },
        given: { host_label, host_ecdh_spki, host_ecdsa_spki },
      };
      this.pairs.push(pair);
      // Four random bytes give eight hex digits, and the replacement puts a dash after the fourth:
      // `1A2B3C4D` becomes `QVN-1A2B-3C4D`.
      const pair_code = `QVN-${randomBytes(4).toString('hex').toUpperCase().replace(/^.{4}/, '$&-')}`;
      this.codes.set(pair_code, pair);
      return { ok: true, pair_code };
    },
    pair_join: ({ pair_code, client_label, client_ecdh_spki, client_ecdsa_spki }, device) => {
      const pair = this.codes.get(String(pair_code));
      // Covers an unknown or used code as well as a pair that its host revoked before anyone
      // joined.
      if (pair?.state !== 'waiting_client') return refused('PAIR_CODE_INVALID');
      this.codes.delete(String(pair_code));
      pair.state = 'active';
      pair.devices.client = device;
      Object.assign(pair.given, { client_label, client_ecdh_spki, client_ecdsa_spki });
      return { ok: true, pair: listed(pair, device) };
    },
    pair_revoke: ({ pair_id }, device) => {
      const pair = this.pairOf(pair_id, device);
      // Either device may revoke. The pair stays in `pairs` with its new state, so a second call
      // also succeeds, while `status` no longer lists it.
      if (pair) pair.state = 'revoked';
      return pair ? { ok: true } : refused('PAIR_NOT_FOUND');
    },
    request_push: ({ pair_id, envelope }, device) => {
      const pair = this.pairOf(pair_id, device);
      // A pair that is still waiting or already revoked gets the same error as an unknown one.
      if (pair?.state !== 'active') return refused('PAIR_NOT_FOUND');
      const req_id = `rtq_${randomBytes(8).toString('hex')}`;
      this.requests.push({ req_id, pair, state: 'pending', question: envelope, at: Date.now() });
      return { ok: true, req_id };
    },
    request_poll: ({ req_id }) => {
      const request = this.requestOf(req_id);
      return request
        ? { ok: true, state: request.state, ...(request.answer ? { envelope: request.answer } : {}) }
        : refused('REQUEST_NOT_FOUND');
    },
    // The state is read through `requestOf` and not from the entry itself, so that a request past
    // its life expires here and isn't shown to the host.
    host_poll: (_, device) => ({
      ok: true,
      requests: this.requests
        .filter(
          ({ req_id, pair }) => pair.devices.host === device && this.requestOf(req_id)?.state === 'pending',
        )
        .map(({ req_id, pair, question }) => ({ req_id, pair_id: pair.pair_id, envelope: question })),
    }),
    host_respond: ({ req_id, outcome, envelope }) => {
      const request = this.requestOf(req_id);
      // The first response stands: a second one, or one that comes after the expiry, is refused
      // and changes nothing.
      if (request?.state !== 'pending') return refused('REQUEST_NOT_PENDING');
      request.state = outcome as 'signed' | 'rejected';
      request.answer = envelope;
      return { ok: true };
    },
  };

  private pairOf(id: unknown, device: string): Pair | undefined {
    return this.pairs.find(
      ({ pair_id, devices }) => pair_id === id && Object.values(devices).includes(device),
    );
  }

  private requestOf(id: unknown): Request | undefined {
    const request = this.requests.find(({ req_id }) => req_id === id);
    // Age counts just while a request is pending, so a signed or rejected one keeps its outcome.
    // At exactly 70,000 ms it still stands; one millisecond later it is expired.
    if (request?.state === 'pending' && Date.now() - request.at > LIFE_MS) request.state = 'expired';
    return request;
  }
}

function listed({ pair_id, state, devices, given }: Pair, device: string): Fields {
  // The role depends on who asks, so the same pair reads `host` on one device and `client` on the
  // other.
  return { pair_id, state, role: devices.host === device ? 'host' : 'client', ...given };
}

function refused(error: string): Fields {
  return { ok: false, error };
}
