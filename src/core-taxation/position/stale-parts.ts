import type { Read } from './collections';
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

type Told = Pick<SapSnapshot, 'staleParts'>;

/** What the last reading had to go without, as the owner knows it; of that, what an earlier one still tells. */
export function stalePartNames({ staleParts = {} }: Told, isKnown = false): string[] {
  const reads = (Object.keys(staleParts) as Read[]).filter((read) => !isKnown || staleParts[read] !== 0);
  return reads.flatMap((read) => NAMES[read] ?? []);
}

/** Whether a part was never read, so that its figures are not 0 but unknown. */
export function isUnknown({ staleParts }: Told, read: Read): boolean {
  return staleParts?.[read] === 0;
}
