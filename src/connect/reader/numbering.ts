const PARTS = /"[^"]*"|\\.|[_*].|\[[^\]]*\]|General|./gi;
const DIGIT = /^(?:[0#?]|General)$/i;

/** Whether a number format makes names of whole numbers, as `"INV-"00000` does; amounts have points or commas. */
export function isNumbering(format: string): boolean {
  const parts = partsOf(format);
  const marks = parts.filter((part) => !/^["\\_*[]/.test(part));
  return (
    parts.some((part) => DIGIT.test(part)) &&
    marks.every((mark) => DIGIT.test(mark) || /^[-/ ()]$/.test(mark))
  );
}

/** "INV-01041" for 1041; null for what is no whole number. */
export function numberedText(value: string, format: string): string | null {
  const figure = Number(value);
  if (value === '' || !Number.isSafeInteger(figure) || figure < 0) return null;
  const parts = partsOf(format);
  const first = parts.findIndex((part) => DIGIT.test(part));
  let left = String(figure);
  let text = '';
  for (const [place, part] of [...parts.entries()].reverse()) {
    if (DIGIT.test(part)) {
      const digits = place === first ? left : left.slice(-1);
      text = (digits || (part === '0' ? '0' : '')) + text;
      left = left.slice(0, left.length - digits.length);
    } else if (!/^[_*[]/.test(part)) text = part.replace(/^"(.*)"$|^\\/, '$1') + text;
  }
  return text.trim();
}

/** Of the format for numbers above zero. */
function partsOf(format: string): string[] {
  const parts: string[] = format.match(PARTS) ?? [];
  const end = parts.indexOf(';');
  return end < 0 ? parts : parts.slice(0, end);
}
