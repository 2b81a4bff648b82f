import { isLoggedIn } from '../portal/calls/answers';
import { portalSession } from '../portal/calls/portal-call';
import { PORTAL_DOCS_URL } from '../portal/calls/portal-tabs';
import { platform } from '../shared/platform';
import { PORTAL_ID_PATTERN } from '../shared/settings';
import { hasLoaded, loadTab } from '../shared/tabs';
import type { RunRecord } from '../submissions/records';
import { getRun, setRun } from '../submissions/run-record';
import { type AutoLoginResult, logIn, refused } from './automatic-login';
import { portalLogin } from './login-store';
import { isExactPortalLoginOrigin, isTaxPortal } from './origins';

let underWay: { tabId: number; outcome: Promise<AutoLoginResult> } | null = null;

/** Whether the browser lets the extension type into the portal's login page. */
export function hasPortalLoginPermission(): Promise<boolean> {
  return platform.permissions.contains({ origins: [PORTAL_ID_PATTERN] }).catch(() => false);
}

/**
 * Logs the tab in to the tax portal with the saved login. Whoever asks while an attempt is under way
 * gets the outcome of that one. The runner passes its record, and the run then shows what happens;
 * others pass an empty one.
 */
export async function attemptPortalAutoLogin(tabId: number, run: RunRecord): Promise<AutoLoginResult> {
  while (underWay && underWay.tabId !== tabId) {
    const outcome = await underWay.outcome;
    if (!outcome.ok) return outcome;
    // The login counts for the whole browser: this tab only has to load anew.
    await loadTab(tabId, PORTAL_DOCS_URL);
  }
  underWay ??= {
    tabId,
    outcome: attempt(tabId, run).finally(() => {
      underWay = null;
    }),
  };
  return underWay.outcome;
}

/**
 * To be called once the owner has seen to the saved login, or somebody is logged in. Until then a login
 * that was typed without success, for want of a second factor say, is not typed again unasked.
 */
export async function endLoginEpisode(): Promise<void> {
  if ((await getRun()).portalLoginAttempted) await setRun({ portalLoginAttempted: false });
}

/** Also an attempt whose outcome nobody saw has then succeeded. */
export async function noteLoggedIn(): Promise<void> {
  await endLoginEpisode();
  await portalLogin.endTyping();
}

async function attempt(tabId: number, run: RunRecord): Promise<AutoLoginResult> {
  if (run.portalLoginAttempted) return refused('ALREADY_ATTEMPTED');
  const isOfRun = Object.keys(run).length > 0;
  const outcome = await logIn(
    {
      login: portalLogin,
      mayLogIn: hasPortalLoginPermission,
      isLoginPage: isExactPortalLoginOrigin,
      async loggedIn({ url = '' }) {
        const session = isTaxPortal(url) ? await portalSession(tabId) : null;
        return session && isLoggedIn(session) ? { session } : null;
      },
      setOff: reloadIfStale,
      inject: 'qvPortalLoginInject',
      inspect: 'qvPortalLoginInspect',
      // Stored first: a worker that is started anew must not type a second time.
      beforeTyping: () => setRun({ portalLoginAttempted: true, ...(isOfRun && TYPING) }),
    },
    tabId,
  );
  if (outcome.attempted && outcome.ok) await setRun({ portalLoginAttempted: false });
  return outcome;
}

/**
 * A page whose login ran out notices it only when it is used or loaded anew. One that the owner has
 * before him may hold something half written, and is left to him.
 */
async function reloadIfStale(tabId: number): Promise<void> {
  const tab = await platform.tabs.get(tabId).catch(() => null);
  if (!tab || tab.active || !hasLoaded(tab) || !isTaxPortal(tab.url ?? '')) return;
  if (!isLoggedIn(await portalSession(tabId))) await loadTab(tabId);
}

const TYPING: RunRecord = {
  phase: 'waiting_login',
  code: 'AUTO_LOGIN',
  text: 'جاري تسجيل الدخول التلقائي على البوابة…',
};
