import { KEY_PORTAL_ACTIVITY, type PortalActivity } from '../../portal/tasks/activity-record';
import { chain } from '../../shared/chain';
import { localArea, storageSet } from '../../shared/storage';
import { type ArchiveSyncProgress, KEY_ARCHIVE_SYNC_PROGRESS } from '../records';

const STEPS = ['جلسة البوابة', 'المبيعات والمشتريات', 'الإيصالات', 'منع التكرار والإغلاق'];

/** The last thing told must be the last thing stored. */
const inTurn = chain();

/** Tells the pages how far the sync has come. Never rejects: the sync goes on without being seen. */
export function setArchiveSyncProgress(progress: Omit<ArchiveSyncProgress, 'updatedAt'>): Promise<void> {
  const updatedAt = Date.now();
  const { running, error, step = 1, percent = 0, detail = '', closedTempTab } = progress;
  const { fromDate = '', toDate = '', taxRin = '' } = progress;
  const mayHelp = !running && error !== undefined && error !== 'MAINTENANCE_MODE';
  const activity: PortalActivity = {
    action: 'archive-sync',
    title: 'سحب الفواتير السابقة من بوابة الفاتورة الإلكترونية',
    running,
    cancellable: running,
    step,
    totalSteps: STEPS.length,
    steps: STEPS,
    percent,
    detail,
    tone: error ? 'bad' : running ? 'active' : 'ok',
    closedTempTab,
    again: mayHelp ? { fromDate, toDate, taxRin } : undefined,
    updatedAt,
  };
  const records = {
    [KEY_ARCHIVE_SYNC_PROGRESS]: { ...progress, updatedAt },
    [KEY_PORTAL_ACTIVITY]: activity,
  };
  return inTurn(() => storageSet(localArea(), records).catch(() => undefined));
}
