import { faultText } from '../not-on-phone';
import { fieldsOf, textOf } from '../records';
import { UNEXPECTED_ERROR } from './status-line';

export { deliver, send } from '../send';

/** What a page says of a failed operation: the answer's code, else a general text. */
export function errorText(answer: unknown): string {
  return faultText(answer, textOf(fieldsOf(answer).error) || UNEXPECTED_ERROR);
}
