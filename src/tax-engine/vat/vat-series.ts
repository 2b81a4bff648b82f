import { isFields } from '../../shared/records';
import { numeric, r2 } from '../cents';
import type { LedgerDocument } from '../ledger-document';
import { ymPad } from '../periods';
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
}

export interface VatSeriesOptions {
  vatFrequency?: string;
  openingCredit?: number;
  /** By period key. */
  sapFiledVatByPeriod?: Record<string, FiledVatReturn>;
}

/** The returns of a year, each one's credit carried into the next. What was filed counts over what was computed. */
export function computeVatPeriodSeries(
  docs: readonly LedgerDocument[],
  year?: number | string,
  options: VatSeriesOptions = {},
): VatPeriodSeries {
  const yearKey = trimmed(year) || String(new Date().getFullYear());
  const quarterly = options.vatFrequency === 'quarterly';
  const ledger = recordsOf(docs);
  const series: VatPeriodSeries = {
    year: yearKey,
    quarterly,
    periods: [],
    byKey: {},
    endingCredit: Math.max(numeric(options.openingCredit), 0),
  };
  let source: Pick<VatSeriesPeriod, 'prevCreditSource' | 'prevCreditSourcePeriod'> = {
    prevCreditSource: 'opening',
    prevCreditSourcePeriod: '',
  };
  let monthsWithCredit = 0;
  for (const key of periodKeys(yearKey, quarterly)) {
    const result = computeVatForm10(ledger, key, series.endingCredit);
    const filed = options.sapFiledVatByPeriod?.[key];
    const sapFiled = isFields(filed) ? filed : undefined;
    const credit = sapFiled ? Math.max(r2(sapFiled.creditCarryForward), 0) : result.carryForwardCredit;
    monthsWithCredit = credit > 0 ? monthsWithCredit + (quarterly ? 3 : 1) : 0;
    const period = {
      ...result,
      ...source,
      ...(sapFiled && { sapFiled }),
      law6RefundEligible: monthsWithCredit > 3,
    };
    series.periods.push(period);
    series.byKey[key] = period;
    series.endingCredit = credit;
    source = { prevCreditSource: sapFiled ? 'sap' : 'computed', prevCreditSourcePeriod: key };
  }
  return series;
}

function periodKeys(year: string, quarterly: boolean): string[] {
  if (quarterly) return [1, 2, 3, 4].map((quarter) => `${year}-Q${quarter}`);
  return Array.from({ length: 12 }, (_, month) => ymPad(year, month + 1));
}
