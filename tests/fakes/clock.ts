import { vi } from 'vitest';

/**
 * A device's clock may be wrong, while portal and account server have the right one. All of them run here in
 * one place, so the time is changed with whoever's turn it is.
 */
let ahead = 0;
let answering = 0;

const shift = (ms: number) => {
  if (ms !== 0) vi.setSystemTime(Date.now() + ms);
};

/** From here on a device is at work whose clock is so far ahead. */
export function goByClock(ms: number): void {
  if (answering === 0) shift(ms - ahead);
  ahead = ms;
}

/** What a device asks of others. */
export async function atRightTime<T>(answer: () => Promise<T>): Promise<T> {
  if (answering++ === 0) shift(-ahead);
  try {
    return await answer();
  } finally {
    if (--answering === 0) shift(ahead);
  }
}
