export interface LedgerCurrency {
  code: string;
  label: string;
  /** Pounds for one unit, until the owner enters a rate. */
  defaultRate: number;
}

/** The currencies that the ledger offers; a document may carry any other code. */
export const CURRENCIES_EG: readonly LedgerCurrency[] = [
  { code: 'EGP', label: 'جنيه مصري (EGP)', defaultRate: 1 },
  { code: 'USD', label: 'دولار أمريكي (USD)', defaultRate: 50 },
  { code: 'EUR', label: 'يورو (EUR)', defaultRate: 54 },
  { code: 'GBP', label: 'جنيه إسترليني (GBP)', defaultRate: 63 },
  { code: 'SAR', label: 'ريال سعودي (SAR)', defaultRate: 13.3 },
  { code: 'AED', label: 'درهم إماراتي (AED)', defaultRate: 13.6 },
  { code: 'KWD', label: 'دينار كويتي (KWD)', defaultRate: 162 },
];
