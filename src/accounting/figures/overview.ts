import { formName } from '../../tax-engine/annual/entity-regimes';
import { r2 } from '../../tax-engine/cents';
import { filingId } from '../../tax-engine/filings/filing-records';
import { isAfterFiling } from '../../tax-engine/filings/late-documents';
import { upcomingTaxDeadlines } from '../../tax-engine/filings/tax-calendar';
import type { AccountingPrefs } from '../preferences';
import type { ChosenPeriod } from '../records';
import type { OpenBooks } from '../thread/open-books';
import { openTaxOf } from './open-tax';
import { shownReturns } from './shown-returns';

/** How the company stands in a period, what waits for its owner, and what is due next. */
export function overviewFigures(books: OpenBooks, { period }: { period: ChosenPeriod }) {
  const { prefs } = books;
  const summary = books.summary(period);
  const { range, docs, totals, reconciliation } = summary;
  const { recommended, normalRegime } = books.annual(range.year);
  return {
    label: range.label,
    year: range.year,
    documents: docs.length,
    totals,
    isRunning: summary.isRunning,
    expenses: summary.expensesSoFar,
    purchasedAssets: summary.purchasedAssets,
    depreciation: summary.proratedDepreciation,
    deemed: deemedProfit(totals.salesNetTotal, prefs),
    profit: summary.estimatedProfit,
    /** The annual return's form that costs less, or the turnover tax. */
    cheaper: recommended === 'law6' ? 'قانون 6/2025' : formName(normalRegime),
    months: summary.months.map(
      ({ key, label, shortLabel = '', salesNetTotal, purchNetTotal, netVat, totalDocs }) => ({
        ...{ key, label, shortLabel, salesNetTotal, purchNetTotal, netVat, totalDocs },
      }),
    ),
    returns: shownReturns(books, range.year),
    withOpenTax: openTaxOf(docs).count,
    inQuestion: reconciliation.invalidTotal,
    withoutAddress: docs.filter((doc) => lacksAddress(doc, books)).length,
    afterFiling: docs.filter(isAfterFiling).length,
    refused: docs.filter(({ isRefused }) => isRefused).length,
    pendingRequests: reconciliation.pendingRequestsTotal,
    cancellable: reconciliation.window72hTotal,
    cancelled: reconciliation.cancelledOrRejectedTotal,
    deadlines: upcomingTaxDeadlines(new Date(), {
      ...prefs,
      vatReturnOf: books.vatReturnOf,
      isOwed: (form, key) =>
        books.returns(key.slice(0, 4)).items.some(({ id }) => id === filingId(form, key)),
    }),
  };
}

export type Overview = ReturnType<typeof overviewFigures>;

/** A person without audited books pays on a share of the sales; null for everybody else. */
function deemedProfit(netSales: number, { entityType, profitMethod, grossProfitRatePct }: AccountingPrefs) {
  if (entityType !== 'natural_101') return null;
  const rate = profitMethod === 'prof_10pct_510' ? 90 : grossProfitRatePct || 25;
  const name = { gross_margin_307: `${rate}%`, prof_10pct_510: 'مهن 90%' }[profitMethod];
  return name ? { name, amount: r2((netSales * rate) / 100) } : null;
}

/** Whether the upload sheet would have no address for a sale: the company's default one fills all others. */
function lacksAddress(doc: OpenBooks['docs'][number], { prefs, addrOverrides }: OpenBooks): boolean {
  if (doc.direction !== 'sale' || doc.status !== 'valid' || doc.kind === 'receipt') return false;
  const known = [prefs.defaultB2cAddress, addrOverrides[doc.uuid || doc.internalId], doc.receiverAddr];
  return !known.some((address) => address?.trim());
}
