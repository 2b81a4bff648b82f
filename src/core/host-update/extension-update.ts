import { platform } from '../../shared/platform';
import { canInstallNow, type InstallMoment } from './install-guard';

/** The version of the extension that the browser holds ready; empty while there is none. */
let waitingVersion = '';

/** Installs a new version of the extension, which the browser has fetched, at the first quiet moment. */
export function registerExtensionUpdate(): void {
  platform.runtime.onUpdateAvailable.addListener((details) => {
    waitingVersion = details.version || 'pending';
    void maybeReloadExtensionOnUpdate();
  });
}

export function isExtensionUpdateWaiting(): boolean {
  return waitingVersion !== '';
}

/** True when the extension reloads, which installs its waiting version. */
export async function maybeReloadExtensionOnUpdate(moment?: InstallMoment): Promise<boolean> {
  if (!isExtensionUpdateWaiting() || !(await canInstallNow(moment)).ok) return false;
  waitingVersion = '';
  platform.runtime.reload();
  return true;
}

/** The browser refuses when it looked a short while ago; it then finds the update on its own schedule. */
export async function lookForExtensionUpdate(): Promise<void> {
  await platform.runtime.requestUpdateCheck().catch(() => undefined);
}
