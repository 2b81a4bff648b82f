import { r2 } from './cents';

/** The bands of Law 7/2024: up to this much a year, the rate on the part within the band. */
const BANDS = [
  { upTo: 40_000, rate: 0 },
  { upTo: 55_000, rate: 0.1 },
  { upTo: 70_000, rate: 0.15 },
  { upTo: 200_000, rate: 0.2 },
  { upTo: 400_000, rate: 0.225 },
  { upTo: 1_200_000, rate: 0.25 },
  { upTo: Number.POSITIVE_INFINITY, rate: 0.275 },
] as const;

/** An income above each of these loses one more of the lowest bands; the next one then begins at the first pound. */
const BAND_LIMITS = [600_000, 700_000, 800_000, 900_000, 1_200_000];

/** A person's income tax on a year's taxable salary or profit. */
export function personalIncomeTax(taxableAnnual: unknown): number {
  // A fraction of a piastre, left by a division, must not cost anybody a band.
  const taxable = r2(taxableAnnual);
  const lost = BAND_LIMITS.filter((limit) => taxable > limit).length;
  let tax = 0;
  let from = 0;
  for (const { upTo, rate } of BANDS.slice(lost)) {
    if (taxable <= from) break;
    tax += (Math.min(taxable, upTo) - from) * rate;
    from = upTo;
  }
  return r2(tax);
}
