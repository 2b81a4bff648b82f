import { KEY_PORTAL_ACTIVITY, type PortalActivity } from '../../archive/records';
import { ownPageMessages } from '../../core/message-table';
import { quietly } from '../../shared/quietly';
import { localArea, storageRemove, storageSet } from '../../shared/storage';

/** Tells every open page how far the work on the portal has come; the work never waits for it or fails with it. */
export function setPortalActivity(activity: Omit<PortalActivity, 'updatedAt'>): void {
  quietly(() => storageSet(localArea(), { [KEY_PORTAL_ACTIVITY]: { updatedAt: Date.now(), ...activity } }));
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

export const portalActivityMessages = ownPageMessages({
  async 'portal-activity-dismiss'() {
    await storageRemove(localArea(), [KEY_PORTAL_ACTIVITY]);
    return { ok: true };
  },
});
