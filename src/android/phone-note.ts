import { NOT_ON_PHONE, ON_COMPUTER } from '../shared/not-on-phone';
import { fieldsOf } from '../shared/records';

const SIGNED_LATER = 'الفاتورة اتعتمدت. التوقيع والإرسال بيتعملوا من كورفالين على الكمبيوتر.';

/** What the owner has to know of an answer that the page, made for a computer, doesn't say; mostly nothing. */
export function phoneNote(message: unknown, answer: unknown): string {
  if (fieldsOf(answer).error === NOT_ON_PHONE.error) return ON_COMPUTER;
  const isApproved = fieldsOf(answer).status === 'approved';
  return isApproved && fieldsOf(message).sign_now === true ? SIGNED_LATER : '';
}
