import { readParts } from './collect';
import { isMeaningfulPayload } from './meaningful';

/** Whether this device holds the owner's data, without reading his documents. */
export async function hasOwnData(): Promise<boolean> {
  const { records, lasting, logins } = await readParts();
  const storage = Object.assign({}, ...records.values());
  return lasting.length > 0 || logins.some(Boolean) || isMeaningfulPayload({ storage });
}
