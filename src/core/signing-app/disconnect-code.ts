export type DisconnectCode = 'HOST_NOT_INSTALLED' | 'HOST_FORBIDDEN' | 'HOST_DISCONNECTED';

/** Why a port to the signing application closed, read from the browser's own text. */
export function disconnectCode(text: string): DisconnectCode {
  if (/not found|not installed|no such/i.test(text)) return 'HOST_NOT_INSTALLED';
  return /forbidden/i.test(text) ? 'HOST_FORBIDDEN' : 'HOST_DISCONNECTED';
}
