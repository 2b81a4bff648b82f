import { chain } from '../shared/chain';
import { localArea, storageSet, storedRecord } from '../shared/storage';
import { belongsTo, type Company } from './company';

/**
 * For which account's company invoices were entered under a tax number: after a change of account the portal
 * may still be logged in as the company before.
 */
const KEY_TAX_NUMBERS = 'quorvalen_tax_number_companies';

interface NumberOwner {
  company_id: string;
  /** Another company that met the number, until the owner says that it is that one's. */
  asked?: string;
}

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_TAX_NUMBERS]: Readonly<Record<string, NumberOwner>>;
  }
}

const inTurn = chain();

/** Whether invoices of the company may be entered under the number; from then on it is the company's. */
export function claimTaxNumber(taxNumber: string, company: Company): Promise<boolean> {
  return inTurn(async () => {
    const numbers = (await storedRecord(KEY_TAX_NUMBERS)) ?? {};
    const owner = numbers[taxNumber];
    const isOwn = !owner || belongsTo(owner, company);
    const next: NumberOwner = isOwn ? { company_id: company.id } : { ...owner, asked: company.id };
    if (owner?.company_id !== next.company_id || owner.asked !== next.asked)
      await storageSet(localArea(), { [KEY_TAX_NUMBERS]: { ...numbers, [taxNumber]: next } });
    return isOwn;
  });
}

/** The owner says that the numbers over which a run of this company stopped are its own. */
export function confirmTaxNumbers(company: Company): Promise<void> {
  return inTurn(async () => {
    const numbers = Object.entries((await storedRecord(KEY_TAX_NUMBERS)) ?? {});
    const confirmed = numbers.map(([number, owner]) => [
      number,
      owner.asked && belongsTo({ company_id: owner.asked }, company) ? { company_id: company.id } : owner,
    ]);
    await storageSet(localArea(), { [KEY_TAX_NUMBERS]: Object.fromEntries(confirmed) });
  });
}
