import { fieldsOf, isFields, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { ExporterDocument } from '../document/exporter-document';
import { type AnalysisSheet, sheetOf } from '../document/lines';
import { summarizeDocMetrics } from '../document/metrics';
import { isValidDocumentStatus } from '../document/status';
import { parseOneInvoiceForModel10 } from '../model10/invoice';
import { normalizeTaxId } from '../model10/parties';
import { numCell, STYLE, strCell } from '../workbook/cells';
import { fittedColumns, rightToLeft } from '../workbook/layout';
import { xlsxPackage } from '../workbook/package';

const NAMES: Record<AnalysisSheet, string> = {
  t1: 'T1',
  t4: 'T4-نموذج-41',
  mixed: 'مختلطة-14-0',
  credit: 'إشعارات-دائنة',
  exports: 'صادرات-V001',
};

export interface AnalysisWorkbook {
  /** The documents of each sheet. */
  sheets: Record<AnalysisSheet, ExporterDocument[]>;
  names: Record<AnalysisSheet, string>;
  xlsx: Uint8Array<ArrayBuffer>;
  /** Documents that don't count. */
  excludedDocs: ExporterDocument[];
}

/** The documents of a VAT period sorted by how the return treats them, one row each. */
export function buildWorkbook(
  docs: readonly ExporterDocument[],
  company: string | { ownRin?: string },
): AnalysisWorkbook {
  const ownRin = normalizeTaxId(isFields(company) ? company.ownRin : company);
  const sheets: AnalysisWorkbook['sheets'] = { t1: [], t4: [], mixed: [], credit: [], exports: [] };
  const excludedDocs: ExporterDocument[] = [];
  for (const doc of listOf(docs).map((entry): ExporterDocument => fieldsOf(entry)))
    (isValidDocumentStatus(doc) ? sheets[sheetOf(doc)] : excludedDocs).push(doc);

  const worksheets = (Object.keys(NAMES) as AnalysisSheet[]).map((key, index) => ({
    name: NAMES[key],
    xml: rightToLeft(index === 0) + worksheet(sheets[key], ownRin),
  }));
  return { sheets, names: NAMES, xlsx: xlsxPackage(worksheets, STYLE.header + 1), excludedDocs };
}

function worksheet(docs: readonly ExporterDocument[], ownRin: string): string {
  const titles = Object.keys(rowOf({}, ownRin));
  const rows = [titles, ...docs.map((doc) => Object.values(rowOf(doc, ownRin)))];
  const lines = rows.map((values, index) => {
    const style = index === 0 ? STYLE.header : STYLE.plain;
    const cells = values.map((value, column) =>
      typeof value === 'number'
        ? numCell(column, index + 1, value, style)
        : strCell(column, index + 1, value, style),
    );
    return `<row r="${index + 1}">${cells.join('')}</row>`;
  });
  return `${fittedColumns(rows)}<sheetData>${lines.join('')}</sheetData>`;
}

/** The cells of a document under their titles, in the order of the columns. */
function rowOf(doc: ExporterDocument, ownRin: string): Record<string, string | number> {
  const invoice = parseOneInvoiceForModel10(doc, ownRin);
  const metrics = summarizeDocMetrics(doc);
  return {
    Direction: invoice.direction === 'purchases' ? 'شراء' : 'بيع',
    InternalID: invoice.rawInvoiceNumber,
    InvoiceNumber: invoice.invoiceNumber,
    DocType: invoice.documentType,
    Status: invoice.status,
    DateIssued: invoice.docDate || asText(doc.dateTimeIssued),
    TaxId: invoice.issuerId,
    IssuerId: invoice.issuerId,
    IssuerName: invoice.issuerName,
    SupplierAddress: invoice.issuerAddr,
    ReceiverId: invoice.receiverId,
    ReceiverName: invoice.receiverName,
    CustomerAddress: invoice.receiverAddr,
    TotalSales: invoice.totalSales,
    TotalDiscount: invoice.discount,
    Net: invoice.netAmount || metrics.net,
    TaxRate: invoice.taxRate,
    VAT: invoice.taxAmount || metrics.vat,
    Total: invoice.total || metrics.total,
    Subtypes: invoice.taxSubTypes.join(', ') || metrics.subTypes,
    T4Withholding: invoice.t4Amount || metrics.t4,
  };
}
