import { callInTab } from '../../shared/in-tab';
import { TAX_PORTAL } from '../../shared/settings';
import type { PortalResult, PortalSession } from './answers';
import { type PageCall, qvPortal } from './page-call';

const PORTAL_CALL_TIMEOUT_MS = 45_000;

/** What a page that stands still, behind an alert say, gets beyond a call's own time-out. */
const STANDSTILL_MS = 15_000;

let kept: { tabId: number; taxRin: string } | null = null;

/**
 * While a run works in a tab, somebody may log in as another company in the next one, and the page would go on as
 * that. From here on calls leave this tab only as the company that the run began with.
 */
export function keepLogin(login: { tabId: number; taxRin: string } | null): void {
  kept = login;
}

/** Runs one call inside the tab's page. Never rejects: every failure is a form of the answer. */
async function portalExec(tabId: number, call: PageCall): Promise<PortalResult> {
  return (await runInPage({ tabId }, call)).answer;
}

/** As above, also in one certain page that the tab may have left; tells which page it was. */
export async function runInPage(
  target: { tabId: number; documentIds?: string[] },
  call: PageCall,
): Promise<{ answer: PortalResult; documentId?: string }> {
  const taxRin = kept?.tabId === target.tabId ? kept.taxRin : '';
  const given = { ...call, taxRin, apiHost: TAX_PORTAL.gatewayOrigin, domain: TAX_PORTAL.domain };
  const callMs = call.op === 'fetch' ? (call.timeoutMs ?? PORTAL_CALL_TIMEOUT_MS) : 0;
  const run = await callInTab(target, qvPortal, [given], {
    world: 'MAIN',
    timeoutMs: callMs + STANDSTILL_MS,
  });
  if (run.ok) return { answer: withoutPage(call, run.result as PortalResult), documentId: run.documentId };
  const { error, detail } = run;
  return { answer: { execFailed: true, detail, ...(error === 'PAGE_STANDS_STILL' && { isStuck: true }) } };
}

/**
 * A gateway in front of the portal may answer with a page of its own, and call that a success: nobody knows then whether
 * the call got any further. Only a document's own text may be XML.
 */
function withoutPage({ path }: PageCall, answer: PortalResult): PortalResult {
  const { status = 0, text = '' } = answer;
  const isPage = status >= 200 && status < 300 && /^\s*</.test(text) && !path?.endsWith('/raw');
  return isPage ? { ...answer, status: 502 } : answer;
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
