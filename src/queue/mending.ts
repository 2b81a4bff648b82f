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
/** No field of the edit dialog holds these: they are corrected where the invoice was written. */
const MENDED_IN_ITS_SYSTEM: readonly string[] = [
  'DATE_INVALID',
  'UNIT_TYPE_INVALID',
  'CURRENCY_CODE_INVALID',
  'SERVICE_DELIVERY_DATE_MISSING',
  'WEIGHT_MISSING',
  'WEIGHT_UNIT_INVALID',
];
/** Nor does that dialog change the rest: it ends elsewhere, or by itself. */
const BEYOND_EDITING: readonly string[] = [
  ...ENDED_BY_REJECTING,
  ...MENDED_IN_ITS_SYSTEM,
  ITEM_CODE_MISSING,
  ITEM_CODE_PENDING_APPROVAL,
  'REFERENCE_REFUSED',
  'BEFORE_INVOICE_START',
];

/** Held by problems that the owner can correct here. */
export function isMendedByEditing(item: QueueItem): boolean {
  const { problems = [] } = item;
  return canEdit(item) && problems.length > 0 && !problems.some((code) => BEYOND_EDITING.includes(code));
}

export function isMendedInItsSystem(problems: readonly string[]): boolean {
  return problems.some((code) => MENDED_IN_ITS_SYSTEM.includes(code));
}

export function isEndedByRejecting(item: QueueItem): boolean {
  return canSelect(item) && Boolean(item.problems?.some((code) => ENDED_BY_REJECTING.includes(code)));
}
