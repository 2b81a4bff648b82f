const MONEY = new Intl.NumberFormat('en-US', {
  minimumFractionDigits: 2,
  maximumFractionDigits: 2,
  signDisplay: 'negative',
});

/** Thousands grouped and two decimals; a half is rounded away from zero on the decimal digits, so 1.005 gives 1.01. */
export function moneyText(amount: number): string {
  return MONEY.format(amount);
}
