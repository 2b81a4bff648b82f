import { groupBy } from '../../../shared/group-by';
import type { Mode } from '../mappings';
import type { FilledTable } from '../outcome';
import type { Form10RowEntry } from '../row-entry';
import { rowKey } from '../rows';
import { isTaken } from '../taken';
import { type FieldOptions, formSide } from './form-side';
import type { Form10PageContext } from './page';
import { checkSilentDrops, readBackFormRows } from './table-check';

export interface TableOptions extends FieldOptions {
  /** Takes it for granted that the table holds what was entered. */
  skipReadBack?: boolean;
  noRetryDrops?: boolean;
  maxDropRetries?: number;
}

/** After so many rows in succession that the screen didn't take it takes none. */
const MOST_REFUSED = 3;

/** Enters rows until a side's table holds each of them once. What stands there already isn't entered again. */
export async function fillTable(
  mode: Mode,
  context: Form10PageContext,
  entries: readonly Form10RowEntry[],
  options: TableOptions,
): Promise<FilledTable> {
  const side = formSide(mode, context, options);
  const filled: FilledTable['filled'] = [];
  const repeated = new Set<string>();
  const unreachable = new Map<string, string[]>();
  const table = () => (options.skipReadBack ? null : readBackFormRows(mode, context));
  // Without a look at the table nobody knows what it took: no row may be entered twice then.
  const isReadable = table() !== null;

  /** False once the screen takes nothing any more. */
  async function enter(missing: readonly Form10RowEntry[]): Promise<boolean> {
    let refused = 0;
    for (const entry of missing) {
      const { key, combos } = entry;
      if (!(unreachable.size > 0 ? side.isReady() : await isTaken(side.isReady))) {
        unreachable.set(key, side.missingControls());
        continue;
      }
      if (filled.some((row) => row.key === key)) repeated.add(key);
      filled.push({ key, combos, fields: side.enter(entry) });
      const stands = () => table()?.findLast((row) => rowKey(row) === key) !== undefined;
      refused = !isReadable || (await isTaken(stands)) ? 0 : refused + 1;
      if (refused === MOST_REFUSED) return false;
    }
    return true;
  }
  const expected = () => entries.filter(({ key }) => !unreachable.has(key));
  const missingNow = () => {
    const standing = new Set(table()?.map(rowKey));
    return expected().filter(({ key }) => !standing.has(key));
  };

  const maxRetries = isReadable && !options.noRetryDrops ? clamp(options.maxDropRetries ?? 2, 0, 5) : 0;
  const recoveredKeys: string[] = [];
  let attempts = 0;
  let missing = isReadable ? missingNow() : entries;
  let isGoingOn = await enter(missing);
  missing = isReadable ? missingNow() : [];
  while (isGoingOn && missing.length > 0 && attempts < maxRetries) {
    attempts += 1;
    const before = missing;
    isGoingOn = await enter(before);
    missing = missingNow();
    recoveredKeys.push(...before.filter((entry) => !missing.includes(entry)).map(({ key }) => key));
  }

  const admitted = expected().map(({ canonicalRow }) => canonicalRow);
  const check = () => checkSilentDrops(admitted, options.skipReadBack ? admitted : (table() ?? []));
  await isTaken(() => check().mismatched.length === 0);
  const dropCheck = check();
  const standing = groupBy(table() ?? [], rowKey);
  const doubled = [...repeated].filter((key) => (standing.get(key)?.length ?? 0) > 1);
  return {
    admitted,
    filled,
    issues: [
      ...[...unreachable].map(([key, missingFields]) => ({
        ...{ key, field: 'controls', reason: 'CONTROLS_MISSING' as const, missingFields },
      })),
      ...dropCheck.missing.map(({ key }) => ({
        key,
        field: 'table',
        reason: 'SILENT_DROP_UNRESOLVED' as const,
      })),
      ...doubled.map((key) => ({ key, field: 'table', reason: 'ROW_DOUBLED' as const })),
    ],
    dropCheck,
    dropRecovery: {
      attempts,
      maxRetries,
      recovered: dropCheck.ok,
      recoveredKeys,
      stillMissing: dropCheck.missing.length,
    },
  };
}

function clamp(value: number, least: number, most: number): number {
  return Math.min(Math.max(value, least), most);
}
