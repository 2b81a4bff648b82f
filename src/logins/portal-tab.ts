import type { RunTrigger } from '../core/neighbours';
import { openPortalTab } from '../core/show-tab';
import { PORTAL_URL, portalTabs } from '../portal/calls/portal-tabs';
import { notifyOnce } from '../shared/notify-once';
import { platform } from '../shared/platform';
import type { RunRecord } from '../submissions/records';
import { getRun, setRun } from '../submissions/run-record';
import { RUN_TEXT } from '../submissions/run-text';
import { stopRun } from '../submissions/stop';
import { portalLogin } from './login-store';
import { hasPortalLoginPermission } from './portal-login';

/** The run's tab of the tax portal. A tab that the owner closed is only opened again for the owner. */
export async function ensurePortalTab(trigger: RunTrigger): Promise<number> {
  const tabs = await portalTabs();
  const open = tabs.find(({ active }) => active) ?? tabs[0];
  if (open) {
    await setRun({ tabId: open.id, tabNotified: false });
    return open.id;
  }
  const run = await getRun();
  // It may stand on the portal's login page, which has an origin of its own.
  if (run.tabId !== undefined && (await isOpen(run.tabId))) return run.tabId;

  const ownerActs = trigger === 'manual' || trigger === 'approve';
  const unseen = !ownerActs && (await canSilentAutoOpen());
  if (run.tabOpened && !ownerActs && !unseen) {
    if (!run.tabNotified) {
      await setRun({ tabNotified: true });
      await notifyOnce('qv-tab', 'بوابة الفاتورة الإلكترونية اتقفلت', RUN_TEXT.PORTAL_TAB_CLOSED);
    }
    throw stopRun('wait_login', 'PORTAL_TAB_CLOSED');
  }
  const id = await openPortalTab(PORTAL_URL, !unseen);
  if (id === undefined) throw stopRun('error', 'PORTAL_UNREACHABLE');
  await setRun({ tabId: id, tabOpened: true, tabNotified: false });
  return id;
}

function isOpen(tabId: number): Promise<boolean> {
  return platform.tabs.get(tabId).then(
    () => true,
    () => false,
  );
}

/** Whether a tab that opens in the background will log itself in. */
export async function canSilentAutoOpen(): Promise<boolean> {
  try {
    const { saved, enabled, auto_failed } = await portalLogin.status();
    const wasTried = (await getRun()).portalLoginAttempted === true;
    return saved && enabled && !auto_failed && !wasTried && (await hasPortalLoginPermission());
  } catch {
    return false;
  }
}

/** Asks the owner once in each wait to log in. */
export async function notifyLoginOnce(run: RunRecord): Promise<void> {
  if (run.loginNotified) return;
  await setRun({ loginNotified: true });
  await notifyOnce(
    'qv-login',
    'سجّل دخول على بوابة الفاتورة الإلكترونية',
    'الفواتير المعتمدة مستنية. ادخل بحسابك وهنكمّل لوحدنا.',
  );
}
