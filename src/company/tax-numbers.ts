import { chain } from '../shared/chain';
import { localArea, storageSet, storedRecord } from '../shared/storage';
import { belongsTo, type Company } from './company';

/**
 * Under which tax number the invoices of each account go out: an accountant's portal may be logged in as another
 * client, or as the company of another account.
 */
export const KEY_TAX_NUMBERS = 'quorvalen_tax_number_companies';

interface TaxNumber {
  /** Every account whose invoices were entered under it. */
  company_ids: readonly string[];
  /** Those of which that holds now. Older versions didn't tell. */
  present?: readonly string[];
  /** The taxpayer, as the portal calls him. */
  name?: string;
}
type TaxNumbers = Readonly<Record<string, TaxNumber>>;

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_TAX_NUMBERS]: TaxNumbers;
  }
}

const inTurn = chain();
const holds = (ids: readonly string[] = [], company: Company) =>
  ids.some((company_id) => belongsTo({ company_id }, company));

/** What is known of an account's numbers. */
export interface OwnNumbers {
  present?: string;
  /** All that it ever had. */
  all: string[];
  /** Numbers that only other accounts had. */
  others: string[];
}

/** Under which the account's invoices go out now, once any has. */
export function presentNumber(numbers: TaxNumbers = {}, company: Company): string | undefined {
  return Object.keys(numbers).find((taxNumber) => holds(numbers[taxNumber]!.present, company));
}

export async function numbersOf(company: Company): Promise<OwnNumbers> {
  const numbers = await taxNumbers();
  const named = (isMeant: (number: TaxNumber) => boolean) =>
    Object.entries(numbers).flatMap(([taxNumber, number]) => (isMeant(number) ? taxNumber : []));
  return {
    present: presentNumber(numbers, company),
    all: named(({ company_ids }) => holds(company_ids, company)),
    others: named(({ company_ids }) => company_ids.length > 0 && !holds(company_ids, company)),
  };
}

/** From here on the account's invoices go out under this number alone. Others may share it. */
export function sellUnder(taxNumber: string, company: Company): Promise<void> {
  return change((numbers) => {
    const { company_ids = [], present, ...known } = numbers[taxNumber] ?? {};
    if (holds(present, company)) return undefined;
    const without = (ids: readonly string[] = []) => ids.filter((id) => !holds([id], company));
    const others = Object.entries(numbers).map(([number, one]) => [
      number,
      { ...one, present: without(one.present) },
    ]);
    const ids = [...without(company_ids), company.id];
    const own = { ...known, company_ids: ids, present: [...without(present), company.id] };
    return { ...Object.fromEntries(others), [taxNumber]: own };
  });
}

export async function nameOfNumber(taxNumber: string): Promise<string> {
  return (await taxNumbers())[taxNumber]?.name ?? '';
}

export function nameNumber(taxNumber: string, name: string): Promise<void> {
  return change((numbers) => {
    const known = numbers[taxNumber];
    return known?.name === name
      ? undefined
      : { ...numbers, [taxNumber]: { company_ids: [], ...known, name } };
  });
}

const taxNumbers = async () => (await storedRecord(KEY_TAX_NUMBERS)) ?? {};

function change(next: (numbers: TaxNumbers) => TaxNumbers | undefined): Promise<void> {
  return inTurn(async () => {
    const changed = next(await taxNumbers());
    if (changed) await storageSet(localArea(), { [KEY_TAX_NUMBERS]: changed });
  });
}
