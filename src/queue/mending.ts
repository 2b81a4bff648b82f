import { canEdit, canSelect } from './item';
import type { QueueItem } from './records';
import {
  INVOICE_NUMBER_IN_USE,
  INVOICE_WITHDRAWN,
  ITEM_CODE_MISSING,
  ITEM_CODE_PENDING_APPROVAL,
} from './status';

/** Nothing on this device mends the invoice: either its own system does, or the owner gives it up. */
const ENDED_BY_REJECTING: readonly string[] = [
  INVOICE_WITHDRAWN,
  INVOICE_NUMBER_IN_USE,
  'INVOICE_UNREADABLE',
  'REFERENCE_CANCELLED',
  'REFERENCE_IS_RECEIPT',
  'DATE_TOO_OLD',
];
/** Nor does any field of the edit dialog change these: they end elsewhere, or by themselves. */
const BEYOND_EDITING: readonly string[] = [
  ...ENDED_BY_REJECTING,
  ITEM_CODE_MISSING,
  ITEM_CODE_PENDING_APPROVAL,
  'REFERENCE_REFUSED',
  'BEFORE_INVOICE_START',
  'DATE_INVALID',
  'UNIT_TYPE_INVALID',
  'CURRENCY_CODE_INVALID',
  'SERVICE_DELIVERY_DATE_MISSING',
  'WEIGHT_MISSING',
  'WEIGHT_UNIT_INVALID',
];

/** Held by problems that the owner can correct here. */
export function isMendedByEditing(item: QueueItem): boolean {
  const { problems = [] } = item;
  return canEdit(item) && problems.length > 0 && !problems.some((code) => BEYOND_EDITING.includes(code));
}

export function isEndedByRejecting(item: QueueItem): boolean {
  return canSelect(item) && Boolean(item.problems?.some((code) => ENDED_BY_REJECTING.includes(code)));
}
