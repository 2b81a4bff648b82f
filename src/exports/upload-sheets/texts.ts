import { foldLetters } from '../../shared/arabic-letters';
import { asText, cut } from '../../shared/text';
import { westernDigits } from '../../shared/typed-figure';
import { numberOnReturn } from '../model10/invoice-number';
import { CUSTOMS_PERMIT } from './codes';

/** The longest that the core-taxation portal takes in its sheets. */
export const LONGEST_ADDRESS = 55;

/**
 * A text as the core-taxation portal takes it: it drops rows that hold separators or quotes. What separated
 * two parts becomes a hyphen between them.
 */
export function sanitizeSapText(value: unknown, length = 0): string {
  const text = asText(value)
    // biome-ignore lint/suspicious/noControlCharactersInRegex: names copied from elsewhere contain them
    .replace(/[\u0000-\u001F\u007F]+/g, ' ')
    .replace(/[,،;]+/g, ' - ')
    .replace(/["'`]/g, '')
    .replace(/\s{2,}/g, ' ')
    .replace(/^\s*-\s*/, '')
    .replace(/\s*-\s*$/, '')
    .trim();
  return length > 0 ? cut(text, length).trim() : text;
}

const LONGEST_NUMBER = 25;

/** An invoice number as the portal takes it: the return's own, but for customs permits. */
export function sanitizeSapInvoiceNo(value: unknown, isPurchase: boolean, docTyp: string): string {
  const number = asText(value)
    .replace(/[\r\n\t,،]/g, '')
    .trim();
  const accepted =
    isPurchase && docTyp === CUSTOMS_PERMIT
      ? westernDigits(number).replace(/[^A-Za-z0-9/_-]/g, '') || number
      : numberOnReturn(number, isPurchase);
  return cut(accepted, LONGEST_NUMBER);
}

/** Names that stand for no one in particular. */
const PLACEHOLDERS = ['مستهلك نهائي', 'مورد', 'شركتي', 'عميل', 'عميل نقدي', 'عميل نقدي (إيصال)'];

/** Whether a party's name, however it is spelt, stands for no one in particular. */
export function isPlaceholder(name: string): boolean {
  const folded = foldLetters(name.trim());
  return PLACEHOLDERS.some((placeholder) => foldLetters(placeholder) === folded);
}

/** One key for all spellings of a party's name; empty when the name tells nobody apart. */
export function normalizePartyLookupKey(name: unknown): string {
  const text = asText(name).trim().toLowerCase();
  if (PLACEHOLDERS.includes(text)) return '';
  const key = text
    .replace(/[أإآ]/g, 'ا')
    .replaceAll('ة', 'ه')
    .replaceAll('ى', 'ي')
    .replace(/[\u064B-\u065F\u0640]/g, '')
    .replace(/[,،.;:/\\()[\]{}"'`_-]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
  return key.length < 3 ? '' : key;
}
