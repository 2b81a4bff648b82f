import { groupBy } from '../../shared/group-by';
import { isFields } from '../../shared/records';
import { numeric, r2 } from '../cents';
import type { LedgerDocument } from '../ledger-document';
import { monthsOfQuarter, quarterOfDate, ymPad } from '../periods';
import { recordsOf, trimmed } from '../reading';
import { computeVatForm10, type VatForm10Result } from './vat-form10';

/** A VAT return as the core-taxation portal holds it. */
export interface FiledVatReturn {
  creditCarryForward: number;
  netPayable: number;
  kind?: string;
  bundleId?: string;
  periodKey?: string;
  receiptDate?: string;
  salesTotal?: number;
  outputVat?: number;
  scheduleTaxDue?: number;
  inputVat?: number;
  priorCredit?: number;
  netBalance?: number;
}

/** What a return leaves for the next one. */
export interface CarriedVat {
  credit: number;
  source: VatSeriesPeriod['prevCreditSource'];
  /** Empty for `opening`. */
  period: string;
  /** For how long there has been a credit without a break. */
  months: number;
}

export interface VatSeriesPeriod extends VatForm10Result {
  /** The credit came from the caller, from the computed period before, or from its filed return. */
  prevCreditSource: 'opening' | 'computed' | 'sap';
  prevCreditSourcePeriod: string;
  sapFiled?: FiledVatReturn;
  /** A credit that was carried for more than three months on end may be claimed back. */
  law6RefundEligible: boolean;
}

export interface VatPeriodSeries {
  year: string;
  quarterly: boolean;
  periods: VatSeriesPeriod[];
  byKey: Record<string, VatSeriesPeriod>;
  endingCredit: number;
  carried: CarriedVat;
}

export interface VatSeriesOptions {
  vatFrequency?: string;
  /** The return that declares a month, for a company that has changed its rhythm. */
  returnOf?(month: string): string;
  openingCredit?: number;
  /** What the year before left, in place of an opening credit. */
  carried?: CarriedVat;
  /** By period key. */
  sapFiledVatByPeriod?: Record<string, FiledVatReturn>;
  /** Whether the return of a month or quarter is marked as filed. */
  isFiled?(periodKey: string): boolean;
}

/** The returns of a year, each one's credit carried into the next. What was filed counts over what was computed. */
export function computeVatPeriodSeries(
  docs: readonly LedgerDocument[],
  year?: number | string,
  options: VatSeriesOptions = {},
): VatPeriodSeries {
  const yearKey = trimmed(year) || String(new Date().getFullYear());
  const quarterly = options.vatFrequency === 'quarterly';
  const returnOf = options.returnOf ?? ((month: string) => (quarterly ? quarterOfDate(month) : month));
  const months = Array.from({ length: 12 }, (_, month) => ymPad(yearKey, month + 1));
  const keys = [...new Set(months.map(returnOf))];
  const ledger = groupBy(recordsOf(docs), ({ monthKey, quarterKey, dateIssued }) => {
    const quarter = quarterKey || quarterOfDate(dateIssued);
    return keys.includes(quarter) ? quarter : monthKey;
  });
  const periods: VatSeriesPeriod[] = [];
  const openingCredit = Math.max(numeric(options.openingCredit), 0);
  let carried = options.carried ?? { credit: openingCredit, source: 'opening', period: '', months: 0 };
  for (const key of keys) {
    const own = computeVatForm10(ledger.get(key) ?? [], key, carried.credit);
    const closed = returnsClosedBy(key, options.isFiled);
    const result = closed[0] === key ? own : { ...own, ...declaredAmounts(docs, closed, carried.credit) };
    const filed = options.sapFiledVatByPeriod?.[key];
    const sapFiled = isFields(filed) ? filed : undefined;
    const [lastKey, last] = lastFiled(key, options.sapFiledVatByPeriod);
    const credit = last ? Math.max(r2(last.creditCarryForward), 0) : result.carryForwardCredit;
    const months = credit > 0 ? carried.months + (key.includes('Q') ? 3 : 1) : 0;
    periods.push({
      ...result,
      prevCreditSource: carried.source,
      prevCreditSourcePeriod: carried.period,
      ...(sapFiled && { sapFiled }),
      law6RefundEligible: months > 3,
    });
    carried = { credit, source: last ? 'sap' : 'computed', period: lastKey, months };
  }
  return {
    year: yearKey,
    quarterly,
    periods,
    byKey: Object.fromEntries(periods.map((period) => [period.periodKey, period])),
    endingCredit: carried.credit,
    carried,
  };
}

/** What was paid for a period, and the credit that stayed. */
function declaredAmounts(
  docs: readonly LedgerDocument[],
  returns: readonly string[],
  carriedCredit: number,
): Pick<VatForm10Result, 'netPayable' | 'carryForwardCredit'> {
  let [netPayable, carryForwardCredit] = [0, carriedCredit];
  for (const key of returns) {
    const declared = computeVatForm10(docs, key, carryForwardCredit);
    netPayable = r2(netPayable + declared.netPayable);
    ({ carryForwardCredit } = declared);
  }
  return { netPayable, carryForwardCredit };
}

/**
 * The returns that a period's end closes: its own, or those of the other rhythm where the company has changed it
 * since. The first months of a quarter that was declared as one close none.
 */
function returnsClosedBy(key: string, isFiled: (periodKey: string) => boolean = () => false): string[] {
  const quarter = key.includes('Q') ? key : quarterOfDate(key);
  const months = monthsOfQuarter(quarter);
  if (isFiled(key)) return [key];
  if (key === quarter) return months.every(isFiled) ? months : [key];
  if (!isFiled(quarter)) return [key];
  return key === months[2] ? [quarter] : [];
}

/**
 * The filed return that ends with a period, under its key: the period's own, or that of the other rhythm where the
 * company has changed it since.
 */
function lastFiled(
  key: string,
  filed: VatSeriesOptions['sapFiledVatByPeriod'] = {},
): [key: string, filed?: FiledVatReturn] {
  const quarter = key.includes('Q') ? key : quarterOfDate(key);
  const lastMonth = monthsOfQuarter(quarter)[2];
  const other = { [quarter]: lastMonth, [lastMonth]: quarter }[key] ?? '';
  const found = [key, other].find((known) => isFields(filed[known]));
  return found ? [found, filed[found]] : [key];
}
