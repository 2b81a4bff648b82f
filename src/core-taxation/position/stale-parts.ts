import type { Read } from './collections';
import { isOutdated } from './reading-age';
import type { SapSnapshot } from './snapshot';

/** The parts without which no one can say that all is well. */
const NAMES: Partial<Record<Read, string>> = {
  ContractObjects: 'الأوعية الضريبية',
  FormBundles: 'الإقرارات',
  FilingObligations: 'الالتزامات',
  Invoices: 'المطالبات والمدفوعات',
  ContractAccounts: 'الأرصدة',
  AccountAlerts: 'التنبيهات',
  TRMNotificationSet: 'الإشعارات',
  Correspondences: 'الخطابات',
  TINSet: 'حالة الاشتراك',
};

/** What the last reading had to go without, as the owner knows it; of that, what an earlier one still tells. */
export function stalePartNames({ staleParts }: Pick<SapSnapshot, 'staleParts'>, isKnown = false): string[] {
  const reads = (Object.keys(staleParts) as Read[]).filter((read) => !isKnown || staleParts[read] !== 0);
  return reads.flatMap((read) => NAMES[read] ?? []);
}

/** Whether a part was never read, so that its figures are not 0 but unknown. */
export function isUnknown({ staleParts }: Pick<SapSnapshot, 'staleParts'>, read: Read): boolean {
  return staleParts[read] === 0;
}

/** Whether a return that isn't shown open is none: all that tells of returns was read, and not long ago. */
export function isSure(snapshot: Pick<SapSnapshot, 'staleParts' | 'syncedAt'>, now: Date): boolean {
  const told: readonly Read[] = ['FormBundles', 'FilingObligations', 'ContractObjects'];
  return !isOutdated(snapshot, now) && !told.some((read) => read in snapshot.staleParts);
}
