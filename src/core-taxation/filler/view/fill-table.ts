import { fieldsOf } from '../../../shared/records';
import type { Mode } from '../mappings';
import type { FilledTable, ValidationIssue } from '../outcome';
import { doublesOf, pairRows } from '../pair-rows';
import type { Form10RowEntry } from '../row-entry';
import { rowKey } from '../rows';
import { isTaken, PATIENCE_MS, SLOW_MS } from '../taken';
import { type FieldOptions, formSide } from './form-side';
import { type Form10PageContext, type PageWindow, windowOf } from './page';
import { checkSilentDrops, readBackFormRows } from './table-check';

export interface TableOptions extends FieldOptions {
  /** Takes it for granted that the table holds what was entered. */
  skipReadBack?: boolean;
}

/** Rows that were typed in this page and never seen in a table, by side and key. They may still come. */
type TypingPage = PageWindow & { __quorvaSapUnseenRows?: Set<string> };

/**
 * Enters what a side's table lacks, each row once: a slow screen may show it late, and would then hold it twice. The
 * first row that stays away ends it.
 */
export async function fillTable(
  mode: Mode,
  context: Form10PageContext,
  entries: readonly Form10RowEntry[],
  options: TableOptions,
): Promise<FilledTable> {
  const side = formSide(mode, context, options);
  const table = () => (options.skipReadBack ? null : readBackFormRows(mode, context));
  const isReadable = table() !== null;
  const page = windowOf(context) as TypingPage;
  page.__quorvaSapUnseenRows ??= new Set();
  const unseen = page.__quorvaSapUnseenRows;
  const filled: FilledTable['filled'] = [];
  const appeared: string[] = [];
  const issues: ValidationIssue[] = [];
  const unreachable = new Set<string>();
  let slowestMs = 0;
  let isOver = false;

  for (const entry of isReadable ? missingIn(table() ?? [], entries) : entries) {
    const { key, combos } = entry;
    const stands = () => table()?.findLast((row) => rowKey(row) === key) !== undefined;
    const typed = `${mode}|${key}`;
    const start = Date.now();
    if (!stands() && !unseen.has(typed)) {
      if (!(unreachable.size > 0 ? side.isReady() : await isTaken(side.isReady))) {
        unreachable.add(key);
        const missingFields = side.missingControls();
        issues.push({ key, field: 'controls', reason: 'CONTROLS_MISSING', missingFields });
        continue;
      }
      unseen.add(typed);
      filled.push({ key, combos, fields: side.enter(entry) });
    }
    // Nobody sees then what it took, and nothing of it is saved.
    if (!isReadable) continue;
    if (!(await isTaken(stands, SLOW_MS))) {
      isOver = true;
      issues.push({ key, field: 'table', reason: 'ROW_UNSEEN' });
      break;
    }
    unseen.delete(typed);
    appeared.push(key);
    slowestMs = Math.max(slowestMs, Date.now() - start);
  }

  const admitted = entries.filter(({ key }) => !unreachable.has(key)).map(({ canonicalRow }) => canonicalRow);
  const wanted = admitted.map(fieldsOf);
  const check = () => checkSilentDrops(wanted, options.skipReadBack ? wanted : (table() ?? []));
  await isTaken(() => check().mismatched.length === 0, Math.max(PATIENCE_MS, slowestMs));
  const dropCheck = check();
  const lost = isOver ? [] : dropCheck.missing.map(({ key }) => key);
  const doubled = new Set(doublesOf(wanted, table() ?? []).map(rowKey));
  issues.push(
    ...lost.map((key) => ({ key, field: 'table', reason: 'SILENT_DROP_UNRESOLVED' as const })),
    ...[...doubled].map((key) => ({ key, field: 'table', reason: 'ROW_DOUBLED' as const })),
  );
  const filedOtherwise = pairRows(wanted, table() ?? [])
    .pairs.filter(({ wanted, standing }) => standing && rowKey(standing) !== rowKey(wanted))
    .map(({ wanted }) => rowKey(wanted));
  return { admitted, filled, appeared, filedOtherwise, issues, dropCheck, slowestMs };
}

function missingIn(table: readonly object[], entries: readonly Form10RowEntry[]): Form10RowEntry[] {
  const { pairs } = pairRows(
    entries.map(({ canonicalRow }) => fieldsOf(canonicalRow)),
    table.map(fieldsOf),
  );
  return entries.filter((_, place) => !pairs[place]?.standing);
}
