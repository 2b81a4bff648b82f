import type { PortalResult } from '../../portal/calls/answers';
import { pause } from '../../shared/pause';
import type { SyncProgress } from './options';
import { goesOn, report, type SyncRun } from './run';

const MAX_RATE_RETRIES = 4;
const BUSY = [429, 500, 502, 503, 504];
/** No call waits longer. */
const STANDSTILL_MS = 45_000;

/** The portal is shared by the whole country: requests keep apart, and not by an even beat. */
export async function politePause(run: SyncRun, ms: number): Promise<void> {
  if (ms > 0) await pause(ms + Math.floor(Math.random() * run.pace.jitter));
}

/**
 * One request, repeated with growing waits while the network or the portal fails, and after a login that
 * had to be renewed. Null once the run has stopped; a failure that remains is the answer. A lost network stops the run,
 * unless one of many pages is asked for, which may stand still alone: that one isn't waited for again.
 */
export async function politeFetch(
  run: SyncRun,
  path: string,
  progress: SyncProgress,
  { isOneOfMany = false } = {},
): Promise<PortalResult | null> {
  let renewed = false;
  let failures = 0;
  const startedAt = Date.now();
  while (goesOn(run)) {
    const answer = await run.options.fetchPortal('GET', path);
    if (lacksLogin(answer)) {
      // A login that the portal refuses although it is new would only be typed again and again.
      renewed = !renewed && (await renewLogin(run, progress));
      if (renewed) continue;
      run.stopped ??= 'login';
      return null;
    }
    const isNetwork = isUnreachable(answer);
    if (!isNetwork && !BUSY.includes(answer.status ?? 0)) return answer;

    if (isNetwork) run.diagnostics.networkRetries++;
    else run.counts.rateLimitPauses++;
    failures++;
    const standsStill = isNetwork && isOneOfMany && Date.now() - startedAt >= STANDSTILL_MS;
    if (standsStill || failures > MAX_RATE_RETRIES) {
      if (!isNetwork || isOneOfMany) return answer;
      run.stopped ??= 'network';
      return null;
    }
    await backOff(run, failures, isNetwork, progress);
  }
  return null;
}

function lacksLogin({ status, state }: PortalResult): boolean {
  return status === 401 || state === 'expired' || state === 'no_token';
}

/** Many taxpayers find the pages of receipts closed. */
export const isForbidden = (answer: PortalResult | null) => answer?.status === 403 || answer?.status === 404;

export function isUnreachable(answer: PortalResult | null): boolean {
  const { status, network, execFailed } = answer ?? {};
  return network === true || execFailed === true || status === 0;
}

/** Never asked again once it has failed: each attempt may type the owner's saved login. */
function renewLogin(run: SyncRun, progress: SyncProgress): Promise<boolean> {
  const { onSessionExpired } = run.options;
  if (!onSessionExpired) return Promise.resolve(false);
  if (!run.renewal) {
    run.diagnostics.sessionRefreshes++;
    report(run, {
      ...progress,
      detail: 'جاري تجديد جلسة البوابة تلقائياً لاستكمال السحب بدون توقف…',
    });
    run.renewal = onSessionExpired().then((loggedIn) => {
      if (loggedIn) run.renewal = null;
      return loggedIn;
    });
  }
  return run.renewal;
}

async function backOff(run: SyncRun, attempt: number, isNetwork: boolean, progress: SyncProgress) {
  const { backoffUnitMs } = run.options;
  const wait = backoffUnitMs ? backoffUnitMs * attempt : Math.min(30, 2 ** attempt * 1.5) * 1000;
  const seconds = Math.ceil(wait / 1000);
  const detail = isNetwork
    ? `الاتصال بالإنترنت متذبذب — إعادة المحاولة تلقائياً خلال ${seconds} ث…`
    : `البوابة مشغولة مؤقتاً — استراحة قصيرة (${seconds} ث) ثم استكمال تلقائي…`;
  report(run, { ...progress, rateLimited: true, detail });
  await pause(wait);
}
