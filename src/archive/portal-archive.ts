/** The archive as scripts of the extension use it. */
export { loadArchive, saveArchive } from './archive';
export { archiveKey, STATUS_SCHEMA_VERSION } from './archive-records';
export { checkMonthCompleteness } from './completeness';
export { countBreakdown, mergeDocs, mergeDocsWithStats } from './merge/merge-docs';
export { buildMonthWindows } from './month-windows';
export { normalizeDocument } from './normalize/document';
export { normalizeReceipt } from './normalize/receipt';
export { repairArchiveStatuses } from './repair-statuses';
export { syncRange } from './sync/sync-range';
