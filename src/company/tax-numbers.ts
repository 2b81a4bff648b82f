import { chain } from '../shared/chain';
import { localArea, storageSet, storedRecord } from '../shared/storage';
import { belongsTo, type Company } from './company';

/**
 * For which account's company invoices were entered under a tax number: after a change of account the portal
 * may still be logged in as the company before.
 */
const KEY_TAX_NUMBERS = 'quorvalen_tax_number_companies';

interface NumberOwners {
  company_ids: readonly string[];
  /** Another company that met the number, until the owner says that it is that one's, too. */
  asked?: string;
}

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_TAX_NUMBERS]: Readonly<Record<string, NumberOwners>>;
  }
}

const inTurn = chain();

/** Whether invoices of the company may be entered under the number. It becomes that of the first one that asks. */
export function claimTaxNumber(taxNumber: string, company: Company): Promise<boolean> {
  return inTurn(async () => {
    const numbers = (await storedRecord(KEY_TAX_NUMBERS)) ?? {};
    const known = numbers[taxNumber];
    const isOwn = !known || known.company_ids.some((company_id) => belongsTo({ company_id }, company));
    const next = known ? { ...known, asked: company.id } : { company_ids: [company.id] };
    if (!known || (!isOwn && known.asked !== company.id))
      await storageSet(localArea(), { [KEY_TAX_NUMBERS]: { ...numbers, [taxNumber]: next } });
    return isOwn;
  });
}

/** The owner says that the numbers over which a run of this company stopped are its own. */
export function confirmTaxNumbers(company: Company): Promise<void> {
  return inTurn(async () => {
    const numbers = Object.entries((await storedRecord(KEY_TAX_NUMBERS)) ?? {});
    const confirmed = numbers.map(([number, owners]) => {
      const { asked, company_ids } = owners;
      const isMeant = asked && belongsTo({ company_id: asked }, company);
      return [number, isMeant ? { company_ids: [...company_ids, company.id] } : owners];
    });
    await storageSet(localArea(), { [KEY_TAX_NUMBERS]: Object.fromEntries(confirmed) });
  });
}
