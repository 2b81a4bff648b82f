import { numeric, r2 } from './cents';
import type { LedgerDocument } from './ledger-document';

type Figures = 'totalAmount' | 'netAmount' | 'vatAmount' | 'scheduleTax' | 'whtAmount';

/** Each of the five is rounded by itself. */
const ROUNDED = 0.02;

/**
 * What a document's total holds beyond net, taxes, withholding and the given fees: further ones, less discounts after
 * tax.
 */
export function otherCharges(doc: Partial<Pick<LedgerDocument, Figures>>, fees = 0): number {
  const { totalAmount, netAmount, vatAmount, scheduleTax, whtAmount } = doc;
  const named = numeric(netAmount) + numeric(vatAmount) + numeric(scheduleTax) - numeric(whtAmount);
  const rest = r2(numeric(totalAmount) - named - fees);
  return Math.abs(rest) > ROUNDED ? rest : 0;
}
