import { docField, type PortalResult } from '../../portal/calls/answers';
import { isLoginMissing, isRefused } from '../../portal/calls/guard-portal';
import { sendOnce } from '../../portal/calls/one-time-call';
import { PORTAL_PATHS } from '../../portal/calls/paths';
import { fieldsOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { OneTimeCall } from '../../submissions/records';
import { buildSingleStoreZip } from './zip';

/** Whether the portal took the batch; "unclear" when only the portal could tell. */
export type UploadOutcome = 'taken' | 'refused' | 'unclear';

/** Uploads the text of one batch from inside the portal's page. */
export function submitReceiptBulk(call: OneTimeCall, content: Uint8Array): Promise<PortalResult> {
  return sendOnce(call, {
    method: 'POST',
    path: PORTAL_PATHS.receiptBulk,
    multipart: true,
    field: 'bulkSubmission',
    filename: 'receipts.zip',
    zipBytes: [...buildSingleStoreZip('receipts.json', content)],
  });
}

/** The portal's id of an upload that it took, under which it tells what became of the receipts. */
export function submissionOf({ body, text = '' }: PortalResult): string {
  const names = ['submissionId', 'submissionUUID', 'submissionUuid', 'processId', 'guid', 'id'];
  const { result, data } = fieldsOf(body);
  const told = [body, result, data].map((place) => asText(place) || docField(fieldsOf(place), names));
  return told.find(Boolean) ?? (/^[\w-]{8,64}$/.test(text) ? text : '');
}

/** The device's last receipt isn't the one that the batch follows: another device has used its serial. */
export function isChainRefused({ body, text }: PortalResult): boolean {
  return /previous/i.test(JSON.stringify(body ?? text ?? ''));
}

/** The portal has the receipts, or others behind the last one that this device knows. */
export function isKnownThere(answer: PortalResult): boolean {
  const text = JSON.stringify(answer.body ?? answer.text ?? '');
  return isRefused(answer) && (isChainRefused(answer) || /duplicate|already|مكرر/i.test(text));
}

/** Whether one of the receipts may be at fault: neither the login, nor the device, its chain or the seller. */
export function blamesReceipts(answer: PortalResult): boolean {
  const isShared = /device|seller|issuer/i.test(JSON.stringify(answer.body ?? answer.text ?? ''));
  return isRefused(answer) && !isChainRefused(answer) && !isShared;
}

export function outcomeOf(answer: PortalResult): UploadOutcome {
  const { status = 0, recalled } = answer;
  if (status >= 200 && status < 300) return 'taken';
  const isClear = status >= 400 && status < 500 && status !== 408 && status !== 429;
  return isClear || recalled || isLoginMissing(answer) ? 'refused' : 'unclear';
}
