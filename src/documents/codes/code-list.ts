/** The codes of a text that sets them apart by white space. */
export function codeList(text: string): readonly string[] {
  return text.trim().split(/\s+/);
}

/** Whether the value is exactly one of the codes. */
export function isCodeOf(codes: readonly string[], value: unknown): value is string {
  return typeof value === 'string' && codes.includes(value);
}
