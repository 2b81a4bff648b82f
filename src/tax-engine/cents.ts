/** Figures from records and forms; what is not a finite number counts as 0. */
export function numeric(value: unknown): number {
  const number = Number(value);
  return Number.isFinite(number) ? number : 0;
}

/** Pounds at whole piastres, halves going up (-0.125 gives -0.12). Never -0, which files would spell out. */
export function r2(value: unknown): number {
  return Math.round(numeric(value) * 100) / 100 || 0;
}

/** A rate in percent of an amount. Divided only after rounding: 1 % of 100.50 is half a piastre, and goes up. */
export function percentOf(amount: unknown, rate: unknown): number {
  return Math.round(numeric(amount) * numeric(rate)) / 100 || 0;
}

/** As many decimals as a tax document carries. */
export function r5(value: unknown): number {
  return Math.round(numeric(value) * 1e5) / 1e5 || 0;
}

/** Pounds at four decimals, for figures that are still multiplied by an exchange rate. */
export function r4(value: unknown): number {
  return Math.round(numeric(value) * 10_000) / 10_000 || 0;
}
