import { docField, type PortalResult } from '../../portal/calls/answers';
import { isLoginMissing, isRefused } from '../../portal/calls/guard-portal';
import { sendOnce } from '../../portal/calls/one-time-call';
import { PORTAL_PATHS } from '../../portal/calls/paths';
import { fieldsOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { OneTimeCall } from '../../submissions/records';
import { buildSingleStoreZip } from './zip';

/**
 * Whether the portal took the batch; "unclear" when only the portal could tell. What had to go again may be "unsent",
 * which leaves it as it was.
 */
export type UploadOutcome = 'taken' | 'refused' | 'unclear' | 'unsent';

/** Uploads the text of one batch from inside the portal's page. */
export function submitReceiptBulk(call: OneTimeCall, content: string): Promise<PortalResult> {
  return sendOnce(call, {
    method: 'POST',
    path: PORTAL_PATHS.receiptBulk,
    multipart: true,
    field: 'bulkSubmission',
    filename: 'receipts.zip',
    zipBytes: Array.from(buildSingleStoreZip('receipts.json', new TextEncoder().encode(content))),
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
export function isChainRefused(answer: PortalResult): boolean {
  return /previous/i.test(textIn(answer));
}

/** So the portal may refuse a receipt that it has, or behind which it has another. */
export function isKnown(refusal: string): boolean {
  return /previous|duplicate|already|exist|مكرر|موجود/i.test(refusal);
}

/** It says that it has one of these. */
export function namesKnown(answer: PortalResult, uuids: readonly string[]): boolean {
  const text = textIn(answer);
  return (
    isRefused(answer) && isKnown(text) && !isChainRefused(answer) && uuids.some((uuid) => text.includes(uuid))
  );
}

const textIn = ({ body, text }: PortalResult) => JSON.stringify(body ?? text ?? '');

/** Whether one of the receipts may be at fault: neither the login, nor the device, its chain or the seller. */
export function blamesReceipts(answer: PortalResult): boolean {
  const isShared = /device|seller|issuer/i.test(textIn(answer));
  return isRefused(answer) && !isChainRefused(answer) && !isShared;
}

export function outcomeOf(answer: PortalResult): UploadOutcome {
  const { status = 0, recalled } = answer;
  if (status >= 200 && status < 300) return 'taken';
  const isClear = status >= 400 && status < 500 && status !== 408 && status !== 429;
  return isClear || recalled || isLoginMissing(answer) ? 'refused' : 'unclear';
}
