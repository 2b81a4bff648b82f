import { KEY_LOCAL_QUEUE, UNDER_WAY } from '../../localfirst/queue/records';
import { fieldsOf, isFields, listOf, textOf } from '../../shared/records';
import { personOf } from '../../tax-engine/payroll';
import type { BackupPayload } from '../payload';

/** What a snapshot holds, told without any key. */
export interface SnapshotCounts {
  /** Of the archives and of those that the owner entered by hand. */
  docs: number;
  /** Of the device's own queue, and not on the portal yet; an older snapshot doesn't tell. */
  queued?: number;
  expenses: number;
  employees: number;
  companies: number;
  hasPortalCred: boolean;
  hasSapCred: boolean;
  keysCount: number;
  reason?: string;
  category?: string;
  rawBytes?: number;
  compressedBytes?: number;
  /** See `deviceOf`. */
  device?: string;
}

export function summarizePayloadCounts(payload: Partial<BackupPayload>): SnapshotCounts {
  const storage = fieldsOf(payload.storage);
  const queued = Object.values(fieldsOf(storage[KEY_LOCAL_QUEUE])).filter(isQueued).length;
  let [docs, expenses, employees, companies] = [0, 0, 0, 1];
  for (const [key, value] of Object.entries(storage)) {
    if (key.startsWith('quorvalen_archive_')) docs += listOf(fieldsOf(value).docs).length;
    else if (key.startsWith('quorvalen_manual_docs_')) docs += listOf(value).length;
    else if (key.startsWith('quorvalen_expenses_')) expenses += listOf(value).length;
    else if (key.startsWith('quorvalen_employees_')) employees += personsIn(listOf(value));
    else if (key === 'quorvalen_cpa_companies') companies = Math.max(1, listOf(value).length);
  }
  const { portalCred, sapCred, device } = payload;
  return {
    docs,
    queued,
    expenses,
    employees,
    companies,
    hasPortalCred: isLogin(portalCred),
    hasSapCred: isLogin(sapCred),
    keysCount: Object.keys(storage).length,
    ...(device && { device }),
  };
}

/** The device that made a snapshot; an older one doesn't tell. */
export function deviceOf({ counts }: { counts?: Partial<SnapshotCounts> }): string | undefined {
  return counts?.device || undefined;
}

/** Somebody whose pay was raised has several entries. */
function personsIn(entries: readonly unknown[]): number {
  return new Set(entries.map((entry) => personOf(fieldsOf(entry)) || entry)).size;
}

function isQueued(item: unknown): boolean {
  const { status = 'review' } = fieldsOf(item);
  return status === 'review' || (UNDER_WAY as readonly unknown[]).includes(status);
}

/** A saved login with all that it takes to log in. */
export function isLogin(login: unknown): boolean {
  if (!isFields(login)) return false;
  return Boolean((textOf(login.username) || textOf(login.email)) && textOf(login.password));
}
