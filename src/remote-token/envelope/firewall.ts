import { isFields, textOf } from '../../shared/records';

/** What a client asks of its host: digests, and nothing that could be run or opened. */
export interface RtRequest {
  op: 'sign_digests' | 'sandbox_ping';
  /** By the client's clock. */
  ts: number;
  nonce: string;
  /** May be empty; the host only shows it. */
  taxRin: string;
  digests: readonly string[];
  summary: readonly unknown[];
}

export type FirewallVerdict =
  { ok: true; digests: readonly string[] } | { ok: false; error: FirewallRefusal };

export type FirewallRefusal =
  | 'PAYLOAD_NOT_OBJECT'
  | 'FORBIDDEN_PAYLOAD_FIELD'
  | 'FORBIDDEN_OPERATION'
  | 'TIMESTAMP_OUT_OF_WINDOW'
  | 'INVALID_NONCE'
  | 'REPLAY_DETECTED'
  | 'INVALID_DIGEST_BATCH_SIZE'
  | 'NON_SHA256_DIGEST_REJECTED';

/** When a request with that nonce was accepted. */
export type ReplayMap = Record<string, number>;

export const MAX_REMOTE_BATCH = 50;
/** How far the two devices' clocks and the way between them may lie apart. */
const WINDOW_MS = 120_000;

const FORBIDDEN_PAYLOAD_KEYS = [
  'cmd',
  'command',
  'shell',
  'exec',
  'eval',
  'script',
  'path',
  'file',
  'pin',
  'password',
  'ssh',
  'raw_usb',
];

/** Lets nothing pass but a small batch of fresh SHA-256 digests, each request once. */
export function validateDigestSignPayload(
  payload: unknown,
  replayMap?: ReplayMap,
  nowMs = Date.now(),
): FirewallVerdict {
  const refuse = (error: FirewallRefusal) => ({ ok: false, error }) as const;
  if (!isFields(payload)) return refuse('PAYLOAD_NOT_OBJECT');
  if (FORBIDDEN_PAYLOAD_KEYS.some((key) => Object.hasOwn(payload, key)))
    return refuse('FORBIDDEN_PAYLOAD_FIELD');
  if (payload.op !== 'sign_digests' && payload.op !== 'sandbox_ping') return refuse('FORBIDDEN_OPERATION');
  if (!isTimely(Number(payload.ts || 0), nowMs)) return refuse('TIMESTAMP_OUT_OF_WINDOW');
  const nonce = textOf(payload.nonce);
  if (!/^[0-9a-f]{16,64}$/i.test(nonce)) return refuse('INVALID_NONCE');
  if (replayMap && Object.hasOwn(replayMap, nonce)) return refuse('REPLAY_DETECTED');
  const { digests } = payload;
  if (!Array.isArray(digests) || digests.length === 0 || digests.length > MAX_REMOTE_BATCH)
    return refuse('INVALID_DIGEST_BATCH_SIZE');
  if (!digests.every((digest) => /^[0-9a-f]{64}$/.test(textOf(digest))))
    return refuse('NON_SHA256_DIGEST_REJECTED');
  if (replayMap) replayMap[nonce] = nowMs;
  return { ok: true, digests };
}

/** Whether a request of that time can still be waited for. */
export function isTimely(ts: number, nowMs = Date.now()): boolean {
  return Math.abs(nowMs - ts) <= WINDOW_MS;
}

/** Without the nonces that the clock alone refuses by now: a request may have been ahead of it. */
export function freshNonces(replayMap: ReplayMap, nowMs = Date.now()): ReplayMap {
  const isNeeded = ([, at]: [string, number]) => Math.abs(nowMs - at) <= 2 * WINDOW_MS;
  return Object.fromEntries(Object.entries(replayMap).filter(isNeeded));
}
