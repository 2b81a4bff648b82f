import type { Failure } from '../shared/messages';
import { fieldsOf } from '../shared/records';

/** The token, the tax portals and the owner's other systems are reached from a computer alone. */
export const NOT_ON_PHONE = { ok: false, error: 'NOT_ON_PHONE' } as const satisfies Failure;

const ON_COMPUTER = 'ده بيتعمل من كورفالين على الكمبيوتر، مش من الموبايل.';
const SIGNED_LATER = 'الفاتورة اتعتمدت. التوقيع والإرسال بيتعملوا من كورفالين على الكمبيوتر.';

/** What the owner has to know of an answer that the page, made for a computer, doesn't say; mostly nothing. */
export function phoneNote(message: unknown, answer: unknown): string {
  if (fieldsOf(answer).error === NOT_ON_PHONE.error) return ON_COMPUTER;
  const isApproved = fieldsOf(answer).status === 'approved';
  return isApproved && fieldsOf(message).sign_now === true ? SIGNED_LATER : '';
}
