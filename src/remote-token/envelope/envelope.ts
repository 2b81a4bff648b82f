import {
  aesFromEcdh,
  type Bytes,
  decrypt,
  encrypt,
  IV_LENGTH,
  joined,
  randomBytes,
  TAG_LENGTH,
  utf8,
} from '../../localfirst/crypto/ciphers';
import { b64Bytes, toBase64 } from '../../shared/bytes';
import { type Fields, fieldsOf, textOf } from '../../shared/records';
import { ECDH, ECDSA, publicKeyBytes, webCrypto } from './identity';

/** One request or answer between two paired devices: encrypted for the other, signed by the sender. */
export interface RtEnvelope {
  v: 1;
  alg: typeof ALG;
  aad: string;
  iv: string;
  ciphertext: string;
  sig: string;
}

/** From the device without a token, or back to it. */
export type Role = 'client_req' | 'host_resp';

const ALG = 'ECDH-P256-AES256GCM-ECDSA';
const SIGNATURE = { name: 'ECDSA', hash: 'SHA-256' };
/** Both labels belong to the format: other ones give another key. */
const KEY_SALT = 'QVN-PX-KDFS-V7:';
const KEY_INFO = 'QVN-REMOTE-TOKEN-PAIR-KEY-V1';

/** The key that only the two devices of a pair can work out. */
export async function derivePairAesKey(
  myEcdhPrivJwk: JsonWebKey,
  peerEcdhSpkiB64: string,
  pairId = '',
): Promise<CryptoKey> {
  const subtle = webCrypto();
  const [own, peer] = await Promise.all([
    subtle.importKey('jwk', myEcdhPrivJwk, ECDH, false, ['deriveBits']),
    subtle.importKey('spki', publicKeyBytes(peerEcdhSpkiB64), ECDH, false, []),
  ]);
  return aesFromEcdh(own, peer, utf8(KEY_SALT + pairId), KEY_INFO);
}

interface Content {
  aesKey: CryptoKey;
  signPrivJwk: JsonWebKey;
  pairId: string;
  role: Role;
  payload?: object;
}

export async function wrapEnvelope({ aesKey, signPrivJwk, pairId, role, payload = {} }: Content) {
  const subtle = webCrypto();
  const aad = associatedData(pairId, role);
  const iv = randomBytes(IV_LENGTH);
  const ciphertext = await encrypt(aesKey, iv, utf8(JSON.stringify(payload)), aad);
  const key = await subtle.importKey('jwk', signPrivJwk, ECDSA, false, ['sign']);
  const sig = await subtle.sign(SIGNATURE, key, joined(aad, iv, ciphertext));
  const envelope: RtEnvelope = {
    v: 1,
    alg: ALG,
    aad: toBase64(aad),
    iv: toBase64(iv),
    ciphertext: toBase64(ciphertext),
    sig: toBase64(new Uint8Array(sig)),
  };
  return envelope;
}

interface Sealed {
  envelope: unknown;
  aesKey: CryptoKey;
  verifySpkiB64: string;
  pairId: string;
  expectedRole: Role;
}

/** Gives what the envelope carries; fails with a code as its message. Nothing unsigned is decrypted. */
export async function openEnvelope({ envelope, aesKey, verifySpkiB64, pairId, expectedRole }: Sealed) {
  const subtle = webCrypto();
  const { v, alg, ...parts } = fieldsOf(envelope);
  if (v !== 1 || alg !== ALG) throw new Error('UNSUPPORTED_E2EE_ENVELOPE');
  const aad = associatedData(pairId, expectedRole);
  // Compared as bytes in base64: a bad text inside must not be mended by reading it.
  if (toBase64(bytesIn(parts.aad)) !== toBase64(aad)) throw new Error('AAD_BINDING_MISMATCH');
  const [iv, ciphertext] = [bytesIn(parts.iv), bytesIn(parts.ciphertext)];
  if (iv.length !== IV_LENGTH || ciphertext.length < TAG_LENGTH) throw new Error('MALFORMED_CIPHERTEXT');
  const key = await subtle.importKey('spki', publicKeyBytes(verifySpkiB64), ECDSA, false, ['verify']);
  const isSigned = await subtle.verify(SIGNATURE, key, bytesIn(parts.sig), joined(aad, iv, ciphertext));
  if (!isSigned) throw new Error('ECDSA_SIGNATURE_INVALID');
  const plain = await decrypt(aesKey, iv, ciphertext, aad);
  return JSON.parse(new TextDecoder().decode(plain)) as Fields;
}

/** Binds an envelope to its pair and its direction. */
function associatedData(pairId: string, role: Role): Bytes {
  return utf8(`QVN-RT-V1|${pairId}|${role === 'host_resp' ? role : 'client_req'}`);
}

function bytesIn(text: unknown): Bytes {
  return b64Bytes(textOf(text)) ?? new Uint8Array();
}
