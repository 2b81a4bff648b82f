import { asksForReturn, companyStart } from '../../core-taxation/position/liabilities';
import type { SapSnapshot } from '../../core-taxation/position/snapshot';
import { groupBy } from '../../shared/group-by';
import { asText } from '../../shared/text';
import { computeAnnualFinancials } from '../../tax-engine/annual/annual-financials';
import { computePartyStatements, type StatementOptions } from '../../tax-engine/books/party-statements';
import { computeTrialBalance, type TrialBalanceOptions } from '../../tax-engine/books/trial-balance';
import { computeDepreciationSchedule } from '../../tax-engine/depreciation';
import { type FilingForm, filingId, filingOf, filingStateOf } from '../../tax-engine/filings/filing-records';
import { computeAnnualFilingsTracker } from '../../tax-engine/filings/filings-tracker';
import { filedBefore } from '../../tax-engine/filings/late-documents';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { mergedLedger } from '../../tax-engine/merge-ledger';
import { summarizePayroll } from '../../tax-engine/payroll';
import { resolvePeriodRange } from '../../tax-engine/summaries/period-range';
import { computePeriodSummary } from '../../tax-engine/summaries/period-summary';
import { computeMonthlyYearlySummary, yearsOf } from '../../tax-engine/summaries/yearly-summary';
import { vatReturnsOf } from '../../tax-engine/vat/vat-years';
import { computeWhtForm41 } from '../../tax-engine/withholding/wht-form41';
import type { ChosenPeriod, CompanyBooks } from '../records';
import { vatReturnsIn } from '../vat-returns';
import { linkedToPortal } from './linked-records';

/**
 * One company's books with the engine's results for them. Each result is worked out once, when it is first
 * asked for, and shared by whoever asks again.
 */
export type OpenBooks = ReturnType<typeof openBooks>;

export function openBooks(taxNumber: string, portalDocs: readonly LedgerDocument[], stored: CompanyBooks) {
  const withRefusal = (doc: LedgerDocument) => {
    const sale = doc.queueItem && stored.refusedSales.find(({ id }) => id === doc.queueItem);
    if (!sale) return doc;
    const { copiedAs } = sale;
    return { ...doc, ...(copiedAs ? { copiedAs } : { isRefused: true }) };
  };
  const withFilings = (doc: LedgerDocument) =>
    doc.lateAt ? { ...doc, filedBefore: filedBefore(doc, stored.filings) } : doc;
  const merged = mergedLedger(portalDocs.map(withFilings), stored.manualDocs.map(withRefusal));
  const records = linkedToPortal(stored, merged);
  const { expenses, assets, payments, whtEntries, whtOverrides, prefs, sapSnapshot } = records;
  const { calibration, taxLiabilities = [] }: Partial<SapSnapshot> = sapSnapshot ?? {};
  const isOwed = (form: FilingForm, period: string) => asksForReturn(sapSnapshot, form, period);
  const returnOf = vatReturnsIn(records);
  const isUnregistered = (period: string) =>
    !isOwed('vat10', period) && !filingStateOf(records.filings, filingId('vat10', period)).filed;
  const unregistered = new Set(
    [...new Set(merged.docs.map(({ monthKey }) => returnOf(monthKey)))].filter(
      (period) => period && isUnregistered(period),
    ),
  );
  /** The whole ledger, the latest document first. Who isn't registered for VAT gets none of it back. */
  const docs = unregistered.size
    ? merged.docs.map((doc) =>
        unregistered.has(returnOf(doc.monthKey)) ? { ...doc, vatDeductible: false } : doc,
      )
    : merged.docs;
  /** A year's figures need no others, and go through them many times. */
  const byYear = once(() => groupBy(docs, (doc) => doc.year || asText(doc.dateIssued).slice(0, 4)));
  const docsOf = (year: string) => byYear().get(year) ?? [];

  const payroll = once(() =>
    summarizePayroll(prefs.hasEmployees ? records.employees : [], {
      companyStart: companyStart(taxLiabilities),
    }),
  );
  const annualOptions = (year: string) => ({
    year,
    entityType: prefs.entityType,
    profitMethod: prefs.profitMethod,
    grossProfitRatePct: prefs.grossProfitRatePct,
    carryForwardLoss: prefs.carriedLosses[year],
    assets,
  });
  const vatSeries = once((year: string, frequency?: string) => {
    const vatBooks = {
      docsOf,
      years: [...byYear().keys()].filter((known) => /^\d{4}$/.test(known)),
      returnOf,
      openingVatCredit: prefs.openingVatCredit,
      filed: calibration?.vatFiledByPeriod ?? {},
      isFiled: (period: string) => filingOf(records.filings, filingId('vat10', period)).filed === true,
    };
    return vatReturnsOf(year, vatBooks, frequency);
  });

  return {
    ...records,
    taxNumber,
    portalDocs,
    docs,
    docsOf,
    /** The VAT return that declares a month. */
    vatReturnOf: returnOf,
    /** What the owner wrote down and the portal has, too, or may have. Whatever came back from signing needs no word. */
    twins: merged.twins.filter(({ own, isOne }) => !isOne || !own.signingRequestedAt),
    payroll,
    /** The months of a period: of its summary the part that takes no time. */
    range: once((period: ChosenPeriod) => resolvePeriodRange(period, undefined, yearsOf(docs))),
    summary: once((period: ChosenPeriod) =>
      computePeriodSummary(docs, expenses, payroll(), period, { assets }),
    ),
    /** The VAT returns of a year, or what they would be in another rhythm. */
    vatSeries,
    form41: once((quarter: string) =>
      computeWhtForm41(docsOf(quarter.slice(0, 4)), expenses, quarter, whtEntries, whtOverrides),
    ),
    annual: once((year: string) =>
      computeAnnualFinancials(docsOf(year), expenses, payroll(), annualOptions(year)),
    ),
    /** The months of a year, and all years beside each other. */
    yearly: once((year: string) => computeMonthlyYearlySummary(docs, year)),
    depreciation: once((year: string) => computeDepreciationSchedule(assets, year)),
    statements: once((range: StatementOptions) => computePartyStatements(docs, payments, range)),
    trialBalance: once((range: TrialBalanceOptions) =>
      computeTrialBalance(docs, expenses, payroll(), assets, payments, range),
    ),
    /** Every return that is owed for a year. */
    returns: once((year: string) =>
      computeAnnualFilingsTracker(docsOf(year), expenses, payroll(), whtEntries, {
        ...annualOptions(year),
        vatSeries: vatSeries(year),
        whtOverrides,
        isOwed,
        filingRecords: records.filings,
      }),
    ),
  };
}

/** Keeps each result until the next day: what is due depends on the date. */
function once<A extends readonly unknown[], R>(compute: (...given: A) => R): (...given: A) => R {
  const results = new Map<string, R>();
  return (...given) => {
    const key = JSON.stringify([new Date().toDateString(), ...given]);
    if (!results.has(key)) results.set(key, compute(...given));
    return results.get(key)!;
  };
}
