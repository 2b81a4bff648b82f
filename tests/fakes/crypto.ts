/*
 * Importing this module overwrites methods of the global `crypto.subtle` with ones that compute
 * through `node:crypto`'s synchronous calls. Each runs its entry of `STEPS`; if that throws, the
 * same arguments go to the original method. Keys remain ordinary `CryptoKey` objects, so both ways
 * accept them.
 */
import {
  createCipheriv,
  createDecipheriv,
  createHash,
  createHmac,
  diffieHellman,
  hkdfSync,
  KeyObject,
  pbkdf2Sync,
} from 'node:crypto';

/**
 * The browser's cryptography, worked out in the test's own thread. Node.js hands each of its many small steps to
 * another one, which a busy machine starts late.
 */
type Given = AesGcmParams & HkdfParams & Pbkdf2Params & EcdhKeyDeriveParams;
type Algorithm = { name: string; length: number; hash: { name: string } };
type Key = CryptoKey & { algorithm: Algorithm };

/**
 * In bytes. Web Crypto keeps the tag at the end of the ciphertext, while Node.js handles it apart,
 * so `encrypt` joins them and `decrypt` splits them.
 */
const TAG_LENGTH = 16;
const NO_DATA = new Uint8Array();

/**
 * A view may cover just part of its buffer, hence the offset and length.
 */
const bytesOf = (data: BufferSource = NO_DATA) =>
  ArrayBuffer.isView(data)
    ? new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
    : new Uint8Array(data);
/**
 * 'SHA-256' becomes 'SHA256'. A hash given as an object becomes a name that Node.js refuses, which
 * leads to the original method.
 */
const hashOf = (name: unknown) => String(name).replace('-', '');
const cipherOf = ({ algorithm }: Key) => `aes-${algorithm.length}-gcm` as 'aes-256-gcm';

/**
 * A `KeyObject` carries no usages, so they have to be checked before the conversion.
 */
function opened(key: Key, usage: KeyUsage): KeyObject {
  if (!key.usages.includes(usage)) throw new Error('The key is for something else.');
  return KeyObject.from(key);
}

function derived(given: Given, key: Key, bits: number, usage: KeyUsage): Uint8Array {
  const secret = opened(key, usage);
  if (given.name === 'ECDH')
    return diffieHellman({ privateKey: secret, publicKey: KeyObject.from(given.public) });
  const [hash, salt, length] = [hashOf(given.hash), bytesOf(given.salt), bits / 8];
  return given.name === 'HKDF'
    ? new Uint8Array(hkdfSync(hash, secret, salt, bytesOf(given.info), length))
    : pbkdf2Sync(secret.export(), salt, given.iterations, length, hash);
}

const { subtle } = globalThis.crypto;

const STEPS = {
  digest: (hash: string, data: BufferSource) => createHash(hashOf(hash)).update(bytesOf(data)).digest(),
  sign: (_given: string, key: Key, data: BufferSource) =>
    createHmac(hashOf(key.algorithm.hash.name), opened(key, 'sign')).update(bytesOf(data)).digest(),
  encrypt({ iv, additionalData }: Given, key: Key, data: BufferSource) {
    const cipher = createCipheriv(cipherOf(key), opened(key, 'encrypt'), bytesOf(iv));
    cipher.setAAD(bytesOf(additionalData));
    return Buffer.concat([cipher.update(bytesOf(data)), cipher.final(), cipher.getAuthTag()]);
  },
  decrypt({ iv, additionalData }: Given, key: Key, data: BufferSource) {
    const bytes = bytesOf(data);
    const cipher = createDecipheriv(cipherOf(key), opened(key, 'decrypt'), bytesOf(iv));
    // Of 21 bytes, the last 16 are the tag and the first 5 the ciphertext. `final` throws if the
    // tag doesn't match.
    cipher.setAAD(bytesOf(additionalData)).setAuthTag(bytes.subarray(-TAG_LENGTH));
    return Buffer.concat([cipher.update(bytes.subarray(0, -TAG_LENGTH)), cipher.final()]);
  },
  deriveBits: (given: Given, key: Key, bits: number) => derived(given, key, bits, 'deriveBits'),
  // A wanted length of 256 bits gives 32 raw bytes. `importKey` isn't among the steps, so it is
  // still the original.
  deriveKey: (given: Given, key: Key, wanted: Algorithm, isExtractable: boolean, usages: KeyUsage[]) =>
    subtle.importKey(
      'raw',
      new Uint8Array(derived(given, key, wanted.length, 'deriveKey')),
      wanted,
      isExtractable,
      usages,
    ),
};

for (const [name, step] of Object.entries(STEPS) as [
  keyof typeof STEPS,
  (...given: unknown[]) => unknown,
][]) {
  // Taken before the overwrite below, and bound because the native methods insist on `subtle` as
  // their `this`.
  const byNode = (subtle[name] as (...given: unknown[]) => Promise<unknown>).bind(subtle);
  const here = async (...given: unknown[]) => {
    try {
      const result = await step(...given);
      // Callers expect an `ArrayBuffer`. The copy matters because a small `Buffer` can lie in a
      // larger shared one.
      return result instanceof Uint8Array ? new Uint8Array(result).buffer : result;
    } catch {
      // What isn't known here, and what fails as it does in a browser.
      return byNode(...given);
    }
  };
  Object.assign(subtle, { [name]: here });
}
