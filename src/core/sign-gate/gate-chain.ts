import { chain } from '../../shared/chain';

/**
 * Every read and write of the armed PIN, the digest table and the halt that decides something runs
 * as one task of this chain.
 */
export const gateChain = chain();
