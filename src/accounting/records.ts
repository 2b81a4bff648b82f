import type { SapAlertState } from '../core-taxation/position/alert-state';
import { provenEntity } from '../core-taxation/position/calibration';
import type { SapSnapshot } from '../core-taxation/position/snapshot';
import type { SapRowOverride } from '../exports/upload-sheets/options';
import { fieldsOf, isFields, listOf } from '../shared/records';
import { type CompanyRecords, localArea } from '../shared/storage';
import type { PartyPayment } from '../tax-engine/books/party-statements';
import type { FixedAsset } from '../tax-engine/depreciation';
import type { ExpenseRecord } from '../tax-engine/expenses/expense-definition';
import type { FilingsMap } from '../tax-engine/filings/filing-records';
import type { LedgerDocument } from '../tax-engine/ledger-document';
import type { EmployeeRecord } from '../tax-engine/payroll';
import type { WhtManualEntry } from '../tax-engine/withholding/wht-candidates';
import type { WhtEntryOverride } from '../tax-engine/withholding/wht-form41';
import { entriesOf } from './entries';
import { type AccountingPrefs, prefsOf } from './preferences';
import { type RefusedSale, refusedSales } from './refused-sales';

/** A company's books besides the portal's documents: each record, and what its key begins with. */
export const BOOKS = {
  manualDocs: 'quorvalen_manual_docs_',
  expenses: 'quorvalen_expenses_',
  assets: 'quorvalen_assets_',
  whtEntries: 'quorvalen_wht41_',
  payments: 'quorvalen_payments_',
  employees: 'quorvalen_employees_',
  whtOverrides: 'quorvalen_wht41_ov_',
  sapOverrides: 'quorvalen_sap_ov_',
  addrOverrides: 'quorvalen_addr_overrides_',
  filings: 'quorvalen_filings_',
  prefs: 'quorvalen_acc_prefs_',
  sapSnapshot: 'quorvalen_sap_sync_',
  sapAlertState: 'quorvalen_sap_alert_state_',
} as const;

/** A company of the accountant's list. */
export interface CompanyEntry {
  /** Its tax number, or `default` while there is none. */
  rin: string;
  name: string;
  kind: string;
}

export const KEY_COMPANIES = 'quorvalen_cpa_companies';
export const KEY_ACC_TAB = 'quorvalen_acc_tab';
export const KEY_ACC_PERIOD = 'quorvalen_acc_period';

/** The period that the books show, as `resolvePeriodRange` reads it. */
export interface ChosenPeriod {
  preset: string;
  /** Months of a custom period; empty for any other. */
  fromYm: string;
  toYm: string;
}

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_COMPANIES]: CompanyEntry[];
    [KEY_ACC_TAB]: string;
    [KEY_ACC_PERIOD]: ChosenPeriod;
  }
  interface CompanyRecords {
    [BOOKS.manualDocs]: LedgerDocument[];
    [BOOKS.expenses]: ExpenseRecord[];
    [BOOKS.assets]: FixedAsset[];
    [BOOKS.whtEntries]: WhtManualEntry[];
    [BOOKS.payments]: PartyPayment[];
    [BOOKS.employees]: EmployeeRecord[];
    /** By the entry's id. */
    [BOOKS.whtOverrides]: Record<string, WhtEntryOverride>;
    /** By the sheet row's id. */
    [BOOKS.sapOverrides]: Record<string, SapRowOverride>;
    /** The other party's address, by the document's uuid. */
    [BOOKS.addrOverrides]: Record<string, string>;
    [BOOKS.filings]: FilingsMap;
    [BOOKS.prefs]: Partial<AccountingPrefs>;
    [BOOKS.sapSnapshot]: SapSnapshot;
    [BOOKS.sapAlertState]: SapAlertState;
  }
}

export type BooksField = keyof typeof BOOKS;
type Stored<F extends BooksField> = CompanyRecords[(typeof BOOKS)[F]];

/** One company's records with nothing missing: an empty list or map, and the settings that hold by themselves. */
export type CompanyBooks = { [F in Exclude<BooksField, 'prefs' | 'sapSnapshot'>]: Stored<F> } & {
  prefs: AccountingPrefs;
  sapSnapshot: SapSnapshot | null;
  refusedSales: readonly RefusedSale[];
};

/** Rejects when the browser could not read them: then nothing is known of them, which is not the same as empty. */
export async function readBooks(taxNumber: string, kind = ''): Promise<CompanyBooks> {
  const keyOf = (field: BooksField) => `${BOOKS[field]}${taxNumber}`;
  const records = await localArea().get((Object.keys(BOOKS) as BooksField[]).map(keyOf));
  const list = (field: BooksField) => listOf(records[keyOf(field)]) as never;
  const entries = (field: BooksField) => entriesOf(list(field)) as never;
  const map = (field: BooksField) => fieldsOf(records[keyOf(field)]) as never;
  const stored = records[keyOf('sapSnapshot')];
  const sapSnapshot = isFields(stored) ? (stored as unknown as SapSnapshot) : null;
  const manualDocs: LedgerDocument[] = list('manualDocs');
  return {
    manualDocs,
    refusedSales: await refusedSales(manualDocs),
    expenses: entries('expenses'),
    assets: entries('assets'),
    whtEntries: entries('whtEntries'),
    payments: entries('payments'),
    employees: entries('employees'),
    whtOverrides: map('whtOverrides'),
    sapOverrides: map('sapOverrides'),
    addrOverrides: map('addrOverrides'),
    filings: map('filings'),
    sapAlertState: map('sapAlertState'),
    prefs: settingsOf(records[keyOf('prefs')], kind, sapSnapshot),
    sapSnapshot,
  };
}

/** A company's settings, with what else tells of its kind. */
export function settingsOf(stored: unknown, added: string, sapSnapshot: SapSnapshot | null): AccountingPrefs {
  return prefsOf(stored, { proven: provenEntity(sapSnapshot), added });
}
