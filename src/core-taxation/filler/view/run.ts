/*
 * Carries one run from the given rows to the saved draft: it brings up the wanted side, plans
 * which rows are to be entered, fills the table, looks at the form's error count and may then
 * save. A refusal before filling leaves through refusal() with empty lists. Later problems are
 * gathered as validation issues, and a single one of them, or a failed drop check, blocks the
 * save.
 */
import type { Mode } from '../mappings';
import type {
  Form10Discovery,
  Form10DraftSave,
  Form10RunResult,
  Form10TabSwitch,
  ValidationIssue,
} from '../outcome';
import { planRows } from '../plan-rows';
import { assertSafeAction } from '../safe-action';
import { isTaken } from '../taken';
import { discoverIds } from './discover';
import { errorCountHidden, errorCountOf } from './error-count';
import { fillTable, type TableOptions } from './fill-table';
import type { Form10PageContext } from './page';
import { saveDraft } from './save-draft';
import { hasTabNavigationControls, switchFormTab } from './tabs';

export interface Form10RunOptions extends TableOptions {
  actionLabel?: string;
  /** Refused: nothing is ever submitted. */
  submit?: boolean;
  switchTab?: boolean;
  /** Enters the rows even where the screen shows the other side. */
  skipModeSanityCheck?: boolean;
  /** The rows admitted so far by their keys, to go on with. */
  existing?: Record<string, unknown>;
  saveDraft?: boolean;
  /** Waits for the portal's answer to the save. */
  awaitNetwork?: boolean;
  draftBody?: unknown;
  saveTimeoutMs?: number;
  draftOnly?: boolean;
}

/** Enters rows into one side of the return, and saves the draft when asked to and nothing is wrong with it. */
export async function runForm(
  mode: Mode,
  context: Form10PageContext = {},
  items: readonly unknown[] = [],
  options: Form10RunOptions = {},
): Promise<Form10RunResult> {
  assertSafeAction(options.actionLabel);
  if (options.submit) assertSafeAction('تقديم');
  // Without tab controls there is nothing to switch: tabSwitch stays null and the check of the
  // detected side below stands alone.
  const maySwitch = options.switchTab !== false && hasTabNavigationControls(context);
  const tabSwitch = maySwitch ? await switchFormTab(mode, context) : null;
  if (tabSwitch?.ok === false) return refusal(mode, tabSwitch.error, tabSwitch, tabSwitch.detectedMode);
  const { detectedMode } = discoverIds(context);
  // A page that doesn't tell its side can't contradict the mode. For 'sales', a detected
  // 'purchases' is refused, while 'unknown' goes on.
  if (!options.skipModeSanityCheck && detectedMode !== 'unknown' && detectedMode !== mode)
    return refusal(mode, 'TAB_MODE_MISMATCH', tabSwitch, detectedMode);

  // The caller's own object is used, not a copy, so the deletions below show in it and it can be
  // handed to the next run.
  const existing = options.existing ?? {};
  const { entries, skipped, issues } = planRows(mode, items, existing);
  const { filled, issues: found, ...table } = await fillTable(mode, context, entries, options);
  // Leaves a row whose controls were missing open to another try. With its key still in
  // `existing`, the next run would take it for a duplicate.
  for (const { key, reason } of found) if (reason === 'CONTROLS_MISSING') delete existing[key];
  const errorsHidden = await isTaken(() => errorCountHidden(errorCountOf(context)));
  const validationIssues = [...issues, ...found];
  // The key '*' marks an issue of the whole form, not of one row.
  if (!errorsHidden)
    validationIssues.push({ key: '*', field: 'errorCount', reason: 'UI5_FORM_ERRORS_VISIBLE' });

  const isClean = table.dropCheck.ok && validationIssues.length === 0;
  const result = { mode, tabSwitch, submitted: false as const, ...table, skippedDuplicates: skipped };
  const known = { ...result, validationIssues, errorsHidden, filled };
  if (!options.saveDraft) return { ...known, ok: isClean, draftSave: null };
  if (!isClean) return { ...known, ok: false, draftSave: notSaved(validationIssues) };
  // The body matters to a transport with its own put. When the page's button is pressed, the page
  // sends its own data and the rows given here go nowhere.
  const { draftBody = { mode, rows: table.admitted }, awaitNetwork, saveTimeoutMs: timeoutMs } = options;
  const transport = (context.saveTransport as Form10PageContext | undefined) ?? context;
  const draftSave = await saveDraft(transport, draftBody, { awaitNetwork, timeoutMs });
  // Without awaitNetwork the portal's answer may not be there yet. Then ok is false although
  // nothing failed, and draftSave.pending is true.
  return { ...known, ok: draftSave.saved, draftSave };
}

function notSaved(issues: readonly ValidationIssue[]): Form10DraftSave {
  return {
    ...{ saved: false, blocked: true, submitted: false, status: 0 },
    ...{ reason: 'VALIDATION_FAILED', issues: [...issues] },
  };
}

/**
 * The drop check is set to not ok with counts of 0, so that a refused run can't be mistaken for
 * one that had no rows to enter.
 */
function refusal(
  mode: Mode,
  reason: ValidationIssue['reason'],
  tabSwitch: Form10TabSwitch | null,
  detectedMode: Form10Discovery['detectedMode'] = 'unknown',
): Form10RunResult {
  return {
    ok: false,
    mode,
    reason,
    detectedMode,
    tabSwitch,
    submitted: false,
    admitted: [],
    appeared: [],
    filedOtherwise: [],
    skippedDuplicates: [],
    validationIssues: [{ key: '*', reason, detectedMode }],
    errorsHidden: false,
    dropCheck: { ok: false, expectedCount: 0, actualCount: 0, missing: [], mismatched: [] },
    slowestMs: 0,
    draftSave: null,
  };
}
