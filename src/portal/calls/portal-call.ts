import { platform } from '../../shared/platform';
import { TAX_PORTAL } from '../../shared/settings';
import { failureText } from '../../shared/text';
import type { PortalResult, PortalSession } from './answers';
import { type PageCall, qvPortal } from './page-call';

const PORTAL_CALL_TIMEOUT_MS = 45_000;

/** A page that stands still, behind an alert say, runs nothing: the call ends this long after its own time-out. */
const STANDSTILL_MS = 15_000;
/** The detail of such a call's answer. */
export const STANDSTILL = 'The page does not answer.';

/** Runs one call inside the tab's page. Never rejects: every failure is a form of the answer. */
async function portalExec(tabId: number, call: PageCall): Promise<PortalResult> {
  return (await runInPage({ tabId }, call)).answer;
}

/** As above, also in one certain page that the tab may have left; tells which page it was. */
export async function runInPage(
  target: { tabId: number; documentIds?: string[] },
  call: PageCall,
): Promise<{ answer: PortalResult; documentId?: string }> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const standstill = new Promise<never>((_, reject) => {
    const timeoutMs = call.op === 'fetch' ? (call.timeoutMs ?? PORTAL_CALL_TIMEOUT_MS) : 0;
    timer = setTimeout(() => reject(new Error(STANDSTILL)), timeoutMs + STANDSTILL_MS);
  });
  try {
    const running = platform.scripting.executeScript({
      target,
      world: 'MAIN',
      func: qvPortal,
      args: [{ ...call, apiHost: TAX_PORTAL.gatewayOrigin, domain: TAX_PORTAL.domain }],
    });
    const [frame] = await Promise.race([running, standstill]);
    const answer = (frame?.result as PortalResult | undefined) ?? { execFailed: true };
    return { answer, documentId: frame?.documentId };
  } catch (failure) {
    return { answer: { execFailed: true, detail: failureText(failure) } };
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
