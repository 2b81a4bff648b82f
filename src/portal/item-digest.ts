import { b64Bytes, toHex } from '../shared/bytes';
import { fieldsOf, textOf } from '../shared/records';

/** Empty for what is no base64. */
export function b64ToHex(base64: unknown): string {
  const bytes = b64Bytes(textOf(base64));
  return bytes ? toHex(bytes) : '';
}

/** The SHA-256 digest of one item of the portal's list, in hexadecimal; empty when it names none. */
export function itemDigest(item: unknown): string {
  const { hash, digest } = fieldsOf(item);
  const hex = typeof hash === 'string' ? b64ToHex(hash) : textOf(digest).trim().toLowerCase();
  return /^[0-9a-f]{64}$/.test(hex) ? hex : '';
}
