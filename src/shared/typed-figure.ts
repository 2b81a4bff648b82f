import { asText } from './text';

/**
 * Figures as owners type them, with Western or Arabic digits. A comma is refused rather than read: it
 * may stand for a decimal point or for thousands, and a wrong guess changes an invoice.
 */
export const TYPED_FIGURE_FROM_0 = '[0-9٠-٩]*[.٫]?[0-9٠-٩]+';
export const TYPED_FIGURE_ABOVE_0 = `(?=.*[1-9١-٩])${TYPED_FIGURE_FROM_0}`;
export const TYPED_FIGURE = `-?${TYPED_FIGURE_FROM_0}`;

/** Reads what fits the patterns above; NaN for anything else. */
export function typedFigure(text: string): number {
  const western = westernDigits(text);
  return western.trim() === '' ? Number.NaN : Number(western);
}

export function westernDigits(text: string): string {
  return text.replace(/[٠-٩]/g, (digit) => String('٠١٢٣٤٥٦٧٨٩'.indexOf(digit))).replaceAll('٫', '.');
}

/** "٢٠١" and "201" are one number. */
export function isSameNumber(one: string, other: string): boolean {
  return westernDigits(one) === westernDigits(other);
}

/** A number in each of the digits in which it may be written; its own form comes first. */
export function spellingsOf(number: string): string[] {
  const western = westernDigits(number);
  const arabic = western.replace(/\d/g, (digit) => '٠١٢٣٤٥٦٧٨٩'.charAt(Number(digit)));
  return [...new Set([number, western, arabic])];
}

const THOUSANDS = /^\s*\d{1,3}(?:(?:,\d{3})+\.\d+|(?:,\d{3}){2,}|(?:٬\d{3})+(?:\.\d+)?)\s*$/;

/**
 * "1,250.50" and "١٬٢٥٠" as they are copied from elsewhere. With a point or more commas behind it, a comma can
 * only part thousands; the Arabic sign never does anything else.
 */
export function withoutThousands(text: string): string {
  return THOUSANDS.test(westernDigits(text)) ? westernDigits(text).replace(/[,٬]/g, '').trim() : text;
}

/** The digits of an id, also where they were typed on an Arabic keyboard. */
export function digitsOf(value: unknown): string {
  return westernDigits(asText(value)).replace(/\D/g, '');
}
