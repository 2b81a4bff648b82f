/** How many support threads wait for the owner, and the newest staff answer among them. */
export interface SupportSummary {
  awaiting_user: number;
  newest_staff_at: string | null;
  newest_thread_id: string | null;
  /** When it was stored. */
  at: number;
}

/** Thread id → time of the staff answer that the owner was told of, or saw without a notice. */
export type NotifiedMemory = Record<string, string>;

/** Asks the main page to open a thread. */
export interface SupportHandoff {
  id: string;
  at: number;
}

export const KEY_SUPPORT = 'quorvalen_support';
export const KEY_SUPPORT_NOTIFIED = 'quorvalen_support_notified';
export const KEY_SUPPORT_OPEN = 'quorvalen_support_open';
export const KEY_SUPPORT_NOTICE_SEEN = 'quorvalen_support_notice_seen';
export const KEY_FEEDBACK_HINT_SEEN = 'quorvalen_feedback_hint_seen';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_SUPPORT]: SupportSummary;
    [KEY_SUPPORT_NOTIFIED]: NotifiedMemory;
    [KEY_SUPPORT_OPEN]: SupportHandoff;
    /** Time of the newest staff answer that the owner has seen on the main page. */
    [KEY_SUPPORT_NOTICE_SEEN]: string;
    /** The owner knows the way to the support desk. */
    [KEY_FEEDBACK_HINT_SEEN]: true;
  }
}

/** Whether the value can be the id of a thread or of an attached file. */
export function isId(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9a-f]{32}$/.test(value);
}
