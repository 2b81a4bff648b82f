import { pause } from './pause';
import { platform } from './platform';

const CONFIRM_TIMEOUT_MS = 2000;

/**
 * Raises a desktop notice; one with the same id is replaced. False when the platform has no notices or
 * refuses this one; one that it doesn't confirm in time counts as raised. One that `stays` is there until its owner or
 * the system takes it away.
 */
export async function notifyOnce(
  id: string,
  title: string,
  message: string,
  priority: 1 | 2 = 1,
  stays: boolean = false,
): Promise<boolean> {
  try {
    const confirmed = platform.notifications.create(id, {
      type: 'basic',
      iconUrl: platform.runtime.getURL('icons/icon-128.png'),
      title,
      message,
      priority,
      requireInteraction: stays,
    });
    await Promise.race([confirmed, pause(CONFIRM_TIMEOUT_MS)]);
    return true;
  } catch {
    return false;
  }
}
