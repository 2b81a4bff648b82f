import type { Company } from '../../company/company';
import type { BackupPart } from '../../shared/backup-part';
import { fieldsOf } from '../../shared/records';
import { loadItems } from '../queue/store';
import { type CompanyKeyRecord, KEY_LOCAL_CDK, portableKey, restoreKey } from './company-key';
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
    for (const key of Object.values(keys))
      await restoreKey(fieldsOf(key), fieldsOf(secrets) as Record<string, ConnectorSecret>, hasNoInvoices);
  },
};

const hasNoInvoices = async (company: Company) => (await loadItems(company)).items.size === 0;
