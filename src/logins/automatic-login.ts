import { showTab } from '../core/show-tab';
import type { LoggedIn } from '../portal/calls/answers';
import type { Failure } from '../shared/messages';
import { pause } from '../shared/pause';
import { platform } from '../shared/platform';
import { hasLoaded } from '../shared/tabs';
import { inLoginPage } from './login-page';
import type { LoginProfile } from './login-profile';
import type { CredentialStatus } from './records';

/**
 * Types a saved login into its login page: once, and nowhere else. Whatever needs a person is left to
 * the owner, and any other failure keeps every later attempt from being made, because the tax
 * authority locks an account after a few wrong passwords.
 */

/** The outcome of one attempt. */
export interface AutoLoginResult {
  /** False while nothing was typed. */
  attempted: boolean;
  /** The tab is logged in. */
  ok?: true;
  /** The tax portal's login; the core-taxation portal tells nothing of its own. */
  session?: LoggedIn;
  /** A CAPTCHA, a one-time password or a second factor waits for the owner. */
  captcha?: true;
  /** This attempt made the saved login wait for the owner. */
  failed?: true;
  /** A code, or the login page's own text. */
  reason?: string;
  fail_reason?: string;
}

const POLL_MS = 800;
/** How long a tab may take to come to its login page, and from there into the portal. */
const PAGE_WAIT_MS = 8000;
const LOGIN_WAIT_MS = 25_000;

export interface LoginSite {
  login: LoginProfile;
  mayLogIn(): Promise<boolean>;
  isLoginPage(address: string): boolean;
  /** What is known of the login that the tab has; null while it has none. After the last look nobody waits longer. */
  loggedIn(tab: chrome.tabs.Tab, isLastLook: boolean): Promise<Pick<AutoLoginResult, 'session'> | null>;
  /** Sends a tab on its way that would never come to the login page by itself. */
  setOff?(tabId: number): Promise<unknown>;
  inject: 'qvPortalLoginInject' | 'qvSapLoginInject';
  inspect: 'qvPortalLoginInspect' | 'qvSapLoginInspect';
  /** Runs just before the login is typed; when it fails, nothing is typed. */
  beforeTyping?(): Promise<unknown>;
}

/** Why no attempt may be made; null when one may. */
export function refusalOf(status: CredentialStatus | Failure): AutoLoginResult | null {
  if (!status.ok || !status.saved || !status.enabled) return refused('DISABLED');
  if (status.auto_failed) return { ...refused('AUTO_FAILED_LATCHED'), fail_reason: status.fail_reason };
  return null;
}

export const refused = (reason: string): AutoLoginResult => ({ attempted: false, reason });

/** Brings the tab to its login page, types the login and waits for what comes of it. */
export async function logIn(site: LoginSite, tabId: number): Promise<AutoLoginResult> {
  const refusal = refusalOf(await site.login.status());
  if (refusal) return refusal;
  if (!(await site.mayLogIn())) return refused('PERMISSION_MISSING');
  await site.setOff?.(tabId);

  const reached = await follow(tabId, PAGE_WAIT_MS, async (tab, isLast) => {
    const session = await site.loggedIn(tab, isLast);
    if (session) return { attempted: false, ok: true as const, ...session };
    return hasLoaded(tab) && site.isLoginPage(addressOf(tab)) ? 'login page' : null;
  });
  if (reached === 'gone') return refused('TAB_GONE');
  if (reached === null) return refused('WRONG_ORIGIN');
  if (reached !== 'login page') {
    await site.login.endTyping();
    return reached;
  }

  const secret = await site.login.decrypt();
  if (!secret.ok || !secret.username || !secret.password)
    return fail(site, tabId, secret.ok ? 'DECRYPT_FAILED' : secret.error);
  await site.beforeTyping?.();
  const attempt = { ...site, savedAt: secret.saved_at };
  const interrupted = refusalOf(await site.login.beginTyping(attempt));
  if (interrupted) return interrupted;
  const outcome = (await type(attempt, tabId, secret)) ?? (await result(attempt, tabId));
  if (!outcome.failed) await site.login.endTyping(attempt);
  return outcome;
}

/** The site, and when the login that is typed there was saved. */
type Attempt = LoginSite & { savedAt: number };

/** Null once the login is on its way. */
async function type(
  site: Attempt,
  tabId: number,
  { username, password }: { username: string; password: string },
): Promise<AutoLoginResult | null> {
  const typed = await inLoginPage(tabId, site.inject, username, password);
  if (!typed.ok)
    return fail(site, tabId, typed.error === 'PAGE_UNREACHABLE' ? 'EXECUTE_FAILED' : 'SUBMIT_FAILED');
  if (typed.result.ok) return null;
  const { reason } = typed.result;
  if (reason === 'WRONG_ORIGIN') return refused(reason);
  return reason === 'CAPTCHA_OR_2FA' ? leaveToOwner(tabId) : fail(site, tabId, reason);
}

async function result(site: Attempt, tabId: number): Promise<AutoLoginResult> {
  await pause(POLL_MS);
  const outcome = await follow(tabId, LOGIN_WAIT_MS - POLL_MS, async (tab, isLast) => {
    const session = await site.loggedIn(tab, isLast);
    if (session) return { attempted: true, ok: true as const, ...session };
    if (!hasLoaded(tab) || !site.isLoginPage(addressOf(tab))) return null;
    // The page may go on in the meantime; then the next look tells.
    const seen = await inLoginPage(tabId, site.inspect);
    if (!seen.ok) return null;
    const { errorText, captcha } = seen.result;
    // First of all: a refused password often brings up a CAPTCHA as well, and must not be sent again.
    if (errorText) return fail(site, tabId, errorText);
    return captcha ? leaveToOwner(tabId) : null;
  });
  return outcome === null || outcome === 'gone' ? fail(site, tabId, 'LOGIN_TIMEOUT_OR_REJECTED') : outcome;
}

/** Looks at the tab until there is something to tell; null when the time is over. */
async function follow<Found>(
  tabId: number,
  waitMs: number,
  look: (tab: chrome.tabs.Tab, isLast: boolean) => Promise<Found | null>,
): Promise<Found | 'gone' | null> {
  const end = Date.now() + waitMs;
  while (true) {
    const tab = await platform.tabs.get(tabId).catch(() => null);
    if (!tab) return 'gone';
    const isLast = Date.now() >= end;
    const found = await look(tab, isLast);
    if (found !== null || isLast) return found;
    await pause(POLL_MS);
  }
}

const addressOf = ({ url }: chrome.tabs.Tab) => url ?? '';

async function leaveToOwner(tabId: number): Promise<AutoLoginResult> {
  await showTab(tabId);
  return { attempted: true, captcha: true, reason: 'CAPTCHA_OR_2FA' };
}

async function fail(
  { login, savedAt }: Pick<LoginSite, 'login'> & Partial<Attempt>,
  tabId: number,
  reason: string,
): Promise<AutoLoginResult> {
  const status = await login.markFailed(reason, { savedAt });
  // Where the owner has saved another one meanwhile, that one is still to be tried.
  if (status.ok && !status.auto_failed) return { attempted: true, reason };
  await showTab(tabId);
  return { attempted: true, failed: true, reason };
}
