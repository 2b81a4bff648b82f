import { storedRecord } from '../../shared/storage';
import { type HaltRecord, KEY_HALTED } from './halt';
import type { Outcome } from './outcome';

/** A request's end as it is to be stored. */
export interface End extends Omit<Outcome, 'reply' | 'halt'> {
  digests: readonly string[];
  halt?: HaltRecord;
}

/**
 * The digests whose request this worker sent and whose end is not stored yet. No clock counts for them:
 * after a sleep their marks look old, while the signing application may still be at work.
 */
export const openDigests = new Set<string>();

/** Ends that could not be stored so far, the oldest first. They hold all the same. */
export const unstoredEnds: End[] = [];

/** Called by tasks of the gate chain. */
export async function currentHalt(): Promise<HaltRecord | undefined> {
  return unstoredEnds.findLast((end) => end.halt)?.halt ?? storedRecord(KEY_HALTED);
}
