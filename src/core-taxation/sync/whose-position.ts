import { KEY_ACTIVE_COMPANY } from '../../company/records';
import { storedRecord } from '../../shared/storage';
import type { SapSnapshot } from '../position/snapshot';
import { positionRecord } from './store-position';

/** The company that is open in the books. */
export async function companyOnShow(asked: string): Promise<string> {
  return asked || (await storedRecord(KEY_ACTIVE_COMPANY)) || 'default';
}

/**
 * The company whose login was read. Where the portal didn't tell its number, the open one is taken only when
 * nothing speaks against it: another company's books must not be written over.
 */
export async function companyOf({ taxpayer, staleParts = {} }: SapSnapshot, asked: string): Promise<string> {
  if (taxpayer.tin.length === 9) return taxpayer.tin;
  const open = await companyOnShow(asked);
  const digits = open.replace(/\D/g, '');
  const taxId = digits.length === 9 ? digits : open;
  const known = (await positionRecord(taxId).read())?.taxpayer.accountId;
  const mayTellLater = 'TINSet' in staleParts || 'TaxpayerProfile' in staleParts;
  if (known ? known !== taxpayer.accountId : mayTellLater) throw new Error('SAP_TAXPAYER_UNKNOWN');
  return taxId;
}
