import { type Fields, fieldsOf } from '../../shared/records';
import { digitsOf } from '../../shared/typed-figure';
import { numeric, r2 } from '../cents';
import { utcDate } from '../periods';
import { dateOf, trimmed } from '../reading';
import { natureCodeOfRate } from '../withholding/nature-codes';

export type ExpenseFrequency = 'once' | 'weekly' | 'monthly' | 'quarterly' | 'semiannual' | 'annual';
export type ExpenseEndMode = 'ongoing' | 'endDate' | 'occurrences';

/** What the owner changed for one month of an expense. */
export interface ExpenseMonthOverride {
  skipped?: boolean;
  /** A purchase of its amount: the same payment if this one is skipped, and another one if it isn't. */
  invoiceUuid?: string;
  paid?: boolean;
  actualAmount?: number;
}

/** An expense that never passes through the tax portal, paid once or again and again. */
export interface ExpenseDefinition {
  id: string;
  category: string;
  description: string;
  /** Pounds for each payment. */
  amount: number;
  startDate: string;
  date: string;
  frequency: ExpenseFrequency;
  endMode: ExpenseEndMode;
  endDate: string;
  occurrences: number;
  annualEscalationPct: number;
  /** Whether a payment belongs to its month, or to all the months that it covers. */
  recognitionMode: 'cash' | 'accrual';
  whtRate: number;
  whtNatureCode: string;
  supplierRin: string;
  supplierName: string;
  vatDeductible: boolean;
  vatAmount: number;
  paymentMethod: string;
  paidByDefault: boolean;
  /** By month key. */
  overrides: Record<string, ExpenseMonthOverride>;
}

/** An expense as a form or an older record holds it. */
export type ExpenseRecord = Partial<ExpenseDefinition>;

const FREQUENCIES: readonly unknown[] = ['once', 'weekly', 'monthly', 'quarterly', 'semiannual', 'annual'];
const END_MODES: readonly unknown[] = ['ongoing', 'endDate', 'occurrences'];

const RENT_NATURE_CODE = '11';

export function normalizeExpenseDef(record: ExpenseRecord): ExpenseDefinition {
  const given: Fields = fieldsOf(record);
  const frequency = (FREQUENCIES.includes(given.frequency) ? given.frequency : 'once') as ExpenseFrequency;
  const startDate = dateOf(given.startDate) || dateOf(given.date) || utcDate();
  const endDate = dateOf(given.endDate);
  const category = trimmed(given.category) || 'other';
  const whtRate = Math.max(numeric(given.whtRate), 0);
  return {
    id: trimmed(given.id) || `exp-${Date.now()}-${Math.random().toString(36).slice(2, 6)}`,
    category,
    description: trimmed(given.description) || 'مصروف',
    amount: Math.max(r2(given.amount), 0),
    startDate,
    date: startDate,
    frequency,
    endMode: endModeOf(given.endMode, frequency, endDate),
    endDate,
    occurrences: Math.max(Math.floor(numeric(given.occurrences) || (frequency === 'once' ? 1 : 12)), 1),
    annualEscalationPct: Math.min(Math.max(numeric(given.annualEscalationPct), 0), 200),
    recognitionMode: given.recognitionMode === 'accrual' ? 'accrual' : 'cash',
    whtRate,
    whtNatureCode:
      trimmed(given.whtNatureCode) || (category === 'rent' ? RENT_NATURE_CODE : natureCodeOfRate(whtRate)),
    supplierRin: digitsOf(given.supplierRin),
    supplierName: trimmed(given.supplierName),
    vatDeductible: Boolean(given.vatDeductible),
    vatAmount: Math.max(r2(given.vatAmount), 0),
    paymentMethod: trimmed(given.paymentMethod) || 'cash',
    paidByDefault: given.paidByDefault !== false,
    overrides: fieldsOf(given.overrides) as Record<string, ExpenseMonthOverride>,
  };
}

function endModeOf(given: unknown, frequency: ExpenseFrequency, endDate: string): ExpenseEndMode {
  if (END_MODES.includes(given)) return given as ExpenseEndMode;
  if (frequency === 'once') return 'occurrences';
  return endDate ? 'endDate' : 'ongoing';
}
