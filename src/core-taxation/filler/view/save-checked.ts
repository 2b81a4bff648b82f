import { groupBy } from '../../../shared/group-by';
import type { Mode } from '../mappings';
import type { DraftChanges, DraftKeys, Form10DraftSave, SaveOrder } from '../outcome';
import { rowKey } from '../rows';
import { isTaken } from '../taken';
import { saveDraftAsync } from './save-draft';
import { readBackFormRows } from './table-check';

/** The keys of all that stands in the form's two tables. */
export function keysNow(): DraftKeys {
  const keysOf = (mode: Mode) => readBackFormRows(mode, {})?.map(rowKey) ?? [];
  return { sales: keysOf('sales'), purchases: keysOf('purchases') };
}

/** Saves the draft if it holds exactly what it should, and tells what appeared in it since. */
export async function saveChecked({ expected, watchMs }: SaveOrder): Promise<Form10DraftSave> {
  const before = changesFrom(expected);
  if (has(before, 'surplus') || has(before, 'missing'))
    return {
      ...{ saved: false, blocked: true, submitted: false, status: 0, triggered: false },
      ...{ reason: 'DRAFT_CHANGED', changes: before },
    };
  const save = await saveDraftAsync();
  if (!save.saved) return save;
  await isTaken(() => has(changesFrom(expected), 'surplus'), watchMs);
  return { ...save, changes: changesFrom(expected) };
}

function changesFrom(expected: DraftKeys): DraftChanges {
  const now = keysNow();
  const changes = (mode: Mode) => ({
    surplus: beyond(now[mode], expected[mode]),
    missing: beyond(expected[mode], now[mode]),
  });
  return { sales: changes('sales'), purchases: changes('purchases') };
}

function has({ sales, purchases }: DraftChanges, kind: 'surplus' | 'missing'): boolean {
  return sales[kind].length + purchases[kind].length > 0;
}

/** What a list holds more often than another. */
function beyond(list: readonly string[], other: readonly string[]): string[] {
  const known = groupBy(other, (key) => key);
  return list.filter((key) => known.get(key)?.pop() === undefined);
}
