/** What the owner asks of the work on the tax portal that the pages show. */

declare module '../shared/messages' {
  interface Messages {
    /** Replies what the resumed sync came to, or `skipped` when there was none to resume. */
    'archive-resume-if-needed': { reply: unknown };
    'portal-activity-dismiss': { reply: { ok: true } | Failure };
    'portal-archive-cancel': { reply: { ok: true } | Failure };
  }
}

export {};
