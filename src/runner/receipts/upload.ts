import type { PortalResult } from '../../portal/calls/answers';
import { PORTAL_PATHS } from '../../portal/calls/paths';
import { portalExec } from '../../portal/calls/portal-call';
import { isLoginMissing } from '../portal/guard-portal';
import { buildSingleStoreZip } from './zip';

/** Whether the portal took the batch; "unclear" when only the portal could tell. */
export type UploadOutcome = 'taken' | 'refused' | 'unclear';

/** Uploads the text of one batch from inside the portal's page. */
export async function submitReceiptBulk(
  tabId: number,
  content: Uint8Array,
): Promise<{ outcome: UploadOutcome; status: number | undefined }> {
  const answer = await portalExec(tabId, {
    op: 'fetch',
    method: 'POST',
    path: PORTAL_PATHS.receiptBulk,
    multipart: true,
    field: 'bulkSubmission',
    filename: 'receipts.zip',
    zipBytes: [...buildSingleStoreZip('receipts.json', content)],
  });
  return { outcome: outcomeOf(answer), status: answer.status };
}

function outcomeOf(answer: PortalResult): UploadOutcome {
  const { status = 0 } = answer;
  if (status >= 200 && status < 300) return 'taken';
  const isRefused = status >= 400 && status < 500 && status !== 408 && status !== 429;
  return isRefused || isLoginMissing(answer) ? 'refused' : 'unclear';
}
