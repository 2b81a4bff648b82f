import { announce, NOT_STORED } from '../../../shared/view/status-line';
import type { AccountingPrefs } from '../../preferences';
import type { Work } from '../work';

type Settings = Partial<AccountingPrefs>;
/** A function where they build on what is stored by then, which another page may have changed. */
export type SettingsChange = Settings | ((stored: Settings) => Settings);

/**
 * Stores settings of the company beside its others. What is `kept` was chosen by hand, and the core-taxation
 * portal no longer changes it. What could not be stored is said, and the controls go back.
 */
export async function changeSettings(
  work: Work,
  changes: SettingsChange,
  { isKept = false } = {},
): Promise<boolean> {
  const isStored = await work.change(
    'prefs',
    (stored = {}) => {
      const changed = typeof changes === 'function' ? changes(stored) : changes;
      const kept = Object.fromEntries(Object.keys(changed).map((name) => [name, true as const]));
      return {
        ...stored,
        ...changed,
        ...(isKept && { userLockedFields: { ...stored.userLockedFields, ...kept } }),
      };
    },
    'تعديل إعدادات المحاسبة',
  );
  if (!isStored) {
    announce(NOT_STORED, 'bad');
    work.repaint();
  }
  return isStored;
}
