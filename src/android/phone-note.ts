import { NOT_ON_PHONE, ON_COMPUTER } from '../shared/not-on-phone';
import { fieldsOf } from '../shared/records';

/** What the owner has to know of an answer that the page, made for a computer, doesn't say; mostly nothing. */
export function phoneNote(answer: unknown): string {
  return fieldsOf(answer).error === NOT_ON_PHONE.error ? ON_COMPUTER : '';
}
