import { nationalIdIn } from '../../../documents/buyer';
import { digitsOf, westernDigits, withoutThousands } from '../../../shared/typed-figure';

/** Readers of cells as spreadsheets and people write them; null for what can't be read. */

/** A formula that was saved without its result, or whose result is an error. */
export const NO_RESULT = /^(?:=|#(?:N\/A|REF!|VALUE!|DIV\/0!|NAME\?|NUM!|NULL!|SPILL!))/;

/**
 * "62.5", "٦٢٫٥", "1,234.50 EGP" and a workbook's "1.5E-2". A comma alone may mean thousands or a fraction: that
 * is for its file to tell (`thousands.ts`).
 */
export function figureIn(cell: string): number | null {
  const text = withoutThousands(westernDigits(cell).trim().replace(POUNDS_AROUND, ''));
  return /^[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:E[+-]?\d+)?$/i.test(text) ? finite(Number(text)) : null;
}

export function figureFrom0(cell: string): number | null {
  const figure = figureIn(cell);
  return figure !== null && figure >= 0 ? figure : null;
}

function finite(figure: number): number | null {
  return Number.isFinite(figure) ? figure : null;
}

/** Words for no tax; any other word may as well say that there is one. */
const UNTAXED =
  /^(?:-+|–|—|معف.*|اعفاء|إعفاء|بدون.*|غير خاضع.*|لا يوجد|صفر|exempt.*|none|zero|free|no vat|n\/a)$/i;

/** Percent. A cell that holds 0.14 is not read as 14. */
export function taxRateIn(cell: string): number | null {
  const text = westernDigits(cell).replace('٪', '%').trim();
  if (UNTAXED.test(text)) return 0;
  const rate = figureIn(text.replace(/%$/, ''));
  return rate === null || rate < 0 || (rate > 0 && rate < 1) || rate > 100 ? null : rate;
}

/** As people write them around an amount. */
const POUNDS_AROUND = /^(?:egp|l\.?e\.?)\s*|(?<!\s)\s*(?:egp|l\.?e\.?|ج\.?\s?م\.?|جنيه(?: مصر[يى])?)$/gi;

const POUNDS = ['', 'egp', 'le', 'l.e', 'l.e.', 'ج.م', 'ج.م.', 'جم', 'جنيه', 'جنيه مصري'];

export function isPounds(cell: string): boolean {
  return POUNDS.includes(cell.trim().toLowerCase().replace('ى', 'ي'));
}

/** Nine digits of a business, or fourteen of a person. */
export function isBuyerNumber(cell: string): boolean {
  return /^[\d٠-٩][\d٠-٩ /-]+$/.test(cell) && (digitsOf(cell).length === 9 || nationalIdIn(cell) !== '');
}

/** Whether a buyer's name has his number in it. */
export function holdsBuyerNumber(name: string): boolean {
  const numbers = name.match(/(?<![\d٠-٩])[\d٠-٩]+(?:-[\d٠-٩]+)*(?![\d٠-٩])/g) ?? [];
  return /\p{L}/u.test(name) && numbers.some(isBuyerNumber);
}

const EGYPT = ['', 'eg', 'egypt', 'مصر', 'جمهورية مصر العربية'];

/** The two letters of a country. */
export function countryIn(cell: string): string | null {
  const text = cell.trim();
  if (EGYPT.includes(text.toLowerCase())) return 'EG';
  return /^[a-z]{2}$/i.test(text) ? text.toUpperCase() : null;
}
