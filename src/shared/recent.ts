/**
 * Whether a stored time lies within the span. One ahead of now comes from a clock that has been set
 * back: it must not hold for as long as that clock was ahead.
 */
export function isRecent(at: number, spanMs: number, now = Date.now()): boolean {
  return Math.abs(now - at) < spanMs;
}
