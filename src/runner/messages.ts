/** What the owner asks of the unattended run. */

declare module '../shared/messages' {
  interface Messages {
    /** Answered at once; the run itself shows in its record. */
    'run-now': { reply: { ok: true } };
    /** A run that waited for the owner's consent may start. */
    'consent-agreed': { reply: { ok: true } | Failure };
  }
}

export {};
