import type { SapRowOverride } from '../../../exports/upload-sheets/options';
import { announce, NOT_STORED } from '../../../shared/view/status-line';
import type { Work } from '../work';

const REASON = 'تعديل صفوف شيت ساب';

/**
 * Stores a correction of a sheet's row beside the earlier ones. An address is the document's own from then on,
 * wherever it is exported. False when it could not be stored, which is said.
 */
export async function changeRow(
  work: Work,
  rowId: string,
  correction: SapRowOverride,
  uuid = '',
): Promise<boolean> {
  const { address } = correction;
  const stored = await Promise.all([
    work.change('sapOverrides', (all) => ({ ...all, [rowId]: { ...all?.[rowId], ...correction } }), REASON),
    !address || !uuid || work.change('addrOverrides', (all) => ({ ...all, [uuid]: address }), REASON),
  ]);
  if (stored.every(Boolean)) return true;
  announce(NOT_STORED, 'bad');
  work.repaint();
  return false;
}
