import { fromBase64, toBase64 } from '../../shared/bytes';
import type { Bytes } from './ciphers';

/** Base64 as it may stand in an address, without fill characters. */
export function b64urlEncode(bytes: Uint8Array): string {
  return toBase64(bytes).replace(/[+/=]/g, (character) => ({ '+': '-', '/': '_' })[character] ?? '');
}

/** A text that is none gives no bytes; what is opened with them then fails its authentication. */
export function b64urlDecode(text: string): Bytes {
  return fromBase64(text.replaceAll('-', '+').replaceAll('_', '/')) ?? new Uint8Array();
}
