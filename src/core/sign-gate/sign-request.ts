/** What the sign gate takes: digests in the order in which their signatures are wanted. */
export interface SignRequest {
  digests: readonly string[];
  /** From the portal page: what each digest was made of, in the same order. */
  signables?: readonly { hash: string; data: string }[];
  /** From the extension's script on the portal page: its owner has just pressed the sign button for this request. */
  pressed?: boolean;
  /** From the runner: digests whose stored signature must be dropped and made anew. */
  dropSigned?: readonly string[];
}

/** The signing application takes as many. */
export const MAX_BATCH = 100;

/** The list in lower case, null when it is empty, too long or holds anything but SHA-256 digests. */
export function normalizeDigests(value: unknown): string[] | null {
  if (!Array.isArray(value) || value.length === 0 || value.length > MAX_BATCH) return null;
  const digests = digestsOf(value);
  return digests.length === value.length ? digests : null;
}

/** The SHA-256 digests of a list, without whatever else stands in it. */
export function digestsOf(value: unknown): string[] {
  if (!Array.isArray(value)) return [];
  const texts = value.map((entry) => (typeof entry === 'string' ? entry.trim().toLowerCase() : ''));
  return texts.filter((text) => /^[0-9a-f]{64}$/.test(text));
}
