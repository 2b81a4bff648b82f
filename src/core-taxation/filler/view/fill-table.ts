import { type Fields, fieldsOf } from '../../../shared/records';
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

/** Fills a side's table with what it lacks, and tells how it stands then. */
export async function fillTable(
  mode: Mode,
  context: Form10PageContext,
  entries: readonly Form10RowEntry[],
  options: TableOptions,
): Promise<FilledTable> {
  const table = () => (options.skipReadBack ? null : readBackFormRows(mode, context));
  const { unreachable, ...entered } = await enterMissing(mode, context, entries, { ...options, table });
  const admitted = entries.filter((entry) => !unreachable.has(entry)).map(({ canonicalRow }) => canonicalRow);
  const wanted = admitted.map(fieldsOf);
  const check = () => checkSilentDrops(wanted, options.skipReadBack ? wanted : (table() ?? []));
  await isTaken(() => check().mismatched.length === 0, Math.max(PATIENCE_MS, entered.slowestMs));

  const dropCheck = check();
  const standing = table() ?? [];
  const wasLeft = entered.issues.some(({ reason }) => reason === 'ROW_UNSEEN');
  const lost = wasLeft ? [] : dropCheck.missing.map(({ key }) => key);
  const doubled = new Set(doublesOf(wanted, standing).map(rowKey));
  return {
    ...entered,
    admitted,
    dropCheck,
    filedOtherwise: pairRows(wanted, standing)
      .pairs.filter((pair) => pair.standing && rowKey(pair.standing) !== rowKey(pair.wanted))
      .map((pair) => rowKey(pair.wanted)),
    issues: [
      ...entered.issues,
      ...lost.map((key) => ({ key, field: 'table', reason: 'SILENT_DROP_UNRESOLVED' as const })),
      ...[...doubled].map((key) => ({ key, field: 'table', reason: 'ROW_DOUBLED' as const })),
    ],
  };
}

/**
 * Types each row once: a slow screen may show it late, and would then hold it twice. The first row that stays away
 * ends it.
 */
async function enterMissing(
  mode: Mode,
  context: Form10PageContext,
  entries: readonly Form10RowEntry[],
  { table, ...options }: TableOptions & { table(): Fields[] | null },
) {
  const side = formSide(mode, context, options);
  const page = windowOf(context) as TypingPage;
  page.__quorvaSapUnseenRows ??= new Set();
  const unseen = page.__quorvaSapUnseenRows;
  const entered = {
    filled: [] as FilledTable['filled'],
    appeared: [] as string[],
    issues: [] as ValidationIssue[],
    unreachable: new Set<Form10RowEntry>(),
    slowestMs: 0,
  };
  const isReadable = table() !== null;
  for (const entry of missingIn(table() ?? [], entries)) {
    const { key, combos } = entry;
    const stands = () => table()?.findLast((row) => rowKey(row) === key) !== undefined;
    const typed = `${mode}|${key}`;
    const start = Date.now();
    if (!stands() && !unseen.has(typed)) {
      if (!(entered.unreachable.size > 0 ? side.isReady() : await isTaken(side.isReady))) {
        entered.unreachable.add(entry);
        const missingFields = side.missingControls();
        entered.issues.push({ key, field: 'controls', reason: 'CONTROLS_MISSING', missingFields });
        continue;
      }
      unseen.add(typed);
      entered.filled.push({ key, combos, fields: side.enter(entry) });
    }
    // Nobody sees then what it took, and nothing of it is saved.
    if (!isReadable) continue;
    if (!(await isTaken(stands, SLOW_MS))) {
      entered.issues.push({ key, field: 'table', reason: 'ROW_UNSEEN' });
      break;
    }
    unseen.delete(typed);
    entered.appeared.push(key);
    entered.slowestMs = Math.max(entered.slowestMs, Date.now() - start);
  }
  return entered;
}

function missingIn(table: readonly Fields[], entries: readonly Form10RowEntry[]): Form10RowEntry[] {
  const { pairs } = pairRows(
    entries.map(({ canonicalRow }) => fieldsOf(canonicalRow)),
    table,
  );
  return entries.filter((_, place) => !pairs[place]?.standing);
}
