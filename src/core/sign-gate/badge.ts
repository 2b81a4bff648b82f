import { badgeFor, paintBadge } from '../../shared/badge';
import { neighbours } from '../neighbours';

/** A halt keeps the toolbar badge for itself; without one it is the support area's. */
export async function setBadge(halted: boolean): Promise<void> {
  const { repaintBadge } = neighbours.support;
  if (!halted && repaintBadge) await repaintBadge(false);
  else await paintBadge(badgeFor(0, halted));
}
