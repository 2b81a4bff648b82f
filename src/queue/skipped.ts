import { chain } from '../shared/chain';
import { localArea, storageSet, storedRecord } from '../shared/storage';
import { KEY_Q_SKIPPED } from './records';

const inTurn = chain();

/** Remembers, by item id, why approved items can't be entered. */
export async function rememberSkipped(codes: ReadonlyMap<string, string>): Promise<void> {
  if (codes.size === 0) return;
  const at = Date.now();
  const entries = Array.from(codes, ([id, code]) => [id, { code, at }]);
  await inTurn(async () => {
    const skipped = { ...(await storedRecord(KEY_Q_SKIPPED)), ...Object.fromEntries(entries) };
    await storageSet(localArea(), { [KEY_Q_SKIPPED]: skipped });
  });
}

/** These items were approved anew: what kept them back before may be mended. */
export function forgetSkipped(ids: readonly string[]): Promise<void> {
  return inTurn(async () => {
    const entries = Object.entries((await storedRecord(KEY_Q_SKIPPED)) ?? {});
    const left = entries.filter(([id]) => !ids.includes(id));
    if (left.length < entries.length)
      await storageSet(localArea(), { [KEY_Q_SKIPPED]: Object.fromEntries(left) });
  });
}
