/**
 * What the devices of a company share: their key, and how the values that they wrote apart come together.
 * Published for other scripts of the worker; the extension itself keeps the server's copies in `server-copies.ts`.
 */
export { openSession } from '../crypto/session';
export {
  generateDeviceKey,
  inviteMaterial,
  recoveryStorageKey,
  unwrapForDevice,
  unwrapInvite,
  unwrapRecovery,
  wrapForDevice,
  wrapForInvite,
  wrapForRecovery,
} from '../crypto/wraps';
export { canon } from './canon';
export { collections, rank } from './collections';
export { recallDevice, rememberDevice, trustedSyncAccess } from './devices';
export { alive, mergeEntry, planChange } from './entries';
export { join } from './join';
export { normalize } from './normalize';
export { maxVer, versionCmp } from './order';
