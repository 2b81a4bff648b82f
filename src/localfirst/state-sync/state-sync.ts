/** How the values that devices of a company wrote apart come together, for whoever exchanges them. */
export { canon } from './canon';
export { collections, rank } from './collections';
export { alive, mergeEntry, planChange } from './entries';
export { join } from './join';
export { normalize } from './normalize';
export { maxVer, versionCmp } from './order';
