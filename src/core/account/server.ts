import type { Failure } from '../../shared/messages';
import { type Fields, textOf } from '../../shared/records';
import { isClockWrong, learnTime } from '../../shared/right-time';
import { ACCOUNT_SERVER } from '../../shared/settings';
import { storedRecord } from '../../shared/storage';
import { failureText } from '../../shared/text';
import { KEY_HOST_HWID } from '../host-update/host-records';
import { getDeviceId } from './device-id';
import { authRejected, tokenAccepted } from './token-verdict';

const API_BASE = `${ACCOUNT_SERVER.origin}/account/api/suite/`;
export const FETCH_TIMEOUT_MS = 15_000;

/** An answer of the server; `body` is null when it is not JSON. */
export interface ServerReply {
  status: number;
  body: unknown;
  /** What a success brought where a file was asked for. */
  file?: { mime: string; bytes: Uint8Array<ArrayBuffer> };
}

/** None came; with `isTimeout` the server was waited for in vain. */
interface NoAnswer {
  network: true;
  detail: string;
  isTimeout: boolean;
}

export type ServerAnswer = ServerReply | NoAnswer;

interface Expected {
  /** For the whole answer, a file's last byte included. */
  timeoutMs?: number;
  /** A success is a file and no JSON. */
  file?: boolean;
}

/**
 * One request to the account server: no cookies, no cache, bounded in time. Never rejects.
 * The path continues `API_BASE`, or begins with "/" for another interface of the server.
 */
export async function askServer(
  path: string,
  request: RequestInit = {},
  { timeoutMs = FETCH_TIMEOUT_MS, file = false }: Expected = {},
): Promise<ServerAnswer> {
  const askedAt = Date.now();
  try {
    const response = await fetch(new URL(path, API_BASE).href, {
      ...request,
      cache: 'no-store',
      credentials: 'omit',
      // A redirect would carry the account's token to an address that nobody chose.
      redirect: 'error',
      signal: AbortSignal.timeout(timeoutMs),
    });
    const { status } = response;
    await learnTime(response.headers.get('Date'), askedAt).catch(() => undefined);
    if (file && response.ok) return { status, body: null, file: await fileIn(response) };
    return { status, body: await response.json().catch(() => null) };
  } catch (failure) {
    const isTimeout = failure instanceof Error && failure.name === 'TimeoutError';
    return { network: true, detail: failureText(failure), isTimeout };
  }
}

/** Hears the time anew where this device's clock was wrong: its owner may have set it right since. */
export async function renewTime(): Promise<void> {
  if (isClockWrong()) await askServer('broadcasts.php', {}, { timeoutMs: 3000 });
}

async function fileIn(response: Response) {
  const [mime = ''] = (response.headers.get('Content-Type') ?? '').split(';');
  return { mime: mime.trim().toLowerCase(), bytes: new Uint8Array(await response.arrayBuffer()) };
}

/** One request in the name of the linked account; rejects only when this device can have no id. */
export async function apiCall(endpoint: string, token: string, payload: Fields): Promise<ServerAnswer> {
  const [deviceId, hwid] = await Promise.all([getDeviceId(), hardwareId()]);
  return askAsAccount(endpoint, token, { ...(hwid && { hwid }), ...payload, device_id: deviceId });
}

/**
 * `askServer` with the account's token: a GET, or with a body a POST. Fields go as JSON, a form with its
 * files as it is.
 */
export async function askAsAccount(
  path: string,
  token: string,
  body?: Fields | FormData,
  { headers, ...expected }: Expected & { headers?: Record<string, string> } = {},
): Promise<ServerAnswer> {
  const isForm = body instanceof FormData;
  const request = {
    headers: {
      ...headers,
      Authorization: `Bearer ${token}`,
      ...(body && !isForm && { 'Content-Type': 'application/json' }),
    },
    ...(body && { method: 'POST', body: isForm ? body : JSON.stringify(body) }),
  };
  const answer = await askServer(path, request, expected);
  if ('status' in answer && provesToken(answer.status)) await tokenAccepted(token);
  return answer;
}

/** The computer's id as the signing application reported it; empty when none is known. */
async function hardwareId(): Promise<string> {
  const stored = await storedRecord(KEY_HOST_HWID).catch(() => undefined);
  const id = textOf(stored).trim().toLowerCase();
  return /^[0-9a-f]{16,64}$/.test(id) ? id : '';
}

/** A refusal, a full queue and a broken server say nothing in the token's favour. */
function provesToken(status: number): boolean {
  return status !== 401 && status !== 429 && status < 500;
}

/**
 * The failure that an answer means before its body is read; null when the body decides.
 * `token` is the one the request was sent with.
 */
export async function serverFailure(answer: ServerReply, token: string): Promise<Failure | null> {
  if (answer.status !== 401) return null;
  const unlinked = await authRejected(answer, token);
  return { ok: false, error: unlinked ? 'LINK_REVOKED' : 'LINK_UNVERIFIED' };
}
