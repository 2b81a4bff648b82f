import { b64Bytes, sha256Hex, toBase64 } from '../../shared/bytes';

/** The keys by which another device knows this one. Only the two public ones ever leave it. */
export interface DeviceIdentity {
  ecdhSpki: string;
  ecdsaSpki: string;
  ecdhPrivJwk: JsonWebKey;
  ecdsaPrivJwk: JsonWebKey;
  fingerprint: string;
  createdAt: number;
}

export const ECDH = { name: 'ECDH', namedCurve: 'P-256' };
export const ECDSA = { name: 'ECDSA', namedCurve: 'P-256' };

/** Missing on pages that were not loaded securely. */
export function webCrypto(): SubtleCrypto {
  const { subtle } = globalThis.crypto ?? {};
  if (!subtle) throw new Error('WEBCRYPTO_UNAVAILABLE');
  return subtle;
}

export async function generateDeviceIdentity(): Promise<DeviceIdentity> {
  const subtle = webCrypto();
  const [agreement, signing] = await Promise.all([
    subtle.generateKey(ECDH, true, ['deriveBits']),
    subtle.generateKey(ECDSA, true, ['sign', 'verify']),
  ]);
  const spki = async ({ publicKey }: CryptoKeyPair) =>
    toBase64(new Uint8Array(await subtle.exportKey('spki', publicKey)));
  const ecdsaSpki = await spki(signing);
  return {
    ecdhSpki: await spki(agreement),
    ecdsaSpki,
    ecdhPrivJwk: await subtle.exportKey('jwk', agreement.privateKey),
    ecdsaPrivJwk: await subtle.exportKey('jwk', signing.privateKey),
    fingerprint: await fingerprintOfSpki(ecdsaSpki),
    createdAt: Date.now(),
  };
}

/** Short enough to compare by eye: four groups of four. It names the key that signs. */
export async function fingerprintOfSpki(spkiB64: string): Promise<string> {
  webCrypto();
  const digest = await sha256Hex(publicKeyBytes(spkiB64));
  return digest.slice(0, 16).toUpperCase().match(/.{4}/g)!.join('-');
}

export function publicKeyBytes(spkiB64: string): Uint8Array<ArrayBuffer> {
  const bytes = b64Bytes(spkiB64);
  if (!bytes) throw new Error('BAD_PUBLIC_KEY');
  return bytes;
}
