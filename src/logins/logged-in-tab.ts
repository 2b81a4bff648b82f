import { openPortalTab, showTab } from '../core/show-tab';
import { isLoggedIn, type LoggedIn } from '../portal/calls/answers';
import { portalSession } from '../portal/calls/portal-call';
import { loggedInTab, PORTAL_DOCS_URL, portalTabs } from '../portal/calls/portal-tabs';
import type { Failure } from '../shared/messages';
import { platform } from '../shared/platform';
import { waitForNewPage } from '../shared/tabs';
import { attemptPortalAutoLogin, noteLoggedIn } from './portal-login';
import { canSilentAutoOpen } from './portal-tab';

/** A portal tab to work in. Whoever gets one that was opened for him closes it when his work ends. */
export interface PortalWorkTab {
  ok: true;
  tabId: number;
  session: LoggedIn;
  openedByUs: boolean;
}

export interface NoPortalTab extends Failure {
  error: 'PORTAL_LOGIN_REQUIRED' | 'PORTAL_TAB_FAILED' | 'AUTO_LOGIN_CAPTCHA' | 'AUTO_LOGIN_FAILED';
  /** The login page's own reason. */
  message?: string;
  /** Stays open for the owner to log in. */
  tabId?: number;
  openedByUs?: boolean;
}

interface Options {
  /**
   * Without it only tabs that are logged in already count. "unseen" is for work that nobody waits for:
   * it opens a tab only where the saved login can do the rest, and takes the owner nowhere in vain.
   */
  mayOpen: boolean | 'unseen';
  onStep?: (text: string) => void;
  /** A tab that was opened for this work before; it is logged in again rather than another one opened. */
  ownTabId?: number | undefined;
}

/**
 * Finds a logged-in tab of the tax portal. Where it may, it opens one, in the background as long as the
 * saved login can do the rest, and logs in.
 */
export async function ensureLoggedInPortal({
  mayOpen,
  onStep = () => undefined,
  ownTabId,
}: Options): Promise<PortalWorkTab | NoPortalTab> {
  onStep('جاري البحث عن جلسة نشطة على بوابة الفاتورة الإلكترونية…');
  const ready = await loggedInTab();
  if (ready) {
    onStep('تم العثور على جلسة نشطة ✓');
    await noteLoggedIn();
    return { ok: true, ...ready, openedByUs: ready.tabId === ownTabId };
  }
  if (!mayOpen || (mayOpen === 'unseen' && !(await canSilentAutoOpen()))) return LOGIN_REQUIRED;

  const open = (await ownTab(ownTabId)) ?? (await ownersTab());
  if (open) onStep('تم استخدام تبويب البوابة المفتوح…');
  let found = open && (await logIn(open, onStep));
  // A page whose login ran out while nobody used it stays as it is; only a new one is led to the login.
  const isStale = found?.ok === false && found.error === 'PORTAL_LOGIN_REQUIRED' && !found.openedByUs;
  if (!found || (isStale && (await canSilentAutoOpen()))) {
    const tabId = await openTab(onStep);
    if (tabId === undefined) return { ok: false, error: 'PORTAL_TAB_FAILED' };
    found = await logIn({ tabId, openedByUs: true }, onStep);
  }
  if (found.ok || found.error !== 'PORTAL_LOGIN_REQUIRED') return found;
  if (mayOpen === true) {
    await showTab(found.tabId);
    return found;
  }
  await closeTempPortalTab(found);
  return LOGIN_REQUIRED;
}

const LOGIN_REQUIRED = { ok: false, error: 'PORTAL_LOGIN_REQUIRED' } as const;

interface OpenTab {
  tabId: number;
  openedByUs: boolean;
}

async function ownTab(tabId: number | undefined): Promise<OpenTab | undefined> {
  const tab = tabId === undefined ? null : await platform.tabs.get(tabId).catch(() => null);
  return tab?.id === undefined ? undefined : { tabId: tab.id, openedByUs: true };
}

async function ownersTab(): Promise<OpenTab | undefined> {
  const [tab] = await portalTabs();
  return tab && { tabId: tab.id, openedByUs: false };
}

async function openTab(onStep: (text: string) => void): Promise<number | undefined> {
  const unseen = await canSilentAutoOpen();
  onStep(unseen ? 'جاري فتح تبويب البوابة مؤقتاً في الخلفية…' : 'جاري فتح البوابة للتحقق من الدخول…');
  const id = await openPortalTab(PORTAL_DOCS_URL, !unseen);
  if (id !== undefined) await waitForNewPage(id);
  return id;
}

async function logIn(
  tab: OpenTab,
  onStep: (text: string) => void,
): Promise<PortalWorkTab | (NoPortalTab & OpenTab)> {
  const session = await portalSession(tab.tabId);
  if (isLoggedIn(session)) {
    onStep('تم التحقق من الجلسة بنجاح ✓');
    await noteLoggedIn();
    return { ok: true, ...tab, session };
  }
  onStep('جاري تسجيل الدخول التلقائي في البوابة…');
  const outcome = await attemptPortalAutoLogin(tab.tabId, {});
  if (outcome.ok && outcome.session) {
    onStep('تم تسجيل الدخول التلقائي في البوابة بنجاح ✓');
    return { ok: true, ...tab, session: outcome.session };
  }
  if (outcome.captcha) return { ok: false, error: 'AUTO_LOGIN_CAPTCHA', ...tab };
  if (outcome.failed) return { ok: false, error: 'AUTO_LOGIN_FAILED', message: outcome.reason ?? '', ...tab };
  return { ...LOGIN_REQUIRED, ...tab };
}

/** False when there is none, or it is gone already. */
export async function closeTempPortalTab(tab: { tabId: number; openedByUs: boolean }): Promise<boolean> {
  if (!tab.openedByUs) return false;
  return platform.tabs.remove(tab.tabId).then(
    () => true,
    () => false,
  );
}
