/** Runs tasks strictly one after another; a failed task never blocks the next. */
export type Chain = <T>(task: () => T | Promise<T>) => Promise<T>;

/**
 * Every read-modify-write of a shared stored record runs as one task of that record's chain.
 * A task must not wait for another task of its own chain: it would wait for itself.
 */
export function chain(): Chain {
  let tail: Promise<unknown> = Promise.resolve();
  return (task) => {
    const outcome = tail.then(task);
    tail = outcome.catch(() => undefined);
    return outcome;
  };
}
