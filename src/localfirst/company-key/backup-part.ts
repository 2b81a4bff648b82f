import { belongsTo, type Company, companyOf } from '../../company/company';
import { linkedCompany } from '../../company/linked-company';
import { KEY_ACCOUNT } from '../../core/account/account-record';
import { refreshAccount } from '../../core/account/check-in';
import { deviceQueueInUse } from '../../queue/chosen-queue';
import type { BackupPart } from '../../shared/backup-part';
import { fieldsOf } from '../../shared/records';
import { storedRecord } from '../../shared/storage';
import { loadItems } from '../queue/store';
import {
  type CompanyKey,
  type CompanyKeyRecord,
  KEY_LOCAL_CDK,
  portableKey,
  restoreKey,
} from './company-key';
import { isCompanysKey } from './company-mark';
import { type ConnectorSecret, KEY_CONNECT_SECRETS } from './secrets-record';

const isKey = (name: string) => name === KEY_LOCAL_CDK || name.startsWith(`${KEY_LOCAL_CDK}_`);

/**
 * The companies' keys with the credentials of connected systems, which they encrypt. With its key, a new
 * computer is one of the company's devices: no other enters the same invoice.
 */
export const companyKeyPart: BackupPart = {
  covers: (key) => isKey(key) || key === KEY_CONNECT_SECRETS,
  isIncidental: isKey,
  async take(stored) {
    const taken = Object.entries(stored).map(async ([name, record]) => [
      name,
      isKey(name) ? await portableKey(record as CompanyKeyRecord) : record,
    ]);
    return Object.fromEntries((await Promise.all(taken)).filter(([, record]) => record));
  },
  async putBack({ [KEY_CONNECT_SECRETS]: secrets, ...keys }) {
    const linked = await knownCompany();
    for (const key of Object.values(keys).map((record) => fieldsOf(record) as CompanyKeyRecord)) {
      const company = belongsTo(key, linked) ? linked : { id: key.company_id!, formerId: '' };
      await restoreKey(company, key, fieldsOf(secrets) as Record<string, ConnectorSecret>, yields(company));
    }
    // The names of all fences hang on the key.
    await deviceQueueInUse()?.refresh();
  },
};

/** A link that was just made has no company yet, and this device's key would stand under the e-mail. */
async function knownCompany(): Promise<Company> {
  const account = await storedRecord(KEY_ACCOUNT);
  if (account?.company_id !== undefined) return companyOf(account);
  await refreshAccount().catch(() => undefined);
  return linkedCompany();
}

/**
 * The key that the company's devices share stays, whatever an older snapshot brings; while nobody can tell, one of a
 * later generation does. Any other names no fence while there are no invoices here, and later gives way to the shared.
 */
const yields = (company: Company) => async (own: CompanyKey, given: CompanyKey) => {
  if ((await isCompanysKey(company, own)) ?? own.epoch > given.epoch) return false;
  return (await loadItems(company)).items.size === 0 || (await isCompanysKey(company, given)) === true;
};
