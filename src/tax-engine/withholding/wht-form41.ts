import { fieldsOf } from '../../shared/records';
import { digitsOf } from '../../shared/typed-figure';
import { numeric, percentOf, r2 } from '../cents';
import type { ExpenseRecord } from '../expenses/expense-definition';
import type { LedgerDocument } from '../ledger-document';
import { firstGiven, trimmed } from '../reading';
import { isLegalRate, natureCodeOfRate, natureLabelForCode } from './nature-codes';
import {
  expenseCandidates,
  purchaseCandidates,
  typedCandidates,
  type WhtCandidate,
  type WhtManualEntry,
} from './wht-candidates';

/** The owner's corrections of one entry. */
export type WhtEntryOverride = Partial<Omit<WhtCandidate, 'entryId' | 'source'>> & { excluded?: boolean };

export interface WhtIncludedEntry extends Required<WhtCandidate> {
  editable: boolean;
  natureLabel: string;
  /** The same as `netAmount`. */
  base: number;
  /** In percent; of an invoice with several rates their mean, not rounded. */
  rate: number;
  belowThreshold: boolean;
  excluded: false;
}

/** An entry that the owner took out of the return; it shows what its source says. */
export interface WhtExcludedEntry extends WhtCandidate {
  excluded: true;
}

export type WhtReportEntry = WhtIncludedEntry | WhtExcludedEntry;

/** One supplier at one rate, returns subtracted. */
export interface WhtSupplierRow {
  rin: string;
  name: string;
  rate: number;
  natureCode: string;
  natureLabel: string;
  base: number;
  wht: number;
  count: number;
  source: WhtCandidate['source'];
}

export interface WhtForm41Report {
  quarterKey: string;
  entries: WhtReportEntry[];
  rows: WhtSupplierRow[];
  totalsByRate: Record<'1' | '3' | '5' | 'other', number>;
  totalBase: number;
  totalWht: number;
  belowThresholdCount: number;
}

/** Dealings up to this base need no withholding, which the owner is told; they still count. */
export const WHT_THRESHOLD = 300;
/** So far a withheld amount may be from its base's share: each line of an invoice was rounded. */
export const WHT_ROUNDING = 0.05;
const NO_TAX_ID = '—';

/** The withholding return (Form 41) of a quarter. Every sum is rounded after each addition. */
export function computeWhtForm41(
  docs: readonly LedgerDocument[],
  expenses: readonly ExpenseRecord[],
  quarterKey: string,
  typedEntries: readonly WhtManualEntry[],
  overrides?: Record<string, WhtEntryOverride>,
): WhtForm41Report {
  const report: WhtForm41Report = {
    quarterKey,
    entries: [],
    rows: [],
    totalsByRate: { '1': 0, '3': 0, '5': 0, other: 0 },
    totalBase: 0,
    totalWht: 0,
    belowThresholdCount: 0,
  };
  if (!/^\d{4}-Q[1-4]$/.test(quarterKey)) return report;

  const corrections = fieldsOf(overrides);
  const suppliers = new Map<string, WhtSupplierRow>();
  for (const candidate of [
    ...purchaseCandidates(docs, quarterKey),
    ...expenseCandidates(expenses, quarterKey),
    ...typedCandidates(typedEntries, quarterKey),
  ]) {
    const override: WhtEntryOverride = fieldsOf(corrections[candidate.entryId]);
    if (override.excluded === true) {
      report.entries.push({ ...candidate, excluded: true });
      continue;
    }
    const entry = includedEntry(candidate, override);
    if (entry.wht <= 0) continue;
    report.entries.push(entry);
    addToReport(report, entry);
    addToSupplier(suppliers, entry);
  }
  report.rows = [...suppliers.values()];
  return report;
}

