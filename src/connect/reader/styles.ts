import { isForeignMoney } from './foreign-money';
import { isNumbering } from './numbering';
import { attributeOf, decodeXml, isTrue, tagsOf } from './xml';

/** How a cell shows its number. */
export type Shown = 'date' | 'percent' | 'number' | ForeignMoney;

/** The format's own sign or word for the money, such as "€". */
export interface ForeignMoney {
  money: string;
}

/** Formats that every workbook has without naming them; times of day alone are no dates. */
const BUILT_IN: Readonly<Record<number, Shown>> = Object.fromEntries([
  ...[14, 15, 16, 17, 22, 27, 28, 29, 30, 31, 36, 50, 51, 52, 53, 54, 57, 58].map((id) => [id, 'date']),
  ...[9, 10].map((id) => [id, 'percent']),
]);

/** What the styles of a workbook make of numbers, by the style's place. */
export function numberStyles(xml: string): Shown[] {
  return formatsOf(xml).map(({ id, code }) => (code === null ? (BUILT_IN[id] ?? 'number') : shownBy(code)));
}

/** What the styles show beside a cell's value, by their places; empty for those that show no more than it. */
export function styleLooks(xml: string): StyleLook[] {
  const struck = struckStyles(xml);
  return formatsOf(xml).map(({ id, code }, style) => {
    const isDate = (code === null ? BUILT_IN[id] : shownBy(code)) === 'date';
    return {
      ...(struck.has(style) && { isStruck: true }),
      ...(isDate && !MONTH_NAMED.test(code ?? BUILT_IN_NAMED[id] ?? '') && { isDayInFigures: true }),
      ...(code !== null && isNumbering(code) && { numbering: code }),
    };
  });
}

export interface StyleLook {
  isStruck?: true;
  /** A date whose month is no word: a program may have taken it for the day. */
  isDayInFigures?: true;
  /** A format that makes "INV-01041" of 1041. */
  numbering?: string;
}

const MONTH_NAMED = /mmm/i;
const BUILT_IN_NAMED: Readonly<Record<number, string>> = { 15: 'd-mmm-yy', 16: 'd-mmm', 17: 'mmm-yy' };

/** The number format of each cell style; null for one that every workbook has. */
function formatsOf(xml: string): { id: number; code: string | null }[] {
  const own = new Map<number, string>();
  const styles: { id: number; code: string | null }[] = [];
  let isCellStyle = false;
  for (const tag of tagsOf(xml)) {
    if (tag.name === 'cellXfs') isCellStyle = tag.kind === 'open';
    if (tag.kind === 'close') continue;
    const id = Number(attributeOf(tag, 'numFmtId'));
    if (tag.name === 'numFmt') own.set(id, decodeXml(attributeOf(tag, 'formatCode')));
    if (tag.name === 'xf' && isCellStyle) styles.push({ id, code: own.get(id) ?? null });
  }
  return styles;
}

/** The styles whose texts are struck through, by their places. */
function struckStyles(xml: string): ReadonlySet<number> {
  const fonts: boolean[] = [];
  const styles: boolean[] = [];
  let list = '';
  for (const tag of tagsOf(xml)) {
    if (tag.name === 'fonts' || tag.name === 'cellXfs') list = tag.kind === 'open' ? tag.name : '';
    if (tag.kind === 'close') continue;
    if (tag.name === 'font' && list === 'fonts') fonts.push(false);
    if (tag.name === 'strike' && list === 'fonts' && fonts.length > 0)
      fonts[fonts.length - 1] = isTrue(attributeOf(tag, 'val') || '1');
    if (tag.name === 'xf' && list === 'cellXfs')
      styles.push(fonts[Number(attributeOf(tag, 'fontId'))] === true);
  }
  return new Set([...styles.keys()].filter((style) => styles[style]));
}

/** Texts in quotes, escaped letters and colours in brackets say nothing of the kind. */
function shownBy(format: string): Shown {
  const plain = format.replace(/"[^"]*"|\\.|_.|\[[^[\]]*\]/g, '').toLowerCase();
  if (plain.includes('%')) return 'percent';
  if (/[yd]/.test(plain)) return 'date';
  const money = moneyIn(format);
  return isForeignMoney(money) ? { money } : 'number';
}

/** What stands beside the digits: `[$€-407] #,##0.00` and `#,##0.00 "USD"` name theirs. */
function moneyIn(format: string): string {
  const [positive = ''] = format.split(';');
  return positive
    .replace(/\[\$([^[\]-]*)(?:-[^[\]]*)?\]/g, '$1')
    .replace(/\[[^[\]]*\]|_.|\*./g, '')
    .replace(/["\\#0,.?\s\u200E\u200F]/g, '');
}
