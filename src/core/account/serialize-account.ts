import { chain } from '../../shared/chain';

/** Orders every change of the link's records, so that links, check-ins, refusals and unlinks never interleave. */
export const serializeAccount = chain();
