/*
 * Keeps a company's shared state in memory and answers the operations that devices send. `answer`
 * records the request, looks up the handler by `op` and turns its `ok` into an HTTP status. The
 * invoice operations move a fence from claimed through posting to submitted or refused, so that
 * two devices don't enter the same invoice. Encrypted records are guarded by version numbers
 * instead.
 */
import { randomUUID } from 'node:crypto';
import type { Answer } from '../system';

interface Fence {
  /**
   * Starts at 1 and goes up with each new approval.
   */
  attempt: number;
  state: '' | 'claimed' | 'posting' | 'submitted' | 'refused' | 'cancelled';
  device: string;
  token: string;
  /**
   * In milliseconds, while the answer to a claim gives seconds.
   */
  leaseEnd: number;
  uuidH: string;
}

type Body = Record<string, unknown>;

/**
 * What the devices of a company share: who may enter which invoice, their encrypted records and the
 * wrapped keys. The server knows an invoice by a keyed hash alone.
 */
export class CompanyState {
  /** How long a claim holds off other devices. */
  leaseSeconds = 600;
  /**
   * By `doc_key`; a fence is made when its key is first named.
   */
  readonly fences = new Map<string, Fence>();
  /**
   * By "scope|coll|key_h".
   */
  readonly entries = new Map<string, { blob: string; version: number }>();
  readonly wraps: { holder_id: string; kind: string; wrapped: string; cdk_version: number }[] = [];
  /** Every request, so that a test can look for what must not be in it. */
  readonly requests: Body[] = [];

  /**
   * An unknown operation gets 409 like a refusal, but a malformed fence key throws out of here.
   * The request is recorded in either case.
   */
  answer(body: Body): Answer {
    this.requests.push(body);
    const op = this.operations[String(body.op)];
    const answer = op?.(body) ?? { ok: false, error: 'UNKNOWN_OP' };
    return { status: answer.ok ? 200 : 409, body: answer };
  }

  private readonly operations: Record<string, (body: Body) => Body> = {
    doc_claim: (body) => {
      const fence = this.fenceOf(body);
      // The holder may claim again, and others may once the lease has run out: with 600 seconds,
      // another device is refused after 599 and let in after 601.
      const isHeld =
        fence.state === 'claimed' && fence.leaseEnd > Date.now() && fence.device !== body.device_id;
      // In these states not even the holder can claim, however old the lease; `doc_reapprove`
      // opens the fence again.
      if (isHeld || ['posting', 'submitted', 'refused', 'cancelled'].includes(fence.state))
        return refuse('LEASED');
      fence.state = 'claimed';
      fence.device = String(body.device_id);
      // Each claim gets a fresh token, which makes the one before it useless for posting.
      fence.token = randomUUID().replaceAll('-', '');
      fence.leaseEnd = Date.now() + this.leaseSeconds * 1000;
      const lease_expires_at = Math.floor(fence.leaseEnd / 1000);
      return { ok: true, claim_token: fence.token, attempt: fence.attempt, lease_expires_at };
    },
    doc_posting: (body) => {
      const fence = this.fenceOf(body);
      // The same announcement again is a device that missed the first answer.
      const isOpen = fence.state === 'claimed' || fence.state === 'posting';
      // The lease's end doesn't matter here: a late device may still post as long as nobody has
      // claimed since, because a new claim would have replaced its token.
      if (!isOpen || fence.token !== body.claim_token) return refuse('CLAIM_TOKEN_INVALID');
      fence.state = 'posting';
      return { ok: true, posting_at: Math.floor(Date.now() / 1000) };
    },
    doc_result: (body) => {
      const fence = this.fenceOf(body);
      // Any status other than "refused" counts as submitted.
      if (body.status === 'refused') {
        if (fence.token !== body.claim_token) return refuse('CLAIM_TOKEN_INVALID');
        fence.state = 'refused';
        return { ok: true, state: 'refused' };
      }
      // The same result again is a device that missed the first answer.
      if (fence.state === 'submitted' && fence.uuidH !== body.uuid_h) return refuse('PORTAL_DUPLICATE');
      fence.state = 'submitted';
      fence.uuidH = String(body.uuid_h);
      return { ok: true, state: 'submitted' };
    },
    doc_cancel: (body) => {
      this.fenceOf(body).state = 'cancelled';
      return { ok: true };
    },
    doc_resolve: (body) => {
      const fence = this.fenceOf(body);
      // For an attempt whose outcome was unclear: found closes it as submitted, not found as
      // refused, and a new claim then needs `doc_reapprove` first.
      fence.state = body.found ? 'submitted' : 'refused';
      if (body.found) fence.uuidH = String(body.uuid_h);
      return { ok: true };
    },
    doc_reapprove: (body) => {
      const fence = this.fenceOf(body);
      // The empty state can be claimed at once by any device, even though the old lease end stays:
      // a claim looks at that only while the state is "claimed".
      Object.assign(fence, { state: '', token: '', uuidH: '', attempt: fence.attempt + 1 });
      return { ok: true };
    },
    // Uses the device and lease end of a fence but leaves its state alone, so here the lease holds
    // others off in any state.
    poll_lease: (body) => {
      const fence = this.fenceOf(body);
      if (fence.device !== body.device_id && fence.leaseEnd > Date.now()) return refuse('LEASED');
      fence.device = String(body.device_id);
      fence.leaseEnd = Date.now() + Number(body.lease_s) * 1000;
      return { ok: true };
    },
    sync: (body) => {
      for (const change of body.changes as Body[]) {
        const name = `${change.scope}|${change.coll}|${change.key_h}`;
        // An entry not yet there counts as version 0: the first write must name base 0 and stores
        // 1, the next must name 1. Changes are stored one by one, so those before a stale one
        // stay.
        const version = this.entries.get(name)?.version ?? 0;
        if (change.base_ver !== version) return refuse('STALE');
        this.entries.set(name, { blob: String(change.blob), version: version + 1 });
      }
      return { ok: true };
    },
    device_key_put: () => ({ ok: true }),
    key_epoch: () => ({ ok: true }),
    key_put: ({ holder_id, kind, wrapped, cdk_version }) => {
      this.wraps.push({
        holder_id: String(holder_id),
        kind: String(kind),
        wrapped: String(wrapped),
        cdk_version: Number(cdk_version),
      });
      return { ok: true };
    },
    // Holders are stored as strings and compared strictly, so `invite_id` must be a string too.
    // Several wraps for one holder all come back.
    key_get: ({ invite_id }) => ({
      ok: true,
      wraps: this.wraps.filter(({ holder_id }) => holder_id === invite_id),
    }),
    handover_export: () => ({ ok: true, entries: Object.fromEntries(this.entries) }),
    // Versions start over, so the next write of any record must name base 0.
    purge_company_server_data: () => {
      this.entries.clear();
      return { ok: true, purged: true };
    },
  };

  /**
   * Returns the stored object itself: handlers change it in place and needn't put it back.
   */
  private fenceOf({ doc_key }: Body): Fence {
    const key = String(doc_key);
    // A missing key becomes "undefined" and throws as well, as do upper-case digits.
    if (!/^[0-9a-f]{64}$/.test(key)) throw new Error('The key of a fence is 64 hexadecimal digits.');
    const fence = this.fences.get(key) ?? {
      attempt: 1,
      state: '',
      device: '',
      token: '',
      leaseEnd: 0,
      uuidH: '',
    };
    this.fences.set(key, fence);
    return fence;
  }
}

function refuse(error: string): Body {
  return { ok: false, error };
}
