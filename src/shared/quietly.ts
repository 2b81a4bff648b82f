/** Starts a step whose outcome nobody waits for; its failure never stops what follows. */
export function quietly(step: () => unknown): void {
  const outcome = async () => step();
  outcome().catch(() => undefined);
}
