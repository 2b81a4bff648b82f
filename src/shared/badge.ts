import { platform } from './platform';

export interface BadgeSpec {
  text: string;
  color: string;
}

const BADGE_NAVY = '#1C3A6B';
const BADGE_HALT = '#B42318';

/** While signing is halted, the toolbar badge says only that; else it counts what waits for the owner. */
export function badgeFor(count: number, halted: boolean): BadgeSpec {
  if (halted) return { text: '!', color: BADGE_HALT };
  return { text: count > 99 ? '99+' : count > 0 ? String(count) : '', color: BADGE_NAVY };
}

/** Never fails: the main page tells the same. */
export async function paintBadge({ text, color }: BadgeSpec): Promise<void> {
  const { action } = platform;
  try {
    // Both in one go, so that two paints never mix the text of one with the colour of the other.
    await Promise.all([action.setBadgeBackgroundColor({ color }), action.setBadgeText({ text })]);
  } catch {
    // told above
  }
}
