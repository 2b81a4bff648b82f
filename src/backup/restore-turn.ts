const LOCK = 'quorvalen-restore';

/** One restore at a time, whichever page asked for it; null while another one runs. */
export function inRestoreTurn<T>(task: () => Promise<T>): Promise<T | null> {
  return navigator.locks.request(LOCK, { ifAvailable: true }, (lock) =>
    lock ? task() : null,
  ) as Promise<T | null>;
}

export async function isRestoring(): Promise<boolean> {
  return (await inRestoreTurn(async () => true)) === null;
}
