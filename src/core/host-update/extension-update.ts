import { platform } from '../../shared/platform';
import { quietly } from '../../shared/quietly';
import { canInstallNow, type InstallMoment } from './install-guard';

/** The browser holds a new version of the extension ready. */
let updateWaiting = false;

/** Installs a new version of the extension, which the browser has fetched, at the first quiet moment. */
export function registerExtensionUpdate(): void {
  platform.runtime.onUpdateAvailable.addListener(() => {
    updateWaiting = true;
    quietly(maybeReloadExtensionOnUpdate);
  });
}

/** True when the extension reloads, which installs its waiting version. */
export async function maybeReloadExtensionOnUpdate(moment?: InstallMoment): Promise<boolean> {
  if (!updateWaiting || !(await canInstallNow(moment)).ok) return false;
  updateWaiting = false;
  platform.runtime.reload();
  return true;
}

/** The browser refuses when it looked a short while ago; it then finds the update on its own schedule. */
export async function lookForExtensionUpdate(): Promise<void> {
  await platform.runtime.requestUpdateCheck().catch(() => undefined);
}
