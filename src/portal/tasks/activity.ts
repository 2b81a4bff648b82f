import { ownPageMessages } from '../../core/message-table';
import { quietly } from '../../shared/quietly';
import { localArea, storageRemove, storageSet, storedRecord } from '../../shared/storage';
import { KEY_PORTAL_ACTIVITY, type PortalActivity } from './activity-record';

/** Tells every open page how far the work on the portal has come; the work never waits for it or fails with it. */
function setPortalActivity(activity: Omit<PortalActivity, 'updatedAt'>): void {
  quietly(() => storageSet(localArea(), { [KEY_PORTAL_ACTIVITY]: { ...activity, updatedAt: Date.now() } }));
}

/** The progress of one piece of work in four steps. */
export function portalProgress(action: string, title: string, steps: readonly string[]) {
  const tell = (
    rest: Pick<PortalActivity, 'running' | 'step' | 'percent' | 'detail' | 'tone' | 'closedTempTab'>,
  ) => setPortalActivity({ action, title, steps, totalSteps: steps.length, ...rest });
  return {
    at: (step: number, percent: number, detail: string) =>
      tell({ running: true, step, percent, detail, tone: 'active' }),
    failed: (detail: string) => tell({ running: false, step: 1, percent: 0, detail, tone: 'bad' }),
    done: (detail: string, closedTempTab: boolean, tone: 'ok' | 'bad' = 'ok') =>
      tell({ running: false, step: steps.length, percent: 100, detail, tone, closedTempTab }),
  };
}

/**
 * To be called when the worker starts: what an earlier one was doing on the portal has ended with it, and
 * would show as running for ever.
 */
export async function noteCutOffActivity(): Promise<void> {
  const startedAt = Date.now();
  const activity = await storedRecord(KEY_PORTAL_ACTIVITY);
  if (!activity?.running || activity.updatedAt >= startedAt) return;
  setPortalActivity({ ...activity, running: false, tone: 'bad', detail: CUT_OFF });
}

const CUT_OFF = 'العملية وقفت لأن المتصفح قفل الإضافة في نصها. ابدأها من جديد عشان تكمل.';

export const portalActivityMessages = ownPageMessages({
  async 'portal-activity-dismiss'() {
    await storageRemove(localArea(), [KEY_PORTAL_ACTIVITY]);
    return { ok: true };
  },
});
