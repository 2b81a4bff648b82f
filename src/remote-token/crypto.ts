/** The envelope's functions under their published name, `QuorvalenRemoteToken.crypto`. */
export { derivePairAesKey, openEnvelope, wrapEnvelope } from './envelope/envelope';
export { validateDigestSignPayload } from './envelope/firewall';
export { fingerprintOfSpki, generateDeviceIdentity } from './envelope/identity';
export { runLiveSandboxRoundTrip } from './sandbox';
