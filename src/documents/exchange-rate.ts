/** Published (`eta-build.ts`); documents of the extension's own get their rate from their source or owner. */
export interface FxOptions {
  currency?: string;
  rate?: string | number | null;
  fxSource?: string;
  /** Answers the central bank's rate of a currency. */
  cbeLookup?: (currency: string) => string | number | null | undefined;
}

/** The exchange rate of a line as text; empty when none is known. */
export function resolveFxRate(options: FxOptions): string {
  const currency = (options.currency || 'EGP').toUpperCase();
  if (currency === 'EGP') return '1';
  const given = String(options.rate ?? '').trim();
  if (given || options.fxSource !== 'cbe') return given;
  return String(options.cbeLookup?.(currency) ?? '').trim();
}
