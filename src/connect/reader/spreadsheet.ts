/** The reader of the owner's spreadsheets as other scripts use it. */
export { decodeBytes, parseCsvBytes, parseCsvText } from './csv';
export { normalizeTaxRate } from './tax-rate';
export { parseXlsxBytes } from './xlsx';