/** Tax is worked out anew from base and rate, unless the owner gave the amount. */
function includedEntry(candidate: WhtCandidate, override: WhtEntryOverride): WhtIncludedEntry {
  const givenRate = numeric(firstGiven(override.rate, candidate.rate));
  const givenNet = r2(firstGiven(override.netAmount, candidate.netAmount));
  const natureCode =
    trimmed(override.natureCode) || trimmed(candidate.natureCode) || natureCodeOfRate(givenRate);
  const isInvoice = candidate.source === 'eta_invoice' || candidate.source === 'manual_invoice';
  const isCorrected = firstGiven(override.rate, override.netAmount) !== undefined;
  const { netAmount, rate, wht } =
    isInvoice && !isCorrected
      ? withheldFrom(givenNet, givenRate, candidate.wht)
      : { netAmount: givenNet, rate: givenRate, wht: percentOf(givenNet, givenRate) };
  const party = (field: 'rin' | 'nationalId' | 'fileNo' | 'taxOffice' | 'address') =>
    trimmed(override[field] ?? candidate[field]);
  return {
    entryId: candidate.entryId,
    source: candidate.source,
    editable: candidate.source === 'manual_wht',
    rin: digitsOf(party('rin')) || NO_TAX_ID,
    nationalId: digitsOf(party('nationalId')),
    fileNo: party('fileNo'),
    taxOffice: party('taxOffice'),
    address: party('address'),
    name: trimmed(override.name) || trimmed(candidate.name) || 'مورد',
    date: override.date || candidate.date,
    natureCode,
    natureLabel: natureLabelForCode(natureCode),
    deductType: trimmed(override.deductType) || trimmed(candidate.deductType) || '1',
    grossAmount: r2(firstGiven(override.grossAmount, candidate.grossAmount || netAmount)),
    netAmount,
    base: netAmount,
    rate,
    wht: r2(firstGiven(override.wht, wht)),
    belowThreshold: netAmount <= WHT_THRESHOLD,
    excluded: false,
  };
}

/**
 * An invoice declares what was withheld from it. Where that is less than its rate gives, some lines bear none, and the
 * base is what it is a share of. Where it is more, the lines bear several rates; so they do where the portal's document
 * came with the mean of them, rounded.
 */
function withheldFrom(netAmount: number, rate: number, wht: number) {
  const excess = r2(wht - percentOf(netAmount, rate));
  if (Math.abs(excess) <= WHT_ROUNDING || netAmount <= 0) return { netAmount, rate, wht };
  const mean = (wht * 100) / netAmount;
  const isMean = excess > 0 || (!isLegalRate(rate) && r2(mean) === rate);
  return isMean ? { netAmount, rate: mean, wht } : { netAmount: r2((wht * 100) / rate), rate, wht };
}

/** Returns take back what an earlier entry declared. */
function signOf({ deductType }: WhtIncludedEntry): number {
  return deductType === '2' ? -1 : 1;
}

function addToReport(report: WhtForm41Report, entry: WhtIncludedEntry): void {
  const sign = signOf(entry);
  const band =
    entry.rate === 1 || entry.rate === 3 || entry.rate === 5 ? (`${entry.rate}` as const) : 'other';
  report.totalsByRate[band] = r2(report.totalsByRate[band] + sign * entry.wht);
  report.totalBase = r2(report.totalBase + sign * entry.base);
  report.totalWht = r2(report.totalWht + sign * entry.wht);
  if (entry.belowThreshold) report.belowThresholdCount += 1;
}

function addToSupplier(suppliers: Map<string, WhtSupplierRow>, entry: WhtIncludedEntry): void {
  const { rin, name, rate, natureCode, natureLabel, source } = entry;
  const key = `${rin === NO_TAX_ID ? name : rin}:${r2(rate)}`;
  const row = suppliers.get(key) ?? {
    rin,
    name,
    rate,
    natureCode,
    natureLabel,
    base: 0,
    wht: 0,
    count: 0,
    source,
  };
  row.base = r2(row.base + signOf(entry) * entry.base);
  row.wht = r2(row.wht + signOf(entry) * entry.wht);
  row.count += 1;
  suppliers.set(key, row);
}
