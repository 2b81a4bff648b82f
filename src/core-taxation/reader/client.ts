import { pause } from '../../shared/pause';
import { fieldsOf, textOf } from '../../shared/records';
import { failureText } from '../../shared/text';
import { SAP_SAFETY_POLICY } from './policy';
import { dataOf, getDataFromPortal, SessionExpired } from './request';

export interface ClientOptions {
  fetchFn?: typeof fetch;
  sleepFn?: (milliseconds: number) => Promise<unknown>;
  randomFn?: () => number;
  /** Asked before every request. */
  isCancelled?: () => boolean;
  minDelayMs?: number;
  jitterMs?: number;
  maxRetries?: number;
  backoffBaseMs?: number;
  onProgress?: (request: { label: string; requestNo: number; attempt: number }) => void;
}

export interface Answer {
  ok: boolean;
  /** 0 when there was no answer. */
  status: number;
  rows: readonly unknown[];
  data?: unknown;
  /** The caller goes on without it. */
  optional?: true;
}

const NOT_OFFERED = [400, 404, 501];
const BUSY = [429, 502, 503, 504];
/** After so many failures in a row nothing is asked any more that a reading can't do without. */
const TRIPS_AT = 2;
const LONGEST_WAIT_S = 30;
const MOST_PAGES = 100;

export type PoliteClient = ReturnType<typeof createPoliteClient>;

type Outcome =
  | { answer: Answer }
  | {
      status: number;
      error: string;
      /** How long to wait before another attempt, where one may help. */
      backoff?: (failures: number) => number;
    };

/** Reads the portal's lists, one after the other and never in a hurry. It only ever sends GET. */
export function createPoliteClient(options: ClientOptions = {}) {
  const { minDelayMs, jitterMs, maxRetries, backoffBaseMs } = { ...SAP_SAFETY_POLICY, ...options };
  const { fetchFn = globalThis.fetch.bind(globalThis), isCancelled, onProgress } = options;
  const { sleepFn = pause, randomFn = Math.random } = options;
  const startedAt = Date.now();
  const stats = { totalRequests: 0, retries: 0, skipped501: 0, rateLimited: 0 };
  let failuresInARow = 0;

  function stopWhenCancelled(): void {
    if (isCancelled?.()) throw new Error('SAP_SYNC_CANCELLED');
  }

  async function wait(milliseconds: number): Promise<void> {
    await sleepFn(Math.max(Math.round(milliseconds), 0));
    stopWhenCancelled();
  }

  /**
   * As `getPart`, with all that the portal gives page by page. A list that can't be read to its end has failed: with
   * half of the returns the others would seem to be missing.
   */
  async function getJson(label: string, address: string, options?: { optional?: boolean }): Promise<Answer> {
    const first = await getPart(label, address, options);
    const rows = [...first.rows];
    const asked = new Set([address]);
    const unfinished: Answer = { ok: false, status: 0, optional: true, rows: [] };
    for (let next = nextPage(first.data, address); next; ) {
      if (asked.has(next) || asked.size === MOST_PAGES) return unfinished;
      asked.add(next);
      const part = await getPart(label, next, options);
      if (!part.ok) return unfinished;
      rows.push(...part.rows);
      next = nextPage(part.data, address);
    }
    return asked.size > 1 ? { ...first, rows } : first;
  }

  /** Resolves also when the portal doesn't offer the data, and when an optional read fails. */
  async function getPart(label: string, address: string, { optional = false } = {}): Promise<Answer> {
    stopWhenCancelled();
    if (failuresInARow >= TRIPS_AT && !optional) throw new Error('SAP_CIRCUIT_BREAKER_OPEN');
    if (stats.totalRequests > 0) await wait(minDelayMs + randomFn() * jitterMs);

    for (let attempt = 1; ; attempt++) {
      stats.totalRequests++;
      onProgress?.({ label, requestNo: stats.totalRequests, attempt });
      const outcome = await ask(address);
      if ('answer' in outcome) return outcome.answer;
      const { status, error, backoff } = outcome;
      if (backoff) stats.retries++;
      if (backoff && attempt <= maxRetries) {
        await wait(backoff(attempt));
        continue;
      }
      failuresInARow++;
      if (!optional) throw new Error(error);
      return { ok: false, status, optional: true, rows: [] };
    }
  }

  async function ask(address: string): Promise<Outcome> {
    const read = async () => {
      const response = await getDataFromPortal(fetchFn, address);
      return { ...response, data: response.ok ? dataOf(response.body) : null };
    };
    const response = await read().catch((failure: unknown) => {
      if (failure instanceof SessionExpired) throw failure;
      return failureText(failure);
    });
    if (typeof response === 'string')
      return {
        status: 0,
        error: `SAP_NETWORK_ERROR: ${response}`,
        backoff: (failures) => backoffBaseMs * 2 ** (failures - 1),
      };

    const { status, ok, data, retryAfter } = response;
    if (NOT_OFFERED.includes(status)) {
      stats.skipped501++;
      return { answer: { ok: false, status, optional: true, rows: [], data: null } };
    }
    if (BUSY.includes(status)) {
      stats.rateLimited++;
      return {
        status,
        error: `SAP_RATE_LIMITED_${status}`,
        backoff: (failures) =>
          askedWait(retryAfter) || backoffBaseMs * 2.2 ** (failures - 1) + randomFn() * 600,
      };
    }
    if (!ok) return { status, error: `SAP_HTTP_${status}` };
    failuresInARow = 0;
    return { answer: { ok, status, rows: rowsOf(data), data } };
  }

  return {
    getJson,
    getStats: () => ({ ...stats, elapsedMs: Date.now() - startedAt, readOnly: true as const }),
  };
}

/** Of seconds that the portal asks for; 0 when it asks for none, or names a date. */
function askedWait(retryAfter: string | null): number {
  const seconds = /^\d+$/.test(retryAfter?.trim() ?? '') ? Number(retryAfter) : 0;
  return Math.min(seconds, LONGEST_WAIT_S) * 1000;
}

/** Where the rest of a list is; the portal's own host may go by another port there. */
function nextPage(data: unknown, address: string): string {
  const next = textOf(fieldsOf(data).__next);
  if (!next) return '';
  const { pathname, search } = new URL(next, new URL(address, 'https://portal'));
  return pathname + search;
}

function rowsOf(data: unknown): readonly unknown[] {
  const { results } = fieldsOf(data);
  if (Array.isArray(results)) return results;
  return data ? [data] : [];
}
