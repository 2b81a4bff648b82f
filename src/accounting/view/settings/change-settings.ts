import { announce, NOT_STORED } from '../../../shared/view/status-line';
import type { AccountingPrefs } from '../../preferences';
import type { Work } from '../work';

/**
 * Stores settings of the company beside its others. What is `kept` was chosen by hand, and the core-taxation
 * portal no longer changes it. What could not be stored is said, and the controls go back.
 */
export async function changeSettings(
  work: Work,
  changes: Partial<AccountingPrefs>,
  { isKept = false } = {},
): Promise<boolean> {
  const kept = Object.fromEntries(Object.keys(changes).map((name) => [name, true as const]));
  const isStored = await work.change(
    'prefs',
    (stored) => ({
      ...stored,
      ...changes,
      ...(isKept && { userLockedFields: { ...stored?.userLockedFields, ...kept } }),
    }),
    'تعديل إعدادات المحاسبة',
  );
  if (!isStored) {
    announce(NOT_STORED, 'bad');
    work.repaint();
  }
  return isStored;
}
