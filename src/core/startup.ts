import { everyMinutes } from '../shared/alarm';
import { APP_PAGE, openOwnPage } from '../shared/own-pages';
import { platform } from '../shared/platform';
import { quietly } from '../shared/quietly';
import { readClockGap } from '../shared/right-time';
import { refreshAccount } from './account/check-in';
import { supportRepaintBadge } from './badge';
import { devSelfReloadTick } from './dev-reload';
import { hostUpdateApplyIfStaged } from './host-update/apply';
import { maybeReloadExtensionOnUpdate } from './host-update/extension-update';
import { maybeCheckHostUpdate } from './host-update/update';
import type { MessageTable } from './message-table';
import { routerOf } from './router';
import { openHowOnInstall } from './whats-new';

/** Drives the account check-in and what hangs on it. */
const CHECK_IN_ALARM = 'quorvalen-account-refresh';
const CHECK_IN_MINUTES = 5;

/**
 * Adds the signing core's listeners. The browser hands an event only to listeners that were there
 * when the worker's first pass ended, so nothing here is waited for; and each step is started apart
 * from the others, so that one that fails stops none.
 */
export function registerCore(messages: Partial<MessageTable>): void {
  platform.runtime.onInstalled.addListener(handleInstalled);
  platform.runtime.onStartup.addListener(handleBrowserStart);
  everyMinutes(CHECK_IN_MINUTES, CHECK_IN_ALARM, checkInTick);
  closeStorageToContentScripts();
  // Storage answers in turn, and whoever needs the time has asked it for something since.
  quietly(readClockGap);
  quietly(() => supportRepaintBadge(true));
  platform.runtime.onMessage.addListener(routerOf(messages));
  platform.action.onClicked.addListener(() => quietly(() => openOwnPage(APP_PAGE)));
}

function handleInstalled(details: chrome.runtime.InstalledDetails): void {
  quietly(refreshAccount);
  quietly(() => openHowOnInstall(details));
  hostUpdateTick('installed');
}

function handleBrowserStart(): void {
  quietly(refreshAccount);
  quietly(devSelfReloadTick);
  hostUpdateTick('startup');
}

function checkInTick(): void {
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

/** Content scripts run beside web pages, and these areas hold the account's token and the backup's key. */
function closeStorageToContentScripts(): void {
  for (const area of [platform.storage.local, platform.storage.sync])
    quietly(() => area.setAccessLevel({ accessLevel: 'TRUSTED_CONTEXTS' }));
}
