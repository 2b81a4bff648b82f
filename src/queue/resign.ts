import { chain } from '../shared/chain';
import { localArea, storageSet, storedRecord } from '../shared/storage';
import { KEY_Q_RESIGN } from './records';

/**
 * Documents whose next signature must be a new one, because the portal refused the one that is kept.
 * They are known by item id and by invoice number.
 */
const inTurn = chain();

export async function resignMarks(): Promise<ReadonlySet<string>> {
  return new Set(Object.keys((await storedRecord(KEY_Q_RESIGN)) ?? {}));
}

export function markResign(names: readonly string[]): Promise<void> {
  return changeMarks(names, (marks, name) => marks.add(name));
}

export function clearResign(names: readonly string[]): Promise<void> {
  return changeMarks(names, (marks, name) => marks.delete(name));
}

function changeMarks(
  names: readonly string[],
  change: (marks: Set<string>, name: string) => unknown,
): Promise<void> {
  return inTurn(async () => {
    const before = await resignMarks();
    const marks = new Set(before);
    for (const name of names) if (name) change(marks, name);
    if (marks.size === before.size) return;
    const record = Object.fromEntries([...marks].map((name) => [name, true as const]));
    await storageSet(localArea(), { [KEY_Q_RESIGN]: record });
  });
}
