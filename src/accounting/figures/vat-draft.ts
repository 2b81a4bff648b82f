import type { Model10DraftRow } from '../../exports/model10/draft-rows';
import { parseInvoicesForModel10 } from '../../exports/model10/parse-invoices';
import { sapAmounts } from '../../exports/upload-sheets/amounts';
import { isNonDeductiblePurchase } from '../../exports/upload-sheets/deductible';
import { settingsOf } from '../../exports/upload-sheets/options';
import { asText } from '../../shared/text';
import type { OpenBooks } from '../thread/open-books';
import { exporterDocuments } from './upload-sheets';
import { documentsOf, validDocuments } from './vat-return';

/** The rows of the VAT return's draft, and the numbers of the documents that may not stand in it. */
export async function vatDraft(books: OpenBooks, { period }: { period: string }) {
  const { taxNumber, prefs } = books;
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
  const { salesRows, purchaseRows } = parseInvoicesForModel10(
    documents.filter((doc) => !isLeftOut(doc)),
    taxNumber,
  );
  const { defaultB2cAddress, defaultExportAddress } = settingsOf(prefs);
  const soldRow = (row: Model10DraftRow) => ({
    ...asEntered(row),
    customerName: row.customerName || 'مستهلك نهائي',
    customerAddr:
      row.customerAddr.trim() ||
      (row.isExport || row.receiverType === 'F' ? defaultExportAddress : defaultB2cAddress),
  });
  return {
    salesRows: salesRows.map(soldRow),
    purchaseRows: purchaseRows.map((row) => ({
      ...asEntered(row),
      supplierName: row.supplierName || 'مورد',
    })),
    notYetValid: documentsOf(books, period)
      .filter(({ status }) => status === 'submitted')
      .map(({ internalId }) => internalId),
    notDeductible: documents.filter(isLeftOut).map((doc) => asText(doc.internalId)),
  };
}

/** With the amounts of the upload sheets: the portal works a row's total out, without any withheld tax. */
function asEntered(row: Model10DraftRow) {
  const { unitPrice, discount, netAmount, taxVal, total, taxCat } = sapAmounts(
    row,
    String(row.CommTyp),
  ).amounts;
  return {
    ...row,
    ...{ unitPrice, discount, netAmount, amount: netAmount, taxAmount: taxVal, total },
    ...{ taxRate: taxCat, rate: taxCat },
  };
}
