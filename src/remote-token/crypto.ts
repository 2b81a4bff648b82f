import { derivePairAesKey, openEnvelope, wrapEnvelope } from './envelope/envelope';
import { validateDigestSignPayload } from './envelope/firewall';
import { fingerprintOfSpki, generateDeviceIdentity } from './envelope/identity';
import { runLiveSandboxRoundTrip } from './sandbox';

/** The envelope's functions as they are published, `QuorvalenRemoteToken.crypto`. */
export const remoteTokenCrypto = {
  generateDeviceIdentity,
  derivePairAesKey,
  wrapEnvelope,
  openEnvelope,
  validateDigestSignPayload,
  fingerprintOfSpki,
  runLiveSandboxRoundTrip,
};
