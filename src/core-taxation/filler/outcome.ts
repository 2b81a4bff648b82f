import type { Fields } from '../../shared/records';
import type { ComboKeys, Mode } from './mappings';
import type { Form10CanonicalRow } from './rows';

export interface DraftRows {
  salesRows: readonly unknown[];
  purchaseRows: readonly unknown[];
}

export interface DraftOrder extends DraftRows {
  /** The company whose return this is, and its account at the portal where that is known. */
  taxRin: string;
  accountId: string;
  /** The return's month or quarter. */
  period: string;
}

/** What stands in the open form, unsaved. */
export interface DraftEntered {
  ok: boolean;
  /** Why nothing was entered. */
  error?: string;
  reason?: string;
  submitted: false;
  expected: DraftKeys;
  salesResult: Form10RunResult | null;
  purchasesResult: Form10RunResult | null;
}

/** The keys of the rows that a draft is to hold: what stood there at the start, and what was entered. */
export type DraftKeys = Record<Mode, string[]>;

export interface SaveOrder {
  expected: DraftKeys;
  /** How long a row may still appear after the save. */
  watchMs: number;
}

/** What came of entering one side of the return. */
export interface Form10RunResult extends Omit<FilledTable, 'filled' | 'issues'> {
  ok: boolean;
  mode: Mode;
  submitted: false;
  /** Why nothing was entered. */
  reason?: ValidationIssue['reason'];
  detectedMode?: Form10Discovery['detectedMode'];
  tabSwitch: Form10TabSwitch | null;
  skippedDuplicates: SkippedRow[];
  validationIssues: ValidationIssue[];
  errorsHidden: boolean;
  draftSave: Form10DraftSave | null;
  filled?: FilledTable['filled'];
}

export interface FilledTable {
  /** The rows that the table should hold, those that stood there before among them. */
  admitted: Form10CanonicalRow[];
  /** What was typed. */
  filled: { key: string; combos: ComboKeys; fields: Record<string, string> }[];
  /** The keys of the rows that came into the table meanwhile. */
  appeared: string[];
  /** Of those that stand there under another type of document or commodity. */
  filedOtherwise: string[];
  issues: ValidationIssue[];
  dropCheck: Form10DropCheck;
  /** How long the screen took at most to show a row. */
  slowestMs: number;
}

/** Why a run doesn't count as good. Its key is "*" where it concerns the whole form. */
export interface ValidationIssue {
  key: string;
  field?: string;
  reason:
    | 'MISSING_CUSTOMER_ADDRESS'
    | 'MISSING_SUPPLIER_TAX_ID'
    | 'CONTROLS_MISSING'
    | 'ROW_UNSEEN'
    | 'SILENT_DROP_UNRESOLVED'
    | 'ROW_DOUBLED'
    | 'UI5_FORM_ERRORS_VISIBLE'
    | 'TAB_SWITCH_FAILED'
    | 'INVALID_TAB_MODE'
    | 'TAB_MODE_MISMATCH';
  missingFields?: string[];
  detectedMode?: string;
}

export interface SkippedRow {
  key: string;
  reason: 'DUPLICATE';
  row: Fields;
  /** Whether it is another document than the one that took its key: the return lacks it. */
  isAnother: boolean;
}

export interface Form10DropCheck {
  ok: boolean;
  expectedCount: number;
  actualCount: number;
  missing: { key: string; expected: Fields; reason: 'MISSING_ROW' }[];
  mismatched: { key: string; expected: Fields; actual: Fields; diffs: Difference[] }[];
}

export interface Difference {
  field: string;
  expected: number;
  actual: number | null;
}

/** Keys of rows that a table holds beyond those expected, and of those that it lacks. */
export type DraftChanges = Record<Mode, { surplus: string[]; missing: string[] }>;

/** What came of a save. Nothing is ever submitted. */
export interface Form10DraftSave {
  saved: boolean;
  submitted: false;
  /** The portal's answer; 0 without one. */
  status: number;
  seq?: number;
  afterSeq?: number;
  timedOut?: boolean;
  /** Whether anything was pressed. */
  triggered?: boolean;
  pending?: boolean;
  error?: 'CONTROLS_MISSING';
  missingFields?: string[];
  blocked?: true;
  reason?: 'VALIDATION_FAILED' | 'DRAFT_CHANGED';
  issues?: unknown[];
  /** Where the tables differ from what they were to hold: right before the save, which it stopped, or after it. */
  changes?: DraftChanges;
}

export type Form10TabSwitch =
  | {
      ok: true;
      switched: true;
      mode: Mode;
      via: 'IconTabBar' | 'domTab' | 'custom';
      selectedKey?: string;
      selectedTab?: string;
      discovered?: Form10Discovery;
    }
  | { ok: true; skipped: true; reason: 'NO_ICON_TAB_BAR' }
  | {
      ok: false;
      error: 'TAB_SWITCH_FAILED' | 'INVALID_TAB_MODE';
      mode: string;
      reason?: 'TARGET_TAB_NOT_FOUND';
      detectedMode?: Form10Discovery['detectedMode'];
      selectedTab?: string;
      detail?: unknown;
    };

export interface Form10Discovery {
  /** The text of the selected tab; "?" without one. */
  selectedTab: string;
  detectedMode: Mode | 'unknown';
  /** Control ids by their labels, and by the fields that these stand for. */
  fieldMap: Record<string, string>;
  fieldIds: Record<string, string>;
  addButton: string;
  datePicker: string;
  combos: Record<string, { k: string; t: string }[]>;
}
