import { numberOf } from '../../shared/records';
import { type HostInfo, updateOf } from './host-records';
import type { HostUpdateRecord } from './update-record';

const MINUTE_MS = 60_000;
const BACKOFF_LADDER_MS = [5, 15, 60, 240, 360].map((minutes) => minutes * MINUTE_MS);
const REQUIRED_BACKOFF_CAP_MS = 30 * MINUTE_MS;

/** How long to wait after the failure of this number, counting from 1. */
export function backoffDelayMs(failure: number, required: boolean): number {
  const delay = BACKOFF_LADDER_MS[failure - 1] ?? BACKOFF_LADDER_MS.at(-1)!;
  return required ? Math.min(delay, REQUIRED_BACKOFF_CAP_MS) : delay;
}

/** The earliest time of the next attempt: the application and the extension each may ask for a wait. */
export function earliestNextTry(host: HostInfo, record: HostUpdateRecord): number {
  const reported = numberOf(updateOf(host).next_try_at) ?? 0;
  const isSeconds = reported <= 1e12;
  return Math.max(isSeconds ? reported * 1000 : reported, record.nextTryAt ?? 0);
}
