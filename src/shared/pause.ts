/**
 * Resolves after the given time; it never rejects and can't be cancelled.
 */
export function pause(milliseconds: number): Promise<void> {
  return new Promise((over) => setTimeout(over, milliseconds));
}
