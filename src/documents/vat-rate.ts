/** Percent. */
export const VAT_RATES = [14, 5, 0] as const;

/** Sources round a line's tax to piastres. */
const ROUNDED = 0.0101;

/** The rate by which a tax in pounds comes out of a net amount; null when there is none. */
export function vatRateOf(net: number, tax: number): number | null {
  const gap = (rate: number) => Math.abs((net * rate) / 100 - tax);
  const closest = VAT_RATES.reduce((best, rate) => (gap(rate) < gap(best) ? rate : best), VAT_RATES[0]);
  return gap(closest) <= ROUNDED ? closest : null;
}

/** Whether a tax and its subtype stand for goods or services without VAT. */
export function isUntaxed({ tax_type, tax_subtype }: { tax_type: string; tax_subtype: string }): boolean {
  return tax_type === 'T1' && /^V00[1-8]$/.test(tax_subtype);
}

/** The tax authority has a code of its own for the lower rate. */
export function vatSubtype(rate: number): string {
  return rate === 5 ? 'V010' : 'V009';
}
