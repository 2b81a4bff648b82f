import type { AccountRecord } from '../core/account/account-record';

/** Whose invoices, connections and keys a record on this device is. */
export interface Company {
  id: string;
  /** The account's e-mail, which stands in for the id while the account server has told none. */
  formerId: string;
}

export function companyOf(account: AccountRecord | undefined): Company {
  const { company_id = '', email = '' } = account ?? {};
  return { id: company_id || email || 'local', formerId: email };
}

/** Also while only one of the two knows the company's id. */
export function isSameCompany(one: Company, other: Company): boolean {
  return one.id === other.id || one.id === other.formerId || one.formerId === other.id;
}

/** A record that names no company belongs to the first one that meets it. */
export function belongsTo({ company_id }: { company_id?: string }, { id, formerId }: Company): boolean {
  return !company_id || company_id === id || company_id === formerId;
}

/**
 * The name of a company's record in a map that several companies share: the plain one, unless another
 * company has it.
 */
export function nameFor(
  records: Readonly<Record<string, { company_id?: string }>>,
  name: string,
  company: Company,
): string {
  const holder = Object.hasOwn(records, name) ? records[name] : undefined;
  return !holder || belongsTo(holder, company) ? name : `${name}@${company.id}`;
}
