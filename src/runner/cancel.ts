import { ensurePortalTab } from '../logins/portal-tab';
import type { PortalResult } from '../portal/calls/answers';
import { PORTAL_PATHS, portalPath } from '../portal/calls/paths';
import { portalFetch } from '../portal/calls/portal-call';
import { invoiceQueue } from '../queue/chosen-queue';
import { LISTED_TWICE } from '../queue/status';
import type { Failure, Incoming } from '../shared/messages';
import { waitForNewPage } from '../shared/tabs';
import { asText, cut } from '../shared/text';
import { changeSubmissions, loadSubmitted, type Submission } from '../submissions/submitted';
import type { CancelReply } from './messages';
import { readPortalDocDetailsInfo } from './verdicts/invalid-reasons';

const REASON_MAX = 500;

/** Withdraws a document on the portal, and then tells the queue's owner. */
export async function cancelQueueItem(message: Incoming<'q-cancel'>): Promise<CancelReply> {
  const uuid = asText(message.uuid).trim();
  if (message.confirmed !== true) return { ok: false, error: 'CONFIRM_REQUIRED' };
  if (!uuid) return { ok: false, error: 'UUID_REQUIRED' };
  const reason = cut(asText(message.reason).trim(), REASON_MAX) || 'إلغاء بطلب المستخدم';
  const queue = await invoiceQueue();
  const refusal = await cancelPortalDocument(await ensurePortalTab('manual'), uuid, reason);
  if (refusal) return refusal;
  // Its first copy stands.
  const isTwin = ({ record: { problem, duplicate } }: Submission) =>
    problem === LISTED_TWICE && duplicate?.duplicate_uuid === uuid;
  const twice = (await loadSubmitted()).filter(isTwin);
  if (twice.length > 0) {
    await changeSubmissions(twice, { problem: undefined });
    return { ok: true, uuid, status: 'cancelled' };
  }
  const error = await queue.reportCancelled({ id: asText(message.id), uuid }, reason);
  return error ? { ok: false, error, portalCancelled: true } : { ok: true, uuid, status: 'cancelled' };
}

type CancelRefusal = Failure & Pick<PortalResult, 'status' | 'body'>;

async function cancelPortalDocument(
  tabId: number,
  uuid: string,
  reason: string,
): Promise<CancelRefusal | null> {
  const path = portalPath(PORTAL_PATHS.documentState, { uuid });
  const cancel = () => portalFetch(tabId, 'PUT', path, { status: 'cancelled', reason });
  const first = await cancel();
  // The page is loaded anew after a run, and may take the call with it; a second one cancels nothing else.
  const isLost = first.network || (first.execFailed && !first.isStuck);
  if (isLost) await waitForNewPage(tabId);
  const answer = isLost ? await cancel() : first;
  const { status = 0, body } = answer;
  if (status >= 200 && status < 300) return null;
  // It refuses what it has cancelled before, when its answer or the queue's was lost.
  const document = await readPortalDocDetailsInfo(tabId, uuid, '');
  if (document?.status.toLowerCase() === 'cancelled') return null;
  if (answer.execFailed || answer.network) return { ok: false, error: 'PORTAL_UNREACHABLE' };
  return { ok: false, error: 'PORTAL_CANCEL_FAILED', status, body };
}
