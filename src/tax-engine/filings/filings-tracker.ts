import type { AnnualOptions } from '../annual/annual-figures';
import { computeAnnualFinancials } from '../annual/annual-financials';
import { formName } from '../annual/entity-regimes';
import { r2 } from '../cents';
import type { ExpenseRecord } from '../expenses/expense-definition';
import type { LedgerDocument } from '../ledger-document';
import type { PayrollSummary } from '../payroll';
import { timeOr, utcDate } from '../periods';
import { firstGiven, recordsOf, trimmed } from '../reading';
import { computeVatPeriodSeries, type VatPeriodSeries, type VatSeriesOptions } from '../vat/vat-series';
import type { WhtManualEntry } from '../withholding/wht-candidates';
import { computeWhtForm41, type WhtEntryOverride } from '../withholding/wht-form41';
import { annualReturnDue, form41Due, monthlyVatDue, quarterlyVatDue } from './due-dates';
import {
  type FilingForm,
  type FilingId,
  type FilingsMap,
  filingId,
  filingOf,
  filingStateOf,
} from './filing-records';

/** One return of the year. */
export interface FilingsTrackerItem {
  id: FilingId;
  formType: FilingForm;
  /** The workspace's tab that shows the return. */
  tab: FilingForm;
  periodKey: string;
  title: string;
  dueDate: string;
  amountDue: number;
  creditCarry: number;
  docsCount: number;
  status: 'filed' | 'overdue' | 'ready';
  receiptNo: string;
  filedAt: string;
}

export interface FilingsTracker {
  year: string;
  items: FilingsTrackerItem[];
  vatSeries: VatPeriodSeries;
}

export interface FilingsTrackerOptions extends AnnualOptions, VatSeriesOptions {
  now?: Date;
  filingRecords?: FilingsMap;
  /** The year's VAT returns, where they are known already. */
  vatSeries?: VatPeriodSeries;
  /** The owner's corrections of Form 41, by the entry's id. */
  whtOverrides?: Readonly<Record<string, WhtEntryOverride>>;
  /** Whether the company owes a return even if nothing is to be paid with it; it does unless this says no. */
  isOwed?(form: FilingForm, periodKey: string): boolean;
}

/** Every return that the company owes for a year: VAT, withholding, then the annual one. */
export function computeAnnualFilingsTracker(
  docs: readonly LedgerDocument[],
  expenses: readonly ExpenseRecord[],
  payroll: Partial<PayrollSummary> | null | undefined,
  whtEntries: readonly WhtManualEntry[],
  options: FilingsTrackerOptions = {},
): FilingsTracker {
  const year = trimmed(options.year) || String(new Date().getFullYear());
  const today = utcDate(timeOr(options.now));
  const vatSeries = options.vatSeries ?? computeVatPeriodSeries(docs, year, options);

  type Figures = Pick<FilingsTrackerItem, 'title' | 'dueDate' | 'amountDue' | 'docsCount'> & {
    creditCarry?: number;
  };
  const item = (formType: FilingForm, periodKey: string, figures: Figures): FilingsTrackerItem => {
    const id = filingId(formType, periodKey);
    const { filed, receiptNo, filedAt } = filingStateOf(options.filingRecords, id);
    return {
      id,
      formType,
      tab: formType,
      periodKey,
      creditCarry: 0,
      ...figures,
      status: filed === true ? 'filed' : figures.dueDate < today ? 'overdue' : 'ready',
      receiptNo: trimmed(receiptNo),
      filedAt: trimmed(filedAt),
    };
  };

  const vatItems = vatSeries.periods.map((period) => {
    const { periodKey, sapFiled } = period;
    const onPortal = portalFiling(options.filingRecords, filingId('vat10', periodKey));
    const amounts =
      firstGiven(onPortal.sapVatDue) !== undefined
        ? [onPortal.sapVatDue, onPortal.sapCreditCarry]
        : sapFiled
          ? [sapFiled.netPayable, sapFiled.creditCarryForward]
          : [period.netPayable, period.carryForwardCredit];
    return item('vat10', periodKey, {
      title: `نموذج 10 ق.م.ض — ${periodKey}`,
      dueDate: periodKey.includes('Q') ? quarterlyVatDue(periodKey) : monthlyVatDue(periodKey),
      amountDue: r2(amounts[0]),
      creditCarry: r2(amounts[1]),
      docsCount: period.validSalesCount + period.validPurchCount,
    });
  });

  const whtItems = [1, 2, 3, 4].map((quarter) => {
    const quarterKey = `${year}-Q${quarter}`;
    const { totalWht, entries } = computeWhtForm41(
      docs,
      expenses,
      quarterKey,
      whtEntries,
      options.whtOverrides,
    );
    return item('wht41', quarterKey, {
      title: `نموذج 41 خصم تحت حساب الضريبة — ${quarterKey}`,
      dueDate: form41Due(quarterKey),
      amountDue: totalWht,
      docsCount: entries.filter(({ excluded }) => !excluded).length,
    });
  });

  const { regime, netTaxAfterWhtCredit } = computeAnnualFinancials(docs, expenses, payroll, {
    ...options,
    year,
  });
  const annualItem = item('annual', year, {
    title: `الإقرار السنوي للدخل (${year}) — ${formName(regime)}`,
    dueDate: annualReturnDue(Number(year), regime),
    amountDue: r2(
      firstGiven(
        portalFiling(options.filingRecords, filingId('annual', year)).sapTaxDue,
        netTaxAfterWhtCredit,
      ),
    ),
    docsCount: recordsOf(docs).filter((doc) => doc.status === 'valid' && doc.year === year).length,
  });
  const items = [...vatItems, ...whtItems, annualItem].filter(
    ({ status, amountDue, formType, periodKey }) =>
      status === 'filed' || amountDue !== 0 || options.isOwed?.(formType, periodKey) !== false,
  );
  return { year, items, vatSeries };
}

/** The record of a return that was found filed on the portal, which alone speaks for the portal's amounts. */
function portalFiling(filings: FilingsMap | undefined, id: FilingId) {
  const record = filingOf(filings, id);
  return record.filed === true && record.source === 'sap' ? record : {};
}
