/** The tax engine as scripts of the extension's pages use it. */
export { CURRENCIES_EG } from './currencies';
export { normalizeManualDocument } from './manual-document';
export { mergeLedgerDocs } from './merge-ledger';
