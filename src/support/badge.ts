import { KEY_HALTED } from '../core/sign-gate/halt';
import { badgeFor, paintBadge } from '../shared/badge';
import { numberOf } from '../shared/records';
import { localArea, type Stored, storageGet } from '../shared/storage';
import { KEY_SUPPORT } from './records';

const KEYS = [KEY_HALTED, KEY_SUPPORT] as const;

/** Paints the toolbar badge from storage; with `skipEmpty` an empty one leaves it as it is. Never fails. */
export async function supportRepaintBadge(skipEmpty: boolean): Promise<void> {
  const stored = await storageGet(localArea(), KEYS).catch((): Stored<(typeof KEYS)[number]> => ({}));
  const count = numberOf(stored[KEY_SUPPORT]?.awaiting_user) ?? 0;
  const badge = badgeFor(count, Boolean(stored[KEY_HALTED]));
  if (badge.text || !skipEmpty) await paintBadge(badge);
}
