import type { HeldClaim } from './records';
import { RUN_TEXT, type RunTextCode } from './run-text';

export type StopKind =
  'wait_login' | 'wait_pin' | 'wait_token' | 'wait_update' | 'blocked' | 'halted' | 'error';

/** Thrown where a run cannot go on; the run cycle turns it into the run's phase, texts and clocks. */
export class RunStop extends Error {
  constructor(
    readonly kind: StopKind,
    readonly code: string,
    readonly text: string,
    /** Claims that the next run renews in place of new ones. */
    readonly held: readonly HeldClaim[] = [],
  ) {
    super(code);
  }
}

/** A stop with the text that its code has. */
export function stopRun(kind: StopKind, code: RunTextCode, held: readonly HeldClaim[] = []): RunStop {
  return new RunStop(kind, code, RUN_TEXT[code], held);
}

/** For steps whose stop does not end the run: a later one tries again. */
export function ignoreStop(failure: unknown): undefined {
  if (!(failure instanceof RunStop)) throw failure;
}
