/** The window messages between the page hook and the bridge, which run in two worlds of the same page. */

/** The id of the portal's own sign button. */
export const SIGN_BUTTON = 'ITIDA-OPEN-CERT-STORE-BTN';

export interface Signable {
  /** The digest of `data`; both are base64. */
  hash: string;
  data: string;
}

export interface SignatureRequest {
  source: 'quorvalen-sign';
  /** One for each document, in the order in which the signatures are wanted. */
  digests: string[];
  signables: Signable[];
  idempotency_key: string;
}

/** A press that led to no request, or whose signatures the page could not take. */
export interface Unsigned {
  source: 'quorvalen-unsigned';
  error: string;
}

export interface SignatureAnswer {
  source: 'quorvalen-signature';
  /** Those of the request: several may be under way at once. */
  digests: readonly unknown[];
  signatures: readonly unknown[];
  idempotency_key: string;
  error: string;
  halted: boolean;
  tries_left: unknown;
}
