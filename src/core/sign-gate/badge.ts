import { platform } from '../../shared/platform';
import { neighbours } from '../neighbours';

export const BADGE_HALT = '#B42318';

/** A halt keeps the toolbar badge for itself; without one it is the support area's. */
export async function setBadge(halted: boolean): Promise<void> {
  const { repaintBadge } = neighbours.support;
  try {
    if (!halted && repaintBadge) return await repaintBadge(false);
    await platform.action.setBadgeBackgroundColor({ color: BADGE_HALT });
    await platform.action.setBadgeText({ text: halted ? '!' : '' });
  } catch {
    // The halt card on the main page tells the same.
  }
}
