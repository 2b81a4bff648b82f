import { isTaxOpen } from '../../archive/document-gaps';
import { CUSTOMS_PERMIT } from '../../exports/upload-sheets/codes';
import { isNonDeductiblePurchase } from '../../exports/upload-sheets/deductible';
import { buildSapDraft } from '../../exports/upload-sheets/draft';
import { asText } from '../../shared/text';
import type { OpenBooks } from '../thread/open-books';
import { exporterDocuments, partyOptions } from './upload-sheets';
import { documentsOf, validDocuments } from './vat-return';

/** The rows of the VAT return's draft, and the numbers of the documents that may not stand in it. */
export async function vatDraft(books: OpenBooks, { period }: { period: string }) {
  const { taxNumber } = books;
  // A received e-receipt names the company itself as the other side.
  const receipts = new Set(
    validDocuments(books, period)
      .filter(({ direction, counterpartyRin }) => direction !== 'sale' && counterpartyRin === taxNumber)
      .map(({ uuid, internalId }) => uuid || internalId),
  );
  const documents = await exporterDocuments(books, period);
  const isLeftOut = (doc: (typeof documents)[number]) =>
    doc.direction === 'Received' &&
    (isNonDeductiblePurchase(doc) || receipts.has(asText(doc.uuid) || asText(doc.internalId)));
  const kept = documents.filter((doc) => !isLeftOut(doc));
  const { salesRows, purchaseRows } = buildSapDraft(kept, taxNumber, partyOptions(books));
  // The portal takes no purchase without its supplier's number; without VAT nothing is lost by that.
  const isRefused = ({ DocTyp, supplierRegNo, taxAmount }: (typeof purchaseRows)[number]) =>
    DocTyp !== CUSTOMS_PERMIT && !supplierRegNo && taxAmount === 0;
  return {
    salesRows,
    purchaseRows: purchaseRows.filter((row) => !isRefused(row)),
    notYetValid: documentsOf(books, period)
      .filter(({ status }) => status === 'submitted')
      .map(({ internalId }) => internalId),
    withOpenTax: validDocuments(books, period)
      .filter(isTaxOpen)
      .map(({ internalId }) => internalId),
    notDeductible: [
      ...documents.filter(isLeftOut).map((doc) => asText(doc.internalId)),
      ...purchaseRows.filter(isRefused).map(({ rawInvoiceNumber }) => rawInvoiceNumber),
    ],
  };
}
