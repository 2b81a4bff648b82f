import { lastMonthOf, monthsOfPeriod } from '../../core-taxation/position/periods';
import { isPurchase } from '../../tax-engine/asset-purchases';
import type { FilingsTrackerItem } from '../../tax-engine/filings/filings-tracker';
import { shiftYmFrom } from '../../tax-engine/periods';
import { compareText } from '../../tax-engine/reading';
import type { OpenBooks } from '../thread/open-books';
import { openTaxOf } from './open-tax';
import { validDocuments } from './vat-return';

const SHOWN = 5;
/** However many are late. */
const LEAST_DUE_NEXT = 2;

/** The returns of a year that matter first, each with how many documents it counts without knowing their tax. */
export function shownReturns(books: OpenBooks, year: string) {
  return firstReturns(books, year).map((item) => ({ ...item, withOpenTax: openTaxIn(books, item) }));
}

function openTaxIn(books: OpenBooks, { formType, periodKey, status }: FilingsTrackerItem): number {
  if (status === 'filed') return 0;
  const docs = formType === 'annual' ? books.docsOf(periodKey) : validDocuments(books, periodKey);
  return openTaxOf(formType === 'wht41' ? docs.filter(isPurchase) : docs).count;
}

/** Of the present year what is due next, and what is late. */
function firstReturns(books: OpenBooks, year: string): FilingsTrackerItem[] {
  const month = shiftYmFrom(new Date(), 0);
  const ofYear = books
    .returns(year)
    .items.filter((item) => hasFigures(item) || item.formType === 'annual')
    // Else a year's withholding returns would leave no room for any of VAT.
    .sort(byDueDate);
  if (year !== month.slice(0, 4)) return ofYear.slice(-SHOWN);

  const unfiled = books
    .returns(String(Number(year) - 1))
    .items.filter((item) => hasFigures(item) && item.status !== 'filed');
  const begun = ofYear.filter(({ periodKey }) => monthsOfPeriod(periodKey)[0]! <= month);
  const returns = [...unfiled, ...begun].sort(byDueDate);
  const isOver = ({ periodKey }: FilingsTrackerItem) => lastMonthOf(periodKey) < month;
  const open = returns.filter(({ status }) => status === 'ready');
  const latest = (wanted: FilingsTrackerItem['status']) =>
    returns.filter(({ status }) => status === wanted).reverse();

  const late = latest('overdue');
  const next = open.filter(isOver).slice(0, Math.max(SHOWN - late.length, LEAST_DUE_NEXT));
  const running = open.filter((item) => !isOver(item));
  return [...next, ...late, ...latest('filed'), ...running].slice(0, SHOWN);
}

function hasFigures({ docsCount, amountDue }: FilingsTrackerItem): boolean {
  return docsCount > 0 || amountDue > 0;
}

function byDueDate(a: FilingsTrackerItem, b: FilingsTrackerItem): number {
  return compareText(a.dueDate, b.dueDate);
}
