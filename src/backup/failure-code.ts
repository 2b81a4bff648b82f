import { NotStored } from '../shared/storage';
import { failureText } from '../shared/text';

/** What the browser's database says of itself when the disk takes nothing more. */
const NO_ROOM = ['QuotaExceededError', 'UnknownError'];

/** Why a snapshot could not be made or put back: NOT_STORED where this device took no more. */
export function failureCode(failure: unknown): string {
  const isStorages =
    failure instanceof NotStored || (failure instanceof DOMException && NO_ROOM.includes(failure.name));
  return isStorages ? 'NOT_STORED' : failureText(failure);
}
