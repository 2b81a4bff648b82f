import { faultText } from '../not-on-phone';
import { fieldsOf, textOf } from '../records';
import { NOT_STORED, UNEXPECTED_ERROR } from './status-line';

export { deliver, send } from '../send';

/** What a page says of a failed operation: the answer's code, else a general text. */
export function errorText(answer: unknown): string {
  const code = textOf(fieldsOf(answer).error);
  return faultText(answer, code === 'NOT_STORED' ? NOT_STORED : code || UNEXPECTED_ERROR);
}
