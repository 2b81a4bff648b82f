/** Draws that are the same for the same seeds. */
export interface Chance {
  /** From 0 on, and below 1. */
  next(): number;
  /** Undefined of nothing. */
  of<const T>(choices: readonly T[]): T;
}

export function chanceOf(...seeds: readonly number[]): Chance {
  let state = seeds.reduce((mixed, seed) => Math.imul(mixed ^ seed, 0x9e3779b1) + 0x7f4a7c15, 0);
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
  return { next, of: (choices) => choices[Math.floor(next() * choices.length)]! };
}
