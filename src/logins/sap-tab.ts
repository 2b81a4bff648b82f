import { openPortalTab } from '../core/show-tab';
import { platform } from '../shared/platform';
import { SAP_HOME_URL, SAP_ORIGIN_PATTERN } from '../shared/settings';
import { loadTab, waitForTabComplete } from '../shared/tabs';
import { refusalOf } from './automatic-login';
import { sapLogin } from './login-store';
import { attemptSapAutoLogin, hasSapLoginPermissions, isSapLandedUrl } from './sap-login';

const APPLICATION = 'ZETA_MCFAPP';

export type SapTabResult =
  | { ok: true; tabId: number; openedByUs: boolean; autoLoggedIn?: boolean }
  | {
      ok: false;
      error: 'SAP_TAB_NOT_OPEN' | 'SAP_TAB_NOT_FOUND' | 'SAP_AUTO_LOGIN_CAPTCHA' | 'SAP_AUTO_LOGIN_FAILED';
      detail?: string;
      /** The opened tab, which stays for the owner to finish in. */
      tabId?: number;
    };

interface Options {
  targetUrl?: string;
  /** Opens the tab in front of the owner. */
  active?: boolean;
  /** Opens a tab also when nothing can log it in. */
  openWithoutAutoLogin?: boolean;
}

/** A tab on the core-taxation application: one that is open as it is, else a new one, logged in. */
export async function ensureLoggedInSapTab({
  targetUrl = SAP_HOME_URL,
  active = false,
  openWithoutAutoLogin = false,
}: Options = {}): Promise<SapTabResult> {
  const open = await findSapTab(targetUrl);
  if (open?.id !== undefined) {
    // The browser may have put a tab to sleep that nobody looked at for long.
    if (open.discarded) await loadTab(open.id);
    if (isSapLandedUrl(open.url ?? '')) await sapLogin.endTyping();
    return { ok: true, tabId: open.id, openedByUs: false };
  }

  const canLogIn = !refusalOf(await sapLogin.status()) && (await hasSapLoginPermissions());
  if (!canLogIn && !openWithoutAutoLogin) return { ok: false, error: 'SAP_TAB_NOT_OPEN' };
  const tabId = await openPortalTab(targetUrl, active);
  if (tabId === undefined) return { ok: false, error: 'SAP_TAB_NOT_FOUND' };
  if (!canLogIn) return { ok: true, tabId, openedByUs: true, autoLoggedIn: false };

  const login = await attemptSapAutoLogin(tabId);
  if (login.ok) {
    await waitForTabComplete(tabId);
    return { ok: true, tabId, openedByUs: true, autoLoggedIn: login.attempted };
  }
  if (login.captcha) return { ok: false, error: 'SAP_AUTO_LOGIN_CAPTCHA', detail: PERSON_NEEDED, tabId };
  const { reason = '' } = login;
  return login.failed
    ? { ok: false, error: 'SAP_AUTO_LOGIN_FAILED', detail: reason || 'LOGIN_FAILED', tabId }
    : { ok: false, error: 'SAP_TAB_NOT_OPEN', detail: reason, tabId };
}

const PERSON_NEEDED =
  'ظهر تحقق CAPTCHA أو OTP على بوابة ساب — أكمل التحقق في التبويب المفتوح ثم أعد المحاولة.';

/** An open tab of the core-taxation portal: one that shows the wanted screen, else the application's own first. */
export async function findSapTab(wantedUrl = SAP_HOME_URL): Promise<chrome.tabs.Tab | undefined> {
  const tabs = await platform.tabs.query({ url: SAP_ORIGIN_PATTERN }).catch(() => []);
  const { hash } = new URL(wantedUrl);
  const ofApplication = tabs.filter(({ url }) => url?.includes(APPLICATION));
  return ofApplication.find(({ url }) => url?.includes(hash)) ?? ofApplication[0] ?? tabs[0];
}
