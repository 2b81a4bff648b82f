import { SCALE, type Scaled } from './money';

const HUNDRED_PERCENT = 100n * SCALE;

/** The quotient by an even divisor, an exact half going away from zero. */
export function divRound(n: bigint, d: bigint): bigint {
  return n < 0n ? -((-n + d / 2n) / d) : (n + d / 2n) / d;
}

/** The product, rounded once. */
export function mul(a: Scaled, b: Scaled): Scaled {
  return divRound(a * b, SCALE);
}

/** `rate` percent of the base, rounded once. */
export function percent(base: Scaled, rate: Scaled): Scaled {
  return divRound(base * rate, HUNDRED_PERCENT);
}

/** Whether an unrounded product, which counts `unit` for each 0.00001, is within 0.01 of the amount. */
function close(exact: bigint, amount: Scaled, unit: bigint): boolean {
  const difference = exact - amount * unit;
  const tolerance = (SCALE / 100n) * unit;
  return difference <= tolerance && difference >= -tolerance;
}

/** Whether the amount is within 0.01 of the exact product. */
export function productClose(a: Scaled, b: Scaled, amount: Scaled): boolean {
  return close(a * b, amount, SCALE);
}

/** Whether the amount is within 0.01 of exactly `rate` percent of the base. */
export function percentClose(base: Scaled, rate: Scaled, amount: Scaled): boolean {
  return close(base * rate, amount, HUNDRED_PERCENT);
}
