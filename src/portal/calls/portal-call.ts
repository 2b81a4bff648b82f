import { platform } from '../../shared/platform';
import { TAX_PORTAL } from '../../shared/settings';
import type { PortalResult, PortalSession } from './answers';
import { type PageCall, qvPortal } from './page-call';

const PORTAL_CALL_TIMEOUT_MS = 45_000;

/** A page that stands still, behind an alert say, runs nothing: the call ends this long after its own time-out. */
const STANDSTILL_MS = 15_000;

/** Runs one call inside the tab's page. Never rejects: every failure is a form of the answer. */
export async function portalExec(tabId: number, call: PageCall): Promise<PortalResult> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const standstill = new Promise<never>((_, reject) => {
    const timeoutMs = call.op === 'session' ? 0 : (call.timeoutMs ?? PORTAL_CALL_TIMEOUT_MS);
    timer = setTimeout(() => reject(new Error('The page does not answer.')), timeoutMs + STANDSTILL_MS);
  });
  try {
    const running = platform.scripting.executeScript({
      target: { tabId },
      world: 'MAIN',
      func: qvPortal,
      args: [{ ...call, apiHost: TAX_PORTAL.gatewayOrigin, domain: TAX_PORTAL.domain }],
    });
    const [frame] = await Promise.race([running, standstill]);
    return (frame?.result as PortalResult | undefined) ?? { execFailed: true };
  } catch (failure) {
    return { execFailed: true, detail: failure instanceof Error ? failure.message : String(failure) };
  } finally {
    clearTimeout(timer);
  }
}

/** One call of the portal's interface with the login of the tab's page. */
export function portalFetch(
  tabId: number,
  method: 'GET' | 'POST' | 'PUT',
  path: string,
  body?: unknown,
  timeoutMs = PORTAL_CALL_TIMEOUT_MS,
  contentType = '',
): Promise<PortalResult> {
  return portalExec(tabId, { op: 'fetch', method, path, body, timeoutMs, contentType });
}

/** The login of the tab's page, as much as may leave it. */
export async function portalSession(tabId: number): Promise<PortalSession> {
  return (await portalExec(tabId, { op: 'session' })) as PortalSession;
}
