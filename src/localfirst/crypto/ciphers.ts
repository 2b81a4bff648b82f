/** The few primitives that the key wraps and the company's session are made of. */

export type Bytes = Uint8Array<ArrayBuffer>;

export const IV_LENGTH = 12;
export const TAG_LENGTH = 16;

const { subtle } = crypto;

export function utf8(text: string): Bytes {
  return new TextEncoder().encode(text);
}

export function randomBytes(count: number): Bytes {
  return crypto.getRandomValues(new Uint8Array(count));
}

export function joined(...parts: Uint8Array[]): Bytes {
  const all = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    all.set(part, at);
    at += part.length;
  }
  return all;
}

/** Imports a copy of the bytes and overwrites it: whoever holds the bytes still needs them. */
export async function importOnce<Key>(raw: Uint8Array, load: (copy: Bytes) => Promise<Key>): Promise<Key> {
  const copy = new Uint8Array(raw);
  try {
    return await load(copy);
  } finally {
    copy.fill(0);
  }
}

export function hkdfMaterial(ikm: Uint8Array): Promise<CryptoKey> {
  return importOnce(ikm, (copy) => subtle.importKey('raw', copy, 'HKDF', false, ['deriveKey']));
}

export async function hkdfAes(ikm: Uint8Array, salt: Bytes, info: string): Promise<CryptoKey> {
  return deriveAes(await hkdfMaterial(ikm), salt, info);
}

export function deriveAes(material: CryptoKey, salt: Bytes, info: string): Promise<CryptoKey> {
  return subtle.deriveKey(
    { name: 'HKDF', hash: 'SHA-256', salt, info: utf8(info) },
    material,
    { name: 'AES-GCM', length: 256 },
    false,
    ['encrypt', 'decrypt'],
  );
}

export function deriveHmac(material: CryptoKey, salt: Bytes, info: string): Promise<CryptoKey> {
  return subtle.deriveKey(
    { name: 'HKDF', hash: 'SHA-256', salt, info: utf8(info) },
    material,
    { name: 'HMAC', hash: 'SHA-256', length: 256 },
    false,
    ['sign', 'verify'],
  );
}

/** The key that two devices agree on without either sending it. */
export async function aesFromEcdh(
  privateKey: CryptoKey,
  publicKey: CryptoKey,
  salt: Bytes,
  info: string,
): Promise<CryptoKey> {
  const shared = new Uint8Array(
    await subtle.deriveBits({ name: 'ECDH', public: publicKey }, privateKey, 256),
  );
  try {
    return await hkdfAes(shared, salt, info);
  } finally {
    shared.fill(0);
  }
}

export async function encrypt(key: CryptoKey, iv: Bytes, plain: Uint8Array, ad?: Bytes): Promise<Bytes> {
  return new Uint8Array(await subtle.encrypt(gcm(iv, ad), key, new Uint8Array(plain)));
}

/** Rejects with the browser's own error when key, associated data or a single byte differ. */
export async function decrypt(key: CryptoKey, iv: Bytes, cipher: Bytes, ad?: Bytes): Promise<Bytes> {
  return new Uint8Array(await subtle.decrypt(gcm(iv, ad), key, cipher));
}

function gcm(iv: Bytes, additionalData?: Bytes): AesGcmParams {
  return { name: 'AES-GCM', iv, ...(additionalData && { additionalData }) };
}
