import { numeric, r2 } from './cents';

/** The bands of Law 7/2024: up to this much a year, the rate on the part within the band. */
const BANDS = [
  { upTo: 40_000, rate: 0 },
  { upTo: 55_000, rate: 0.1 },
  { upTo: 70_000, rate: 0.15 },
  { upTo: 200_000, rate: 0.2 },
  { upTo: 400_000, rate: 0.225 },
  { upTo: 1_200_000, rate: 0.25 },
] as const;

const HIGHEST_BAND_FROM = 1_200_000;
/** Above the bands, the first 400,000 bear 22.5 % and the next 800,000 bear 25 %, so the tax jumps there. */
const TAX_BELOW_HIGHEST_BAND = 290_000;
const HIGHEST_RATE = 0.275;

/** A person's income tax on a year's taxable salary or profit. */
export function personalIncomeTax(taxableAnnual: unknown): number {
  const taxable = Math.max(numeric(taxableAnnual), 0);
  if (taxable > HIGHEST_BAND_FROM)
    return r2(TAX_BELOW_HIGHEST_BAND + (taxable - HIGHEST_BAND_FROM) * HIGHEST_RATE);
  let tax = 0;
  let from = 0;
  for (const { upTo, rate } of BANDS) {
    if (taxable <= from) break;
    tax += (Math.min(taxable, upTo) - from) * rate;
    from = upTo;
  }
  return r2(tax);
}
