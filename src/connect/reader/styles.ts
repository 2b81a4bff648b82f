import { attributeOf, decodeXml, tagsOf } from './xml';

/** How a cell shows its number. */
export type Shown = 'date' | 'percent' | 'number';

/** Formats that every workbook has without naming them; times of day alone are no dates. */
const BUILT_IN: Readonly<Record<number, Shown>> = Object.fromEntries([
  ...[14, 15, 16, 17, 22, 27, 28, 29, 30, 31, 36, 50, 51, 52, 53, 54, 57, 58].map((id) => [id, 'date']),
  ...[9, 10].map((id) => [id, 'percent']),
]);

/** What the styles of a workbook make of numbers, by the style's place. */
export function numberStyles(xml: string): Shown[] {
  const own = new Map<number, Shown>();
  const styles: Shown[] = [];
  let isCellStyle = false;
  for (const tag of tagsOf(xml)) {
    if (tag.name === 'cellXfs') isCellStyle = tag.kind === 'open';
    if (tag.kind === 'close') continue;
    const id = Number(attributeOf(tag, 'numFmtId'));
    if (tag.name === 'numFmt') own.set(id, shownBy(decodeXml(attributeOf(tag, 'formatCode'))));
    if (tag.name === 'xf' && isCellStyle) styles.push(own.get(id) ?? BUILT_IN[id] ?? 'number');
  }
  return styles;
}

/** Texts in quotes, escaped letters and colours in brackets say nothing of the kind. */
function shownBy(format: string): Shown {
  const plain = format.replace(/"[^"]*"|\\.|_.|\[[^\]]*\]/g, '').toLowerCase();
  if (plain.includes('%')) return 'percent';
  return /[yd]/.test(plain) ? 'date' : 'number';
}
