/** The sign gate's answer. The optional fields tell more of a refusal or a failure. */
export interface SignReply {
  ok: boolean;
  /** Empty on success. */
  error: string;
  /** One base64 CMS per requested digest, in the request's order. */
  signatures: string[];
  /** The one signature of a request with a single digest, else empty. */
  signature: string;
  cms?: string;
  digests?: readonly string[];
  digest?: string;
  signed?: false;
  /** Every signature came from the digest table. */
  replayed?: true;
  halted?: true;
  halt_code?: string;
  tries_left?: number | null;
  pin_forgotten?: boolean;
  host_class?: string;
  detail?: string;
  /** What the browser told of a lost answer. */
  cause?: string;
}

export type Refusal = SignReply & { ok: false };

/** Signatures by digest. */
export type Signatures = Readonly<Record<string, string>>;

export function signedReply(digests: readonly string[], signatures: Signatures): SignReply {
  const inOrder = digests.map((digest) => signatures[digest] ?? '');
  const only = inOrder.length === 1 ? inOrder[0]! : '';
  return {
    ok: true,
    error: '',
    signatures: inOrder,
    signature: only,
    cms: only,
    digests,
    digest: digests[0],
  };
}

export function failReply(error: string, more: Partial<SignReply> = {}): Refusal {
  return { error, signed: false, signature: '', signatures: [], ...more, ok: false };
}
