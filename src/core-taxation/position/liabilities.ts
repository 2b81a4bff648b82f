import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { utcDate } from '../../tax-engine/periods';
import { compareText, trimmed } from '../../tax-engine/reading';
import type { SapBundle } from './bundles';
import { lastMonthOf } from './periods';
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
  [/القيمة\s*المضافة|ق\.\s*م|vat/i, 'vat10'],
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
  return startOf(liabilities, 'annual') ?? '';
}

interface Registered {
  taxLiabilities: readonly SapTaxLiability[];
  bundles: readonly Pick<SapBundle, 'category'>[];
}

/** Whether the company's registrations ask for a tax's return of a period. */
export function asksForReturn(
  company: Registered,
  group: 'vat10' | 'wht41' | 'annual',
  periodKey: string,
): boolean {
  const { taxLiabilities } = company;
  const held = heldLiabilities(taxLiabilities).get(group);
  if (held ? held.isEnded : isFreeOf(group, company)) return false;
  return lastMonthOf(periodKey) >= (startOf(taxLiabilities, group) ?? companyStart(taxLiabilities));
}

/** Of a tax that no registration names. VAT's may bear a name that nobody knows here, and income tax is everybody's. */
function isFreeOf(group: string, { taxLiabilities, bundles }: Registered): boolean {
  if (group === 'wht41') return taxLiabilities.length > 0;
  const isNamed = taxLiabilities.length > 0 && taxLiabilities.every((known) => known.group !== 'other');
  return group === 'vat10' && isNamed && !bundles.some(({ category }) => category === group);
}

/** Of the earliest registration; empty when one has no date. */
function startOf(liabilities: readonly SapTaxLiability[], wanted: string): string | undefined {
  const starts = liabilities.filter(({ group }) => group === wanted).map(({ startDate }) => startDate);
  return starts.sort(compareText)[0]?.slice(0, 7);
}
