import { lacksItsTax } from '../../archive/document-gaps';
import { r2 } from '../../tax-engine/cents';
import type { LedgerDocument } from '../../tax-engine/ledger-document';

/** What a return's figures lack: how many such documents there are, and what they come to. */
export function openTaxOf(docs: readonly LedgerDocument[]) {
  const open = docs.filter(lacksItsTax);
  const sumOf = (some: readonly LedgerDocument[]) =>
    some.reduce(
      (sum, { kind, totalAmount }) => r2(sum + (kind === 'credit' ? -totalAmount : totalAmount)),
      0,
    );
  const sold = sumOf(open.filter(({ direction }) => direction === 'sale'));
  return {
    count: open.length,
    total: sumOf(open),
    /** The VAT in the sales among them, if all of it bears the standard rate. */
    likelyVat: r2((sold * 14) / 114),
  };
}
