/** The value as text: a number or boolean written out, nothing for what is absent or has no text of its own. */
export function asText(value: unknown): string {
  if (typeof value === 'string') return value;
  return ['number', 'bigint', 'boolean'].includes(typeof value) ? String(value) : '';
}

/** The first `length` code units; a character that takes two of them is left out rather than halved. */
export function cut(text: string, length: number): string {
  return text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');
}

/** The text without the line breaks and tabs that a cell of a spreadsheet may hold: one space stands for each. */
export function oneLine(text: string): string {
  return text.trim().replace(/\s+/g, (blanks) => (/[^ \u00A0]/.test(blanks) ? ' ' : blanks));
}

/** Keeps a number, code or name in its own direction inside a plain text, where no element can. */
export function isolated(text: string): string {
  return `\u2068${text}\u2069`;
}

/** What a caught failure says of itself. */
export function failureText(failure: unknown): string {
  return (failure instanceof Error && failure.message) || String(failure);
}
