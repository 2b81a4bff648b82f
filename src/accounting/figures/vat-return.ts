import { filingId } from '../../tax-engine/filings/filing-records';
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
  const year = period.slice(0, 4);
  // The owner may look at a return that the company makes in the other rhythm.
  const inSeries =
    books.vatSeries(year).byKey[period] ??
    books.vatSeries(year, period.includes('Q') ? 'quarterly' : 'monthly').byKey[period];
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
    afterFiling: documents.filter(({ filedBefore = [] }) => filedBefore.includes(filingId('vat10', period)))
      .length,
  };
}

/** The documents that count in the return of a month or quarter. */
export function validDocuments(books: OpenBooks, period: string): LedgerDocument[] {
  return documentsOf(books, period).filter(isValid);
}

const isValid = ({ status }: LedgerDocument) => status === 'valid';

export function documentsOf({ docs }: OpenBooks, period: string): LedgerDocument[] {
  const key = period.includes('Q') ? 'quarterKey' : 'monthKey';
  return docs.filter((doc) => doc[key] === period);
}
