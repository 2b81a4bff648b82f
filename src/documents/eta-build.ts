/** The tax document model under the names that are published for other scripts; the extension imports it where it stands. */
export { buildDocument } from './build-document';
export { buildReceiptObject, receiptPaymentMethod } from './build-receipt';
export { etaCanonicalJson } from './canonical';
export { documentProblems, documentWarnings } from './checks/document-problems';
export { equationProblems } from './checks/equation-problems';
export { CURRENCY_CODES, isValidCurrency } from './codes/currencies';
export { isValidTaxSubtype, TAX_SUBTYPES } from './codes/taxes';
export { isValidUnitType, isValidWeightUnit, UNIT_TYPES, WEIGHT_UNITS } from './codes/units';
export { resolveFxRate } from './exchange-rate';
export { freezeReceipt, receiptBatchJson, receiptUuidOf } from './freeze-receipt';
export { buildLine } from './line';
export { encode, toPlain } from './money';
