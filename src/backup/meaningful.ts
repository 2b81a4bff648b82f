import { fieldsOf, isFields, listOf, textOf } from '../shared/records';
import { summarizePayloadCounts } from './envelope/counts';
import { partOf } from './parts';
import type { BackupPayload } from './payload';

/** Whether a payload holds the owner's data, rather than what every fresh install stores by itself. */
export function isMeaningfulPayload(payload: Partial<BackupPayload>): boolean {
  const { docs, expenses, employees, hasPortalCred, hasSapCred } = summarizePayloadCounts(payload);
  if (docs + expenses + employees > 0 || hasPortalCred || hasSapCred) return true;
  return Object.entries(fieldsOf(payload.storage)).some(
    ([key, value]) => !partOf(key)?.isIncidental?.(key) && !isEmpty(key, value),
  );
}

function isEmpty(key: string, value: unknown): boolean {
  if (value === null || value === undefined || value === '' || value === false) return true;
  if (Array.isArray(value))
    return value.length === 0 || (key === 'quorvalen_cpa_companies' && isUnnamed(value));
  if (!isFields(value)) return false;
  // The head of an archive without documents.
  return Object.keys(value).length === 0 || ('docs' in value && listOf(value.docs).length === 0);
}

/** The list that the books begin with. */
function isUnnamed(companies: readonly unknown[]): boolean {
  const { rin, name } = fieldsOf(companies[0]);
  return companies.length === 1 && !rin && ['', 'الشركة الرئيسية'].includes(textOf(name));
}
