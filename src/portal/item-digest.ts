import { fromBase64, toHex } from '../shared/bytes';
import { fieldsOf, textOf } from '../shared/records';

/** Decodes either base64 alphabet, with or without padding; empty for anything else. */
export function b64ToHex(base64: unknown): string {
  if (typeof base64 !== 'string') return '';
  const digits = base64.trim().replaceAll('-', '+').replaceAll('_', '/').replace(/=+$/, '');
  const bytes = /^[A-Za-z0-9+/]+$/.test(digits) ? fromBase64(digits) : null;
  return bytes ? toHex(bytes) : '';
}

/** The SHA-256 digest of one item of the portal's list, in hexadecimal; empty when it names none. */
export function itemDigest(item: unknown): string {
  const { hash, digest } = fieldsOf(item);
  const hex = typeof hash === 'string' ? b64ToHex(hash) : textOf(digest).trim().toLowerCase();
  return /^[0-9a-f]{64}$/.test(hex) ? hex : '';
}
