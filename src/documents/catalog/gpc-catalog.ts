/** Activities, units, product classification and ready item codes under the names that are published for other scripts. */
export { getActivityByCode, searchActivities, segmentsForActivities } from './activities';
export { ACTIVITY_CHAINS } from './activity-chains';
export { findGpcBrick, getClasses, getFamilies, getSegments, searchGpcBricks } from './bricks';
export { GPC_BRICKS } from './built-in-bricks';
export { getActivityChain, suggestChainsForActivities } from './chains';
export { validatePortalCodePayload } from './code-payload';
export { getStats, hydrateFullData } from './installed';
export { buildEgsItemCode, nextInternalNumber, normalizeRin } from './item-codes';
export { loadOfficialData } from './load';
export { ETA_UNITS } from './pinned-units';
export { getAllUnits } from './units';
