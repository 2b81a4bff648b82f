import { monthsOfPeriod } from '../../core-taxation/position/periods';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { computeVatForm10 } from '../../tax-engine/vat/vat-form10';
import type { OpenBooks } from '../thread/open-books';
import { openTaxOf } from './open-tax';

export interface VatChoice {
  /** YYYY-MM or YYYY-Qn. */
  period: string;
  /** What the owner typed in place of the credit that is carried in by itself. */
  credit: number | null;
}

/** The VAT return of a month or quarter. */
export function vatReturn(books: OpenBooks, { period, credit }: VatChoice) {
  const frequency = period.includes('Q') ? 'quarterly' : 'monthly';
  const { byKey } = books.vatSeries(period.slice(0, 4), frequency);
  // A quarter that goes by the month begins where the first of them does.
  const inSeries = byKey[period] ?? byKey[monthsOfPeriod(period)[0]!];
  const carried = inSeries?.prevCredit ?? 0;
  const documents = documentsOf(books, period);
  const valid = documents.filter(isValid);
  const sales = valid.filter(({ direction }) => direction === 'sale').length;
  return {
    form: computeVatForm10(documents, period, credit ?? carried),
    carried,
    source: inSeries?.prevCreditSource,
    sourcePeriod: inSeries?.prevCreditSourcePeriod ?? '',
    sapFiled: inSeries?.sapFiled,
    mayClaimRefund: inSeries?.law6RefundEligible ?? false,
    sales,
    purchases: valid.length - sales,
    openTax: openTaxOf(valid),
    twins: books.twins().filter(({ own }) => own[keyOf(period)] === period),
  };
}

/** The documents that count in the return of a month or quarter. */
export function validDocuments(books: OpenBooks, period: string): LedgerDocument[] {
  return documentsOf(books, period).filter(isValid);
}

const isValid = ({ status }: LedgerDocument) => status === 'valid';

export function documentsOf({ docs }: OpenBooks, period: string): LedgerDocument[] {
  return docs.filter((doc) => doc[keyOf(period)] === period);
}

const keyOf = (period: string) => (period.includes('Q') ? 'quarterKey' : 'monthKey');
