import { attemptPortalAutoLogin } from '../../logins/portal-login';
import { canSilentAutoOpen } from '../../runner/portal/portal-tab';
import type { Failure } from '../../shared/messages';
import { pause } from '../../shared/pause';
import { platform } from '../../shared/platform';
import { focusTabQuiet, waitForTabComplete } from '../../shared/tabs';
import { isLoggedIn, type LoggedIn } from '../calls/answers';
import { portalSession } from '../calls/portal-call';
import { loggedInTab, PORTAL_DOCS_URL, portalTabs } from '../calls/portal-tabs';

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
  /** Without it only tabs that are open already count. */
  mayOpen: boolean;
  onStep?: (text: string) => void;
}

/**
 * Finds a logged-in tab of the tax portal. Where it may, it opens one, in the background as long as the
 * saved login can do the rest, and logs in.
 */
export async function ensureLoggedInPortal({
  mayOpen,
  onStep = () => undefined,
}: Options): Promise<PortalWorkTab | NoPortalTab> {
  onStep('جاري البحث عن جلسة نشطة في بوابة الضرائب…');
  const ready = await loggedInTab();
  if (ready) {
    onStep('تم العثور على جلسة بوابة ضرائب نشطة ✓');
    return { ok: true, ...ready, openedByUs: false };
  }
  if (!mayOpen) return { ok: false, error: 'PORTAL_LOGIN_REQUIRED' };

  const [open] = await portalTabs();
  if (open) onStep('تم استخدام تبويب بوابة الضرائب المفتوح…');
  const tabId = open ? open.id : await openTab(onStep);
  if (tabId === undefined) return { ok: false, error: 'PORTAL_TAB_FAILED' };
  return logIn({ tabId, openedByUs: !open }, onStep);
}

async function openTab(onStep: (text: string) => void): Promise<number | undefined> {
  const unseen = await canSilentAutoOpen();
  onStep(
    unseen ? 'جاري فتح تبويب بوابة الضرائب مؤقتاً في الخلفية…' : 'جاري فتح بوابة الضرائب للتحقق من الدخول…',
  );
  const { id } = await platform.tabs.create({ url: PORTAL_DOCS_URL, active: !unseen });
  if (id === undefined) return undefined;
  // A new tab may count as loaded before it has left for its address.
  await pause(800);
  await waitForTabComplete(id);
  return id;
}

async function logIn(
  tab: { tabId: number; openedByUs: boolean },
  onStep: (text: string) => void,
): Promise<PortalWorkTab | NoPortalTab> {
  const session = await portalSession(tab.tabId);
  if (isLoggedIn(session)) {
    onStep('تم التحقق من الجلسة بنجاح ✓');
    return { ok: true, ...tab, session };
  }
  onStep('جاري تسجيل الدخول التلقائي في بوابة الضرائب…');
  const outcome = await attemptPortalAutoLogin(tab.tabId, {});
  if (outcome.ok && outcome.session) {
    onStep('تم تسجيل الدخول التلقائي في البوابة بنجاح ✓');
    return { ok: true, ...tab, session: outcome.session };
  }
  if (outcome.captcha) return { ok: false, error: 'AUTO_LOGIN_CAPTCHA', ...tab };
  if (outcome.failed) return { ok: false, error: 'AUTO_LOGIN_FAILED', message: outcome.reason ?? '', ...tab };
  await focusTabQuiet(tab.tabId);
  return { ok: false, error: 'PORTAL_LOGIN_REQUIRED', ...tab };
}

/** False when there is none, or it is gone already. */
export async function closeTempPortalTab(tab: { tabId: number; openedByUs: boolean }): Promise<boolean> {
  if (!tab.openedByUs) return false;
  return platform.tabs.remove(tab.tabId).then(
    () => true,
    () => false,
  );
}
