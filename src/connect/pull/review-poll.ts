import type { Failure } from '../../shared/messages';
import { fieldsOf, isFields, listOf, textOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { httpsOnly } from './address';

/** Every connector pull goes to review; nothing is approved automatically. */
export const CONNECT_BETA_REVIEW_ONLY = true;
export const POLL_LEASE_S = 240;

interface Lease {
  doc_key: Uint8Array;
  kind: 'poll';
  attempt: 1;
  lease_s: number;
}

export interface PollDependencies {
  /** Grants a connection to one device of the company at a time. */
  fence: { claim(lease: Lease): Promise<unknown> };
  fenceH(bytes: Uint8Array<ArrayBuffer>): Promise<unknown>;
  outbound?: { push(lease: Lease): unknown };
}

interface PollRequest {
  url: unknown;
  allowLoopbackHttp?: unknown;
  connId: unknown;
  pull(ask: { url: string }): unknown;
  autoApprove?: unknown;
  auto_approve?: unknown;
}

type PollReply =
  { ok: true; started: true; reviewOnly: true; local: unknown } | (Failure & { started: false });

/** Polls one connection under a lease; two polls of the same one never run beside each other. */
export function reviewPoll({ fence, fenceH, outbound }: Partial<PollDependencies>) {
  const held = new Set<string>();
  const refuse = (error: string): PollReply => ({ ok: false, error, started: false });

  async function underLease(connId: string, url: string, pull: PollRequest['pull']): Promise<PollReply> {
    if (typeof fenceH !== 'function' || typeof fence?.claim !== 'function' || typeof pull !== 'function')
      return refuse('NO_FENCE');
    const key = await fenceH(new TextEncoder().encode(`poll|${connId}`));
    if (!(key instanceof Uint8Array) || key.length !== 32) return refuse('FENCE_KEY');
    const lease: Lease = { doc_key: key, kind: 'poll', attempt: 1, lease_s: POLL_LEASE_S };
    outbound?.push(lease);
    const claim = fieldsOf(await fence.claim(lease));
    if (claim.ok !== true) return refuse(textOf(claim.error) || 'LEASED');
    return { ok: true, started: true, reviewOnly: true, local: inReview(await pull({ url })) };
  }

  return async function poll(request: PollRequest): Promise<PollReply> {
    if (request.autoApprove === true || request.auto_approve === true)
      return refuse('CONNECT_BETA_REVIEW_ONLY');
    const address = httpsOnly(request.url, request);
    if (!address.ok) return refuse(address.error);
    const connId = asText(request.connId);
    if (!connId) return refuse('CONN');
    if (held.has(connId)) return refuse('LEASED');
    held.add(connId);
    try {
      return await underLease(connId, address.url, request.pull);
    } finally {
      held.delete(connId);
    }
  };
}

function inReview(result: unknown): unknown {
  for (const invoice of listOf(fieldsOf(result).invoices)) {
    if (!isFields(invoice)) continue;
    Object.assign(invoice, { status: 'review', review_only: true, source: invoice.source || 'erp' });
    delete invoice.autoApprove;
    delete invoice.auto_approve;
  }
  return result;
}
