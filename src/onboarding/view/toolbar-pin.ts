import { platform } from '../../shared/platform';
import { quietly } from '../../shared/quietly';

/** Calls back with whether the extension's icon stands on the toolbar: now, at each change and when the owner returns. */
export function followToolbarPin(page: Document, callback: (pinned: boolean | null) => void): void {
  const read = async () => {
    const settings = await platform.action.getUserSettings().catch(() => null);
    callback(settings?.isOnToolbar ?? null);
  };
  // Chromium tells of the change since version 130.
  platform.action.onUserSettingsChanged?.addListener(() => quietly(read));
  page.addEventListener('visibilitychange', () => page.hidden || quietly(read));
  quietly(read);
}
