/** What the sign gate takes: digests in the order in which their signatures are wanted. */
export interface SignRequest {
  digests: readonly string[];
  /** From the portal page: what each digest was made of, in the same order. */
  signables?: readonly { hash: string; data: string }[];
  /** From the runner: digests whose stored signature must be dropped and made anew. */
  dropSigned?: readonly string[];
}
