import { failReply, type Refusal } from './sign-reply';

/** Why signing stopped. */
export interface HaltCause {
  /** A PIN failure, `HOST_OUTCOME_UNKNOWN`, or the code of the application's own halt. */
  code: string;
  /** Null when nobody told. */
  tries_left: number | null;
  /** The token refused the saved PIN, and the application has deleted it. */
  pin_forgotten?: true;
}

/** While this record is stored nothing signs; only the owner's clearing removes it. */
export interface HaltRecord extends HaltCause {
  at: number;
}

export const KEY_HALTED = 'quorvalen_halted';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_HALTED]: HaltRecord;
  }
}

export function haltedReply(halt: HaltCause): Refusal {
  return failReply('HALTED', {
    halted: true,
    halt_code: halt.code,
    tries_left: halt.tries_left ?? null,
    pin_forgotten: halt.pin_forgotten === true,
  });
}
