import type { Failure } from '../../shared/messages';
import { textOf } from '../../shared/records';
import { cut } from '../../shared/text';
import type { SubmittedRecord } from '../../submissions/records';
import { asKind, refuseFences, tellFences } from './fences';
import { findItem, hexOf, type LocalQueue, uuidHash } from './local-queue';
import { moveTo, publish } from './mirror';
import type { LocalQueueItem } from './records';
import type { DecisionReply, ItemRef, PortalDuplicate } from './replies';

/** What the run tells of an invoice after the portal had it. */

const NOT_FOUND: Failure = { ok: false, error: 'NOT_FOUND' };
const ERROR_LENGTH = 3500;
const REASON_LENGTH = 500;

/** False: to be reported again later. */
export async function reportSubmitted(
  queue: LocalQueue,
  record: SubmittedRecord,
  internalId: string,
): Promise<boolean | PortalDuplicate> {
  // The number alone may also be a receipt's.
  const item = queue.items.get(record.item_id ?? '') ?? findItem(queue, internalId);
  if (!item) return false;
  // Another device may have entered a receipt as an invoice.
  if (item.id === record.item_id) Object.assign(item, asKind(item, 'invoice'));
  const uuid = record.uuid || item.uuid;
  const hash = await uuidHash(queue, uuid);
  const answer = await tellFences(queue, 'doc_result', item, { status: 'submitted', uuid_h: hexOf(hash) });
  if (answer.error === 'PORTAL_DUPLICATE' || answer.http === 409) {
    const duplicate = { existing_uuid: item.uuid, duplicate_uuid: record.uuid ?? '' };
    Object.assign(item, { status: 'duplicate', problem: 'PORTAL_DUPLICATE', duplicate });
    await publish(queue, item, item.uuid_h ?? hash);
    return { ok: false, error: 'PORTAL_DUPLICATE', duplicate };
  }
  if (!answer.ok || !hash) return false;
  await moveTo(queue, item, 'submitted', { uuid, uuid_h: hash });
  return true;
}

/** Stored before the fence is told, as is a loss: it closes, and a claim whose end was not stored stays for good. */
export async function noteRejected(queue: LocalQueue, ref: ItemRef, text: string): Promise<void> {
  const item = findItem(queue, ref);
  if (item) await moveTo(queue, item, 'rejected', { error_text: cut(text, ERROR_LENGTH) || 'REJECTED' });
}

/** Another device that has taken over the invoice keeps it: the refusal is none of its. */
export async function reportRejected(queue: LocalQueue, ref: ItemRef, claim_token: string): Promise<boolean> {
  const item = findItem(queue, ref);
  if (!item || !claim_token) return Boolean(item);
  return refuseFences(queue, item, claim_token);
}

export async function reportCancelled(queue: LocalQueue, ref: ItemRef, reason: string): Promise<boolean> {
  const item = findItem(queue, ref);
  if (!item) return false;
  const cancel_reason = cut(reason, REASON_LENGTH);
  const fields = { uuid_h: hexOf(item.uuid_h), reason: cancel_reason };
  if (!(await tellFences(queue, 'doc_cancel', item, fields)).ok) return false;
  await moveTo(queue, item, 'cancelled', { cancel_reason });
  return true;
}

/** An e-receipt is through: its fence stays closed, also where the account server doesn't hear of it. */
export async function reportReceipt(queue: LocalQueue, item: LocalQueueItem, uuid: string): Promise<void> {
  Object.assign(item, asKind(item, 'receipt'));
  const uuid_h = await uuidHash(queue, uuid);
  await tellFences(queue, 'doc_result', item, { status: 'submitted', uuid_h: hexOf(uuid_h) });
  await moveTo(queue, item, 'submitted', { uuid, uuid_h });
}

/** The portal's verdict. */
export async function setPortalStatus(
  queue: LocalQueue,
  ref: ItemRef,
  verdict: string,
  { uuid, errors }: { uuid?: string; errors?: string },
): Promise<DecisionReply> {
  const item = findItem(queue, ref);
  if (!item) return NOT_FOUND;
  const isValid = verdict === 'valid';
  return moveTo(queue, item, isValid ? 'valid' : 'invalid', {
    // Another device may have sent what is held back here.
    ...(isValid && { problems: [] }),
    ...(uuid && { uuid }),
    ...(errors && { error_text: cut(errors, ERROR_LENGTH) }),
  });
}

/** Nobody can tell whether the portal has it. */
export async function noteLost(queue: LocalQueue, ref: ItemRef, problem: string): Promise<void> {
  const item = findItem(queue, ref);
  if (item) await moveTo(queue, item, 'attention', { problem });
}

/** Settles a submission whose answer was lost. */
export async function resolve(
  queue: LocalQueue,
  ref: ItemRef,
  found: boolean,
  uuidOrReason: string,
): Promise<DecisionReply> {
  const item = findItem(queue, ref);
  if (!item) return NOT_FOUND;
  const uuid = found ? uuidOrReason : '';
  const uuid_h = await uuidHash(queue, uuid);
  const answer = await tellFences(queue, 'doc_resolve', item, {
    found,
    uuid_h: hexOf(uuid_h),
    ...(!found && { reason: uuidOrReason }),
  });
  if (!answer.ok) return { ok: false, error: textOf(answer.error) || 'RESOLVE_FAILED' };
  if (!found) return { ok: true, id: item.id, status: item.status };
  return moveTo(queue, item, 'submitted', { problem: '', ...(uuid && { uuid, uuid_h }) });
}
