import type { Work } from '../../accounting/view/work';
import { openCompanyOfLogin } from '../../accounting/view/workspace';
import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { counted, PERIODS } from '../../shared/arabic-count';
import { platform } from '../../shared/platform';
import { quietly } from '../../shared/quietly';
import { CORE_TAX_PORTAL, SAP_ORIGIN_PATTERN } from '../../shared/settings';
import { send } from '../../shared/view/send';
import type { SapSyncFailure } from '../messages';
import { syncFailureText } from '../sync/failure-texts';
import { refreshConnection, showGuide } from './connection';
import { latestProgress, sayFailed } from './sync-progress';

/** Whether the owner lets the extension read the application; the browser asks him the first time. */
export async function ensureSapOriginPermission(): Promise<boolean> {
  const origins = [SAP_ORIGIN_PATTERN];
  if (await platform.permissions.contains({ origins }).catch(() => false)) return true;
  return platform.permissions.request({ origins }).catch(() => false);
}

/** Reads the company's position anew. The answer only comes when all is read; the progress tells how far it is. */
export async function startSync(work: Work): Promise<void> {
  if (latestProgress()?.running) return;
  if (!(await ensureSapOriginPermission())) {
    const { host } = new URL(CORE_TAX_PORTAL.origin);
    sayFailed(`تحتاج الموافقة على صلاحية القراءة الآمنة لنطاق ${host} لبدء التحديث من ساب.`);
    return;
  }
  const { rin } = work.books.company;
  const answer = await send('sap-sync-run', { taxRin: rin, force: false });
  await refreshConnection();
  if (!answer?.ok) {
    const failure: SapSyncFailure = answer ?? { ok: false, error: 'SAP_SYNC_FAILED' };
    // A pause has told its own story.
    if (!failure.cancelled) sayFailed(syncFailureText(failure));
    if (failure.error === 'SAP_TAB_NOT_OPEN') showGuide();
    return;
  }
  await openCompanyOfLogin(answer.taxRin, rin);
  const closed = answer.reconciliation.closedTotal;
  quietly(() =>
    pageNeighbours.backup?.autoBackup(`بعد التحديث من ساب وإغلاق ${counted(closed, PERIODS)}`, 'action'),
  );
}
