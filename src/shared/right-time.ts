import { localArea, storageSet, storedRecord } from './storage';

/** By how many milliseconds the account server's clock is ahead of this device's; below 0 when it is behind. */
export const KEY_CLOCK_GAP = 'quorvalen_clock_gap';

declare module './storage' {
  interface StoredRecords {
    [KEY_CLOCK_GAP]: number;
  }
}

/** The server tells whole seconds, and its answer has been on the way. */
const EXACT_TO_MS = 3000;

/** No secure connection comes about between clocks that are further apart: the server itself says something silly. */
const LONGEST_GAP_MS = 400 * 24 * 60 * 60_000;

/**
 * So far the account server's own clock may be ahead, and this device's be right after all. Less than an hour: by that a
 * device is behind whose owner has changed to summer time by hand.
 */
const DOUBTFUL_GAP_MS = 30 * 60_000;

let gap = 0;

/** The time as the account server last had it: the portal refuses a document of the future, and clocks are wrong. */
export function rightTime(): number {
  return Date.now() + gap;
}

/**
 * The time for the date of a new document: of two clocks that are minutes apart the earlier one, since the portal takes
 * what is dated a little early, and refuses what is yet to come.
 */
export function timeOfIssue(): number {
  return gap > 0 && gap < DOUBTFUL_GAP_MS ? Date.now() : rightTime();
}

export function isClockWrong(): boolean {
  return gap !== 0;
}

export function useClockGap(ms = 0): void {
  gap = ms;
}

export async function readClockGap(): Promise<void> {
  useClockGap(await storedRecord(KEY_CLOCK_GAP));
}

/** Learns from the `Date` of an answer that was asked for at this time. */
export async function learnTime(date: string | null, askedAt: number): Promise<void> {
  const now = Date.now();
  const told = Date.parse(date ?? '') - now;
  // A slow answer tells an earlier time.
  if (!(Math.abs(told) < LONGEST_GAP_MS) || Math.abs(now - askedAt) > EXACT_TO_MS) return;
  await readClockGap();
  if (Math.abs(told - gap) <= EXACT_TO_MS) return;
  useClockGap(Math.abs(told) <= EXACT_TO_MS ? 0 : told);
  await storageSet(localArea(), { [KEY_CLOCK_GAP]: gap });
}
