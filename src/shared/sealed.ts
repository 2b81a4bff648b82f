import { fromBase64, toBase64 } from './bytes';
import { fieldsOf } from './records';

/** Secrets that are stored encrypted, under a key whose bytes nobody can read (`device-keys.ts`). */
export interface Sealed {
  iv: string;
  ct: string;
}

const utf8 = new TextEncoder();
const algorithm = (iv: Uint8Array<ArrayBuffer>, label: string) => ({
  name: 'AES-GCM',
  iv,
  additionalData: utf8.encode(label),
});

export function makeSealingKey(): Promise<CryptoKey> {
  return crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
}

export async function seal(secret: object, key: CryptoKey, label: string): Promise<Sealed> {
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const text = utf8.encode(JSON.stringify(secret));
  const bytes = await crypto.subtle.encrypt(algorithm(iv, label), key, text);
  return { iv: toBase64(iv), ct: toBase64(new Uint8Array(bytes)) };
}

/** Null when it does not open: another key, another label, or a record that was changed. */
export async function unseal(sealed: Sealed, key: CryptoKey, label: string) {
  const [iv, ct] = [fromBase64(sealed.iv), fromBase64(sealed.ct)];
  if (!iv || !ct) return null;
  try {
    const bytes = await crypto.subtle.decrypt(algorithm(iv, label), key, ct);
    return fieldsOf(JSON.parse(new TextDecoder().decode(bytes)));
  } catch {
    return null;
  }
}
