import { KEY_ACCOUNT } from '../core/account/account-record';
import { storedRecord } from '../shared/storage';
import { type Company, companyOf } from './company';

export async function linkedCompany(): Promise<Company> {
  return companyOf(await storedRecord(KEY_ACCOUNT));
}
