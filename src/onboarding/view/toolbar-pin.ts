import { platform } from '../../shared/platform';

/** Calls back with whether the extension's icon stands on the toolbar: now, at each change and when the owner returns. */
export function followToolbarPin(page: Document, callback: (pinned: boolean | null) => void): void {
  const read = async () => {
    const settings = await platform.action.getUserSettings().catch(() => null);
    callback(settings?.isOnToolbar ?? null);
  };
  // Chromium tells of the change since version 130.
  platform.action.onUserSettingsChanged?.addListener(() => void read());
  page.addEventListener('visibilitychange', () => page.hidden || void read());
  void read();
}
