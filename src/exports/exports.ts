/** The file writers under the names that are published for other scripts; the extension imports them where they stand. */
export { buildWorkbook } from './analysis/analysis-workbook';
export { assessMonth, inCairoWindow, runMonth } from './analysis/month';
export { sheetOf as classify } from './document/lines';
export { parseInvoicesForModel10 } from './model10/parse-invoices';
export { buildPdfZip } from './pdf/pdf-zip';
export { buildAnnualPackageWorkbook } from './reports/annual-package';
export { buildForm41Export, FORM41_HEADERS_AR } from './reports/form41';
export { buildPayrollForm4Export } from './reports/payroll-sheet';
export { buildSapAuditWorkbook } from './reports/portal-audit';
export {
  SAP_PURCHASES_HEADERS_AR,
  SAP_PURCHASES_HEADERS_KEYS,
  SAP_SALES_HEADERS_AR,
  SAP_SALES_HEADERS_KEYS,
} from './upload-sheets/columns';
export { buildSapUploadSheets } from './upload-sheets/upload-sheets';
export { buildCustomWorkbook } from './workbook/custom-workbook';
