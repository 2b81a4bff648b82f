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

export async function isRestoring(): Promise<boolean> {
  return (await unlessRestoring(async () => true)) === null;
}
