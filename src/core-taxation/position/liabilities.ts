import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { shiftYmStr, utcDate } from '../../tax-engine/periods';
import { compareText, trimmed } from '../../tax-engine/reading';
import type { SapBundle } from './bundles';
import { lastMonthOf, monthsOfPeriod } from './periods';
import { parseSapDate } from './values';

/** One tax that the company is registered for. */
export interface SapTaxLiability {
  contractObjectId: string;
  contractAccountId: string;
  description: string;
  group: string;
  startDate: string;
  endDate: string;
  isEnded: boolean;
  isActive: boolean;
}

const GROUPS: readonly (readonly [RegExp, string])[] = [
  [/القيمة\s*المضافة|ق\.\s*م|vat|value\s*added/i, 'vat10'],
  [/مرتبات|أجور|كسب\s*العمل|payroll|salar/i, 'payroll'],
  [/مستقطعة\s*من\s*المنبع|خصم\s*و(ال)?تحصيل|withhold|wht/i, 'wht41'],
  [/ضريبة\s*الدخل|دخل\s*الشركات|دخل\s*الأشخاص|income\s*tax/i, 'annual'],
  [/دمغة|stamp/i, 'stamp'],
  [/دفعات(\s+\S+)?\s*تحت\s*(ال)?حساب|advance/i, 'advance'],
  [/تنمية\s*الموارد|تنمية\s*محلية|development/i, 'dev_fee'],
];

/** The family of taxes that a description speaks of: `vat10`, `payroll`, `wht41`, … or `other`. */
export function mapLiabilityGroup(description: string): string {
  return GROUPS.find(([words]) => words.test(description))?.[1] ?? 'other';
}

/** The family that a return's category belongs to. */
export function liabilityGroupForCategory(category: string): string {
  return /^payroll_[mqa]$/.test(category) ? 'payroll' : category || 'other';
}

export function parseContractObjects(rows: unknown, now?: Date): SapTaxLiability[] {
  const today = utcDate(now);
  return listOf(rows).map((row) => liabilityFrom(fieldsOf(row), today));
}

function liabilityFrom(row: Fields, today: string): SapTaxLiability {
  const description = trimmed(row.Description);
  let startDate = '';
  let endDate = '';
  const { ContractObjectFacts: facts } = row;
  for (const fact of listOf(Array.isArray(facts) ? facts : fieldsOf(facts).results).map(fieldsOf)) {
    const kind = trimmed(fact.FactCategoryDescription) || trimmed(fact.FactTypeDescription);
    const day = parseSapDate(fact.Value);
    if (!day) continue;
    if (/بدء|بداية|start|from/i.test(kind)) startDate = day;
    else if (/نهاية|[إا]نتهاء|end|to/i.test(kind)) endDate = day;
  }
  return {
    contractObjectId: trimmed(row.ContractObjectID),
    contractAccountId: trimmed(row.ContractAccountID),
    description: description || 'التزام ضريبي',
    group: mapLiabilityGroup(description),
    startDate,
    endDate,
    ...stateOn(today, endDate),
  };
}

/** Whether a tax that ends on a day still goes on. */
export function stateOn(today: string, endDate: string): Pick<SapTaxLiability, 'isEnded' | 'isActive'> {
  const isEnded = endDate !== '' && endDate < today;
  return { isEnded, isActive: !isEnded };
}

type Term = Pick<SapTaxLiability, 'endDate' | 'isActive'>;

/** Of several registrations for one tax an active one counts, and of two alike the one that ends later. */
export function countsBefore(next: Term, held: Term | undefined): boolean {
  if (!held || next.isActive !== held.isActive) return !held || next.isActive;
  return next.endDate > held.endDate;
}

/** The registration that counts for each family of taxes; those of no known family have none. */
export function heldLiabilities(liabilities: readonly SapTaxLiability[]): Map<string, SapTaxLiability> {
  const held = new Map<string, SapTaxLiability>();
  for (const liability of liabilities)
    if (liability.group !== 'other' && countsBefore(liability, held.get(liability.group)))
      held.set(liability.group, liability);
  return held;
}

/** The month since which the company has paid income tax: other taxes may have begun later. Empty if unknown. */
export function companyStart(liabilities: readonly SapTaxLiability[]): string {
  const starts = liabilities.filter(({ group }) => group === 'annual').map(({ startDate }) => startDate);
  return starts.sort(compareText)[0]?.slice(0, 7) ?? '';
}

/** The taxes whose returns the books list. */
const BOOKED = ['vat10', 'wht41', 'annual'] as const;

export function isBooked(group: string): boolean {
  return BOOKED.some((known) => known === group);
}

interface Registered {
  taxLiabilities: readonly SapTaxLiability[];
  bundles: readonly Pick<SapBundle, 'category'>[];
}

/** Whether the company's registrations ask for a tax's return of a period. Who has no position may owe each. */
export function asksForReturn(
  position: Partial<Registered> | null,
  group: (typeof BOOKED)[number],
  periodKey: string,
): boolean {
  const { taxLiabilities = [], bundles = [] } = position ?? {};
  // Any of them may be VAT's then.
  const isAnyVat = group === 'vat10' && areNamesUnknown(taxLiabilities);
  const own = taxLiabilities.filter((known) => isAnyVat || known.group === group);
  if (own.length > 0) return own.some((registration) => holdsIn(periodKey, registration));
  // Income tax is everybody's, and who filed VAT returns pays it.
  const isFree =
    group === 'wht41' || (group === 'vat10' && !bundles.some(({ category }) => category === group));
  return !(isFree && taxLiabilities.length > 0) && lastMonthOf(periodKey) >= companyStart(taxLiabilities);
}

export function areNamesUnknown(liabilities: readonly SapTaxLiability[]): boolean {
  return liabilities.every(({ group }) => group === 'other');
}

function holdsIn(periodKey: string, { startDate, endDate }: SapTaxLiability): boolean {
  return startDate.slice(0, 7) <= lastMonthOf(periodKey) && !hasEndedBefore(periodKey, endDate);
}

/** A period in which a registration ends still asks for its return. */
function hasEndedBefore(periodKey: string, endDate: string): boolean {
  return endDate !== '' && endDate.slice(0, 7) < (monthsOfPeriod(periodKey)[0] ?? '');
}

/** Whether a period lies after the end of a tax that was registered anew later, or never again. */
export function isInterrupted(registrations: readonly SapTaxLiability[], periodKey: string): boolean {
  return (
    registrations.some(({ endDate }) => hasEndedBefore(periodKey, endDate)) &&
    !registrations.some((registration) => holdsIn(periodKey, registration))
  );
}

/** Whether returns of a tax that has ended are still asked for: after a year nobody is reminded any more. */
export function isRemembered(group: string, endDate: string, now: Date): boolean {
  return isBooked(group) && endDate.slice(0, 7) >= monthsAgo(12, now);
}

export function monthsAgo(months: number, now: Date): string {
  return shiftYmStr(utcDate(now).slice(0, 7), -months);
}
