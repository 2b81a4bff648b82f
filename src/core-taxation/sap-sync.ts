/** The reader as scripts of the portal's page call it: there nothing of the extension can be imported. */
import { collectHistoricalBatch } from './reader/collect-batch';

export { SAP_PORTALS } from './portals';
export { detectNewUrgentAlerts } from './position/alert-state';
export { getArchiveProgressCounts, listTargetFiledBundlesForArchive } from './position/archive-targets';
export { classifyBundleStatus } from './position/bundle-status';
export { deriveAutoCalibration } from './position/calibration';
export { buildTaxCategoryCards } from './position/category-cards';
export { reconcileSapIntoFilings } from './position/filings';
export { classifySapForm } from './position/form-class';
export { parseContractObjects } from './position/liabilities';
export { computeEgyptianDueDate, parseSapPeriod } from './position/periods';
export { applyCalibrationToPrefs } from './position/preferences';
export { normalizeSapSnapshot } from './position/snapshot';
export { parseSapDate, parseSapDateMs, parseSapNumber, parseSapRawMs } from './position/values';
export { computeExecutiveStatus } from './position/verdict';
export { createPoliteClient } from './reader/client';
export { collectLiveFromSapTab } from './reader/collect-live';
export { SAP_SAFETY_POLICY } from './reader/policy';
export { parseAnnualFormData } from './reader/returns/annual';
export { sanitizeSapFieldsForDisplay } from './reader/returns/display-fields';
export { extractSapFormRows } from './reader/returns/form-rows';
export { parseGenericTaxFormData } from './reader/returns/generic';
export { parseVat10FormData } from './reader/returns/vat10';
export { fetchSingleFormDetail } from './reader/single-document';
export { sapAlertStateKey, sapSyncKey } from './records';
/**
 * Imported above and exported here because "export … from" makes no local name, and the alias
 * below needs one; both names stand for the same function. The worker finds its reader functions
 * by name: callReader passes the name as a string, and the page looks it up on a global object.
 * The compiler therefore does not link a name exported here with the one listed in ReaderCalls.
 * Rename collectHistoricalBatch, collectLiveFromSapTab or fetchSingleFormDetail in both places, or
 * the lookup finds nothing and the call fails with SAP_SYNC_NOT_LOADED.
 */
export { collectHistoricalBatch };
/** Its earlier name. */
export const collectMoreHistoricalVat = collectHistoricalBatch;
