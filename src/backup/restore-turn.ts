const LOCK = 'quorvalen-restore';

/** One restore at a time, whichever page asked for it. */
export function inRestoreTurn<T>(task: () => Promise<T>): Promise<T> {
  return navigator.locks.request(LOCK, task) as Promise<T>;
}

/** For what the owner didn't ask for: null, and nothing done, while another restore runs. */
export function unlessRestoring<T>(task: () => Promise<T>): Promise<T | null> {
  return navigator.locks.request(LOCK, { ifAvailable: true }, (lock) =>
    lock ? task() : null,
  ) as Promise<T | null>;
}

/** Only looks: whoever took the turn to find out would keep a restore from it. */
export async function isRestoring(): Promise<boolean> {
  const { held = [] } = await navigator.locks.query();
  return held.some(({ name }) => name === LOCK);
}
