/*
 * Answers what the extension can reach of the portal at this moment, and brings the portal before
 * the owner. The status joins the browser's permissions, the saved login, the open tabs, the job
 * in memory and the stored progress. Opening prefers a tab that exists and falls back to a new
 * one, where an automatic login is started if permissions and login state allow it.
 */
import { openPortalTab } from '../../core/show-tab';
import { refusalOf } from '../../logins/automatic-login';
import { sapLogin } from '../../logins/login-store';
import { attemptSapAutoLogin, hasSapLoginPermissions } from '../../logins/sap-login';
import { findSapTab } from '../../logins/sap-tab';
import type { Incoming } from '../../shared/messages';
import { platform } from '../../shared/platform';
import { quietly } from '../../shared/quietly';
import {
  SAP_HOME_URL,
  SAP_ORIGIN_PATTERN,
  SAP_WORKSPACE_ORIGIN_PATTERN,
  SAP_WORKSPACE_URL,
} from '../../shared/settings';
import { storedRecord } from '../../shared/storage';
import type { SapStatus } from '../messages';
import { KEY_SAP_SYNC_PROGRESS } from '../records';
import { cooldownRemainingMs, job } from './job';
import { noteCutOffReading } from './progress';

/** Whether the browser lets the extension read the application. */
export function hasSapPermission(): Promise<boolean> {
  // A query that fails counts as no permission.
  return platform.permissions.contains({ origins: [SAP_ORIGIN_PATTERN] }).catch(() => false);
}

async function workspaceTab(): Promise<chrome.tabs.Tab | undefined> {
  // Takes the first match if several are open; a failed query counts as none.
  const [tab] = await platform.tabs.query({ url: SAP_WORKSPACE_ORIGIN_PATTERN }).catch(() => []);
  return tab;
}

export async function hasWorkspaceTab(): Promise<boolean> {
  return (await workspaceTab()) !== undefined;
}

export async function runSapSyncStatus(): Promise<SapStatus> {
  // Must come before the progress is read below: it turns the record of a reading that was cut off
  // from running to paused.
  await noteCutOffReading();
  const hasPermission = await hasSapPermission();
  const { saved, enabled, auto_failed } = await sapLogin.status();
  // The tab is looked for only with permission; without permission or tab the id is null, which
  // hasSapTab relies on.
  const sapTabId = (hasPermission && (await findSapTab())?.id) || null;
  return {
    ok: true,
    hasPermission,
    hasAuthPermission: await hasSapLoginPermissions(),
    autoLoginSaved: saved,
    autoLoginEnabled: saved && enabled && !auto_failed,
    autoLoginFailed: auto_failed,
    hasSapTab: sapTabId !== null,
    sapTabId,
    hasWorkspaceTab: await hasWorkspaceTab(),
    inFlight: job.isRunning,
    cooldownRemainingMs: cooldownRemainingMs(),
    progress: (await storedRecord(KEY_SAP_SYNC_PROGRESS)) ?? null,
  };
}

/** Puts the portal before the owner: a tab that is open, else a new one, logged in where that is possible. */
export async function runSapOpenWorkspace({ target }: Incoming<'sap-open-workspace'>) {
  const open = target === 'sap' ? await findSapTab() : await workspaceTab();
  // If the tab was closed in the meantime, bringForward gives false and a new one is opened below.
  if (open?.id !== undefined && (await bringForward(open)))
    return { ok: true as const, focused: true as const, tabId: open.id };

  const canLogIn = !refusalOf(await sapLogin.status()) && (await hasSapLoginPermissions());
  // With a login possible, the new tab starts at SAP_HOME_URL even when the workspace was asked
  // for.
  const tabId = await openPortalTab(target === 'sap' || canLogIn ? SAP_HOME_URL : SAP_WORKSPACE_URL, true);
  // Not awaited, so autoLoginTriggered says that a login was possible, not that it succeeded.
  if (tabId !== undefined && canLogIn) quietly(() => attemptSapAutoLogin(tabId));
  return {
    ok: tabId !== undefined,
    opened: true as const,
    autoLoginTriggered: canLogIn,
    tabId: tabId ?? null,
  };
}

async function bringForward({ id, windowId }: chrome.tabs.Tab): Promise<boolean> {
  try {
    // This makes the tab active within its window only; the window itself needs the second call to
    // come to the front.
    await platform.tabs.update(id!, { active: true });
    await platform.windows.update(windowId, { focused: true });
    return true;
  } catch {
    return false;
  }
}
