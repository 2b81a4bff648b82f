import { fieldsOf } from '../shared/records';

export const DEFAULT_CONSUMER_ADDRESS = 'القاهرة - مصر';

/** How a company's figures are worked out and shown. */
export interface AccountingPrefs {
  hasEmployees: boolean;
  /** One of the four annual returns: corp_106, corp_102, natural_105, natural_101. */
  entityType: string;
  /** books, gross_margin_307 or prof_10pct_510; the core-taxation portal may name others, which count as books. */
  profitMethod: string;
  grossProfitRatePct: number;
  vatFrequency: 'monthly' | 'quarterly';
  showEmptyMonths: boolean;
  /** Stands in for the address of a consumer who gave none. */
  defaultB2cAddress: string;
  openingVatCredit: number;
  priorLoss: number;
  /** The last exchange rate used, by currency. */
  fxRates: Record<string, number>;
  /** What the owner chose by hand, and the core-taxation portal therefore no longer changes. */
  userLockedFields?: Record<string, true>;
  sapActivityName?: string;
  sapTaxOffice?: string;
  sapCalibratedAt?: number;
  sapWhtActive?: boolean;
}

const DEFAULTS: AccountingPrefs = {
  hasEmployees: false,
  entityType: 'corp_106',
  profitMethod: 'books',
  grossProfitRatePct: 25,
  vatFrequency: 'monthly',
  showEmptyMonths: false,
  defaultB2cAddress: DEFAULT_CONSUMER_ADDRESS,
  openingVatCredit: 0,
  priorLoss: 0,
  fxRates: {},
};

/** Names that older versions stored. */
const ENTITY_TYPES: Record<string, string> = { corp: 'corp_106', sole: 'natural_101' };

/** A company is taxed as the kind that it was added as, until its settings name another. */
export function prefsOf(stored: unknown, kind?: string): AccountingPrefs {
  const prefs = {
    ...DEFAULTS,
    ...(kind && { entityType: kind }),
    ...(fieldsOf(stored) as Partial<AccountingPrefs>),
  };
  return { ...prefs, entityType: ENTITY_TYPES[prefs.entityType] ?? prefs.entityType };
}
