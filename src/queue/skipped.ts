import { localArea, storageSet, storedRecord } from '../shared/storage';
import { KEY_Q_SKIPPED } from './records';

/** Remembers, by item id, why approved items can't be entered. Only the run writes it, one step at a time. */
export async function rememberSkipped(codes: ReadonlyMap<string, string>): Promise<void> {
  if (codes.size === 0) return;
  const at = Date.now();
  const entries = Array.from(codes, ([id, code]) => [id, { code, at }]);
  const skipped = { ...(await storedRecord(KEY_Q_SKIPPED)), ...Object.fromEntries(entries) };
  await storageSet(localArea(), { [KEY_Q_SKIPPED]: skipped });
}
