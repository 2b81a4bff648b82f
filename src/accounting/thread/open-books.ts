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
import { mergeLedgerDocs } from '../../tax-engine/merge-ledger';
import { summarizePayroll } from '../../tax-engine/payroll';
import { possibleTwins } from '../../tax-engine/portal-twins';
import { resolvePeriodRange } from '../../tax-engine/summaries/period-range';
import { computePeriodSummary } from '../../tax-engine/summaries/period-summary';
import { computeMonthlyYearlySummary, yearsOf } from '../../tax-engine/summaries/yearly-summary';
import { vatReturnsOf } from '../../tax-engine/vat/vat-years';
import { computeWhtForm41 } from '../../tax-engine/withholding/wht-form41';
import type { ChosenPeriod, CompanyBooks } from '../records';

/**
 * One company's books with the engine's results for them. Each result is worked out once, when it is first
 * asked for, and shared by whoever asks again.
 */
export type OpenBooks = ReturnType<typeof openBooks>;

export function openBooks(taxNumber: string, portalDocs: readonly LedgerDocument[], records: CompanyBooks) {
  const { expenses, assets, payments, whtEntries, whtOverrides, prefs, sapSnapshot } = records;
  const { calibration, taxLiabilities = [], bundles = [] }: Partial<SapSnapshot> = sapSnapshot ?? {};
  const withRefusal = (doc: LedgerDocument) =>
    doc.queueItem && records.refusedSales.includes(doc.queueItem) ? { ...doc, isRefused: true } : doc;
  const withFilings = (doc: LedgerDocument) =>
    doc.lateAt ? { ...doc, filedBefore: filedBefore(doc, records.filings) } : doc;
  const isOwed = (form: FilingForm, period: string) =>
    asksForReturn({ taxLiabilities, bundles }, form, period);
  const merged = mergeLedgerDocs(portalDocs.map(withFilings), records.manualDocs.map(withRefusal));
  const returnOf = ({ monthKey, quarterKey }: LedgerDocument) =>
    prefs.vatFrequency === 'quarterly' ? quarterKey : monthKey;
  const isUnregistered = (period: string) =>
    !isOwed('vat10', period) && !filingStateOf(records.filings, filingId('vat10', period)).filed;
  const unregistered = new Set(
    [...new Set(merged.map(returnOf))].filter((period) => period && isUnregistered(period)),
  );
  /** The whole ledger, the latest document first. Who isn't registered for VAT gets none of it back. */
  const docs = unregistered.size
    ? merged.map((doc) => (unregistered.has(returnOf(doc)) ? { ...doc, vatDeductible: false } : doc))
    : merged;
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
  const vatSeriesIn = once((year: string, frequency: string) => {
    const vatBooks = {
      docsOf,
      years: [...byYear().keys()].filter((known) => /^\d{4}$/.test(known)),
      vatFrequency: prefs.vatFrequency,
      openingVatCredit: prefs.openingVatCredit,
      filed: calibration?.vatFiledByPeriod ?? {},
      isFiled: (period: string) => filingOf(records.filings, filingId('vat10', period)).filed === true,
    };
    return vatReturnsOf(year, vatBooks, frequency);
  });
  const vatSeries = (year: string, frequency: string = prefs.vatFrequency) => vatSeriesIn(year, frequency);

  return {
    ...records,
    taxNumber,
    portalDocs,
    docs,
    docsOf,
    /** Documents that the owner wrote down, and that the portal may have sent as well. */
    twins: once(() => possibleTwins(docs, records.manualDocs)),
    payroll,
    /** The months of a period: of its summary the part that takes no time. */
    range: once((period: ChosenPeriod) => resolvePeriodRange(period, undefined, yearsOf(docs))),
    summary: once((period: ChosenPeriod) =>
      computePeriodSummary(docs, expenses, payroll(), period, { assets }),
    ),
    /** The VAT returns of a year, in the company's rhythm or in the one that it had then. */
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
