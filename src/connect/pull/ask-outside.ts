import { platform } from '../../shared/platform';
import { quietly } from '../../shared/quietly';

export type Fetch = (url: string, request: RequestInit) => Promise<Response>;

/** Below the half minute after which the browser ends a worker that only waits. */
const TIMEOUT_MS = 25_000;

/** One request to a system of the owner's: no cookies, no stale answer, bounded in time. */
export function askOutside(url: string, request: RequestInit, fetchFn: Fetch = fetch): Promise<Response> {
  // The browser ends a worker that only waits for answers; a call of its interface shows that it works.
  quietly(() => platform.runtime.getPlatformInfo());
  return fetchFn(url, {
    ...request,
    cache: 'no-store',
    credentials: 'omit',
    // On the way to another host the browser drops the login of a header, but not the keys in a body.
    redirect: request.body ? 'error' : 'follow',
    signal: AbortSignal.timeout(TIMEOUT_MS),
  });
}
