import { ltr } from '../../../shared/view/ltr';

/** Months, quarters and dates: in Arabic text 2026-11 would read 11-2026. */
const KEY = /(\d{4}-(?:\d{2}-\d{2}|\d{2}|Q[1-4]))/;

/** A text of the engine or of our own with its period keys the right way round. */
export function withKeys(text: string): unknown[] {
  return text.split(KEY).map((part, index) => (index % 2 ? ltr(part) : part));
}

/** The same where no element can stand, such as in an option. */
export function withMarkedKeys(text: string): string {
  return text.replace(new RegExp(KEY, 'g'), '\u2066$1\u2069');
}
