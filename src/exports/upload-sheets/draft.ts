import type { ExporterDocument } from '../document/exporter-document';
import type { Model10DraftRow } from '../model10/draft-rows';
import { completeRow } from './complete-row';
import { readPeriod, type SheetContext } from './context';
import type { SapSheetOptions } from './options';

/**
 * The rows of the VAT return's draft under the names that its form reads. Codes, parties and amounts are those of the
 * upload sheets; what the owner changed in a sheet's row holds there alone.
 */
export function buildSapDraft(
  docs: readonly ExporterDocument[],
  ownRin: unknown,
  options: Omit<SapSheetOptions, 'rowOverrides'>,
) {
  const { parsed, ...context } = readPeriod(docs, ownRin, options);
  const entered = (draft: Model10DraftRow) => formRow(draft, context);
  return { salesRows: parsed.salesRows.map(entered), purchaseRows: parsed.purchaseRows.map(entered) };
}

function formRow(draft: Model10DraftRow, context: SheetContext) {
  const { row } = completeRow(draft, context);
  const party =
    row.direction === 'sale'
      ? { customerName: row.custName, customerRegNo: row.custRegNo, customerAddr: row.address }
      : { supplierName: row.custName, supplierRegNo: row.custRegNo, supplierAddr: row.address };
  return {
    uuid: row.uuid,
    rawInvoiceNumber: row.rawInvNum,
    InvoiceNo: row.invNum,
    DocTyp: row.docTyp,
    TaxType: row.taxTyp,
    SchCommTyp: row.typSch,
    StatTyp: row.statType,
    CommTyp: row.commType,
    ...party,
    fileNo: row.custFileNo,
    nationalId: row.nationalId,
    mobile: row.phone,
    dateIssued: draft.dateIssued,
    productName: row.prodName,
    productCode: row.prodCode,
    unit: row.pmu,
    unitPrice: row.unitPrice,
    discount: row.discount,
    netAmount: row.netAmount,
    taxAmount: row.taxVal,
    total: row.total,
    taxRate: row.taxCat,
  };
}
