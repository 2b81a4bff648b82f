import { platform } from '../../shared/platform';
import { quietly } from '../../shared/quietly';
import { storageGet, storageSet } from '../../shared/storage';
import { canInstallNow, type InstallMoment } from './install-guard';
import { isUpdatePortOpen } from './update-port';
import { isWriting } from './writing';

/**
 * The new version of the extension that the browser holds ready. It tells of it once, and this worker may
 * be gone before a quiet moment comes; the session area forgets it when the extension reloads.
 */
const KEY_EXTENSION_UPDATE = 'quorvalen_extension_update';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_EXTENSION_UPDATE]: string;
  }
}

/** Installs a new version of the extension, which the browser has fetched, at the first quiet moment. */
export function registerExtensionUpdate(): void {
  platform.runtime.onUpdateAvailable.addListener(({ version }) =>
    quietly(async () => {
      await storageSet(platform.storage.session, { [KEY_EXTENSION_UPDATE]: version });
      await maybeReloadExtensionOnUpdate();
    }),
  );
}

/** True when the extension reloads, which installs its waiting version. */
export async function maybeReloadExtensionOnUpdate(moment?: InstallMoment): Promise<boolean> {
  const waiting = await storageGet(platform.storage.session, [KEY_EXTENSION_UPDATE]);
  if (!waiting[KEY_EXTENSION_UPDATE] || !(await canInstallNow(moment)).ok) return false;
  // A reload would close the port, and the browser then ends the application that is downloading.
  if ((await isWriting()) || isUpdatePortOpen()) return false;
  platform.runtime.reload();
  return true;
}

/** The browser refuses when it looked a short while ago; it then finds the update on its own schedule. */
export async function lookForExtensionUpdate(): Promise<void> {
  await platform.runtime.requestUpdateCheck().catch(() => undefined);
}
