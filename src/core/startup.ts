import { platform } from '../shared/platform';
import { quietly } from '../shared/quietly';
import { storedRecord } from '../shared/storage';
import { refreshAccount } from './account/check-in';
import { devSelfReloadTick } from './dev-reload';
import { hostUpdateApplyIfStaged } from './host-update/apply';
import { maybeReloadExtensionOnUpdate } from './host-update/extension-update';
import { maybeCheckHostUpdate } from './host-update/update';
import { neighbours } from './neighbours';
import { APP_PAGE, openOwnPage } from './own-pages';
import { routeMessage } from './router';
import { setBadge } from './sign-gate/badge';
import { KEY_HALTED } from './sign-gate/halt';
import { openHowOnInstall } from './whats-new';

/** Drives the account check-in and what hangs on it. */
const ALARM_NAME = 'quorvalen-account-refresh';
const REFRESH_PERIOD_MIN = 5;
const CONNECT_POLL_ALARM = 'quorvalen-connect-poll';

/**
 * Adds the signing core's listeners. The browser hands an event only to listeners that were there
 * when the worker's first pass ended, so nothing here is waited for; and each step is started apart
 * from the others, so that one that fails stops none.
 */
export function registerCore(): void {
  platform.runtime.onInstalled.addListener(handleInstalled);
  platform.runtime.onStartup.addListener(handleBrowserStart);
  quietly(ensureRefreshAlarm);
  platform.alarms.onAlarm.addListener(handleAlarm);
  closeStorageToContentScripts();
  quietly(restoreBadge);
  platform.runtime.onMessage.addListener(routeMessage);
  platform.action.onClicked.addListener(() => quietly(() => openOwnPage(APP_PAGE)));
}

function handleInstalled(details: chrome.runtime.InstalledDetails): void {
  quietly(scheduleRefresh);
  quietly(refreshAccount);
  quietly(() => openHowOnInstall(details));
  hostUpdateTick('installed');
}

function handleBrowserStart(): void {
  quietly(ensureRefreshAlarm);
  quietly(refreshAccount);
  quietly(devSelfReloadTick);
  hostUpdateTick('startup');
}

function handleAlarm({ name }: chrome.alarms.Alarm): void {
  if (name === CONNECT_POLL_ALARM) quietly(() => neighbours.localFirst.connectPollTick());
  if (name !== ALARM_NAME) return;
  quietly(refreshAccount);
  hostUpdateTick('alarm');
  quietly(devSelfReloadTick);
}

/** An installation only looks for an update of the signing application; it never installs one. */
function hostUpdateTick(reason: 'installed' | 'startup' | 'alarm'): void {
  quietly(() => maybeCheckHostUpdate(reason));
  // An install lets a waiting version of the extension go first.
  quietly(() => (reason === 'installed' ? maybeReloadExtensionOnUpdate() : hostUpdateApplyIfStaged()));
}

/** Leaves an alarm that is right as it is: making it anew would put off its next tick. */
async function ensureRefreshAlarm(): Promise<void> {
  const alarm = await platform.alarms.get(ALARM_NAME);
  if (alarm?.periodInMinutes !== REFRESH_PERIOD_MIN) await scheduleRefresh();
}

function scheduleRefresh(): Promise<void> {
  return platform.alarms.create(ALARM_NAME, {
    delayInMinutes: REFRESH_PERIOD_MIN,
    periodInMinutes: REFRESH_PERIOD_MIN,
  });
}

/** Content scripts run beside web pages, and these areas hold the account's token and the backup's key. */
function closeStorageToContentScripts(): void {
  for (const area of [platform.storage.local, platform.storage.sync])
    quietly(() => area.setAccessLevel({ accessLevel: 'TRUSTED_CONTEXTS' }));
}

/** The count that the badge showed before the restart stays until a new one is known. */
async function restoreBadge(): Promise<void> {
  if (await storedRecord(KEY_HALTED)) await setBadge(true);
  else await neighbours.support.repaintBadge?.(true);
}
