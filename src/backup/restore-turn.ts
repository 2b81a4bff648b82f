const LOCK = 'quorvalen-restore';

/** One restore at a time, whichever page asked for it. */
export function inRestoreTurn<T>(task: () => Promise<T>): Promise<T> {
  return navigator.locks.request(LOCK, task) as Promise<T>;
}

/** Only looks: whoever took the turn to find out would keep a restore from it. */
export async function isRestoring(): Promise<boolean> {
  const { held = [] } = await navigator.locks.query();
  return held.some(({ name }) => name === LOCK);
}
