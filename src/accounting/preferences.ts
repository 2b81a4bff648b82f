import { fieldsOf } from '../shared/records';
import type { VatRhythms } from '../tax-engine/vat/vat-rhythm';

export const DEFAULT_CONSUMER_ADDRESS = 'القاهرة - مصر';

/** How a company's figures are worked out and shown. */
export interface AccountingPrefs extends VatRhythms {
  hasEmployees: boolean;
  /** One of the four annual returns: corp_106, corp_102, natural_105, natural_101. */
  entityType: string;
  /** Nobody and nothing tells what kind of taxpayer this is. Never stored. */
  isEntityAssumed?: true;
  /** books, gross_margin_307 or prof_10pct_510; the core-taxation portal may name others, which count as books. */
  profitMethod: string;
  grossProfitRatePct: number;
  showEmptyMonths: boolean;
  /** Stands in for the address of a consumer who gave none. */
  defaultB2cAddress: string;
  openingVatCredit: number;
  /** Losses of earlier years, by the year whose return they lower. */
  carriedLosses: Record<string, number>;
  /** Such a loss as older versions stored it: its owner has yet to say which return it lowers. */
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
  carriedLosses: {},
  priorLoss: 0,
  fxRates: {},
};

/** Names that older versions stored. */
const ENTITY_TYPES: Record<string, string> = { corp: 'corp_106', sole: 'natural_101' };

/** What tells of a taxpayer's kind besides his settings. */
interface KnownKind {
  /** Named by a filed return or a registration on the core-taxation portal. */
  proven?: string;
  /** The company was added as one. */
  added?: string;
}

export function prefsOf(stored: unknown, { proven, added }: KnownKind = {}): AccountingPrefs {
  const prefs = { ...DEFAULTS, ...(fieldsOf(stored) as Partial<AccountingPrefs>) };
  const chosen = ENTITY_TYPES[prefs.entityType] ?? prefs.entityType;
  if (prefs.userLockedFields?.entityType) return { ...prefs, entityType: chosen };
  // Earlier versions stored the default, too.
  const learnt = chosen === DEFAULTS.entityType ? '' : chosen;
  const known = proven || learnt || added;
  return { ...prefs, ...(known ? { entityType: known } : { entityType: chosen, isEntityAssumed: true }) };
}
