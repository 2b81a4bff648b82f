/** Steps that follow one another closely are written together. */
const PAUSE_MS = 200;
/** Between two writes passes at least this many times what the last one took. */
const REST = 8;

/**
 * When to write a long queue whole, with the table that the pages show: soon after its changes, but
 * seldom enough that the invoices' own steps are not held up.
 */
export function catchUp(write: () => Promise<unknown>) {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let restUntil = 0;
  return {
    wrote(startedAt: number) {
      clearTimeout(waiting);
      waiting = undefined;
      restUntil = Date.now() + REST * (Date.now() - startedAt);
    },
    soon() {
      // The next write after a failed one has all that it lacked.
      waiting ??= setTimeout(
        () => {
          waiting = undefined;
          write().catch(() => undefined);
        },
        Math.max(PAUSE_MS, restUntil - Date.now()),
      );
    },
  };
}
