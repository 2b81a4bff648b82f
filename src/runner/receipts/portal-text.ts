/**
 * A receipt's number is the digest of its text, and the portal may take a character that JSON escapes as it
 * stands there or as it reads. So none of them goes into a receipt.
 */
export function portalText(text: string): string {
  return text
    .replaceAll('"', '″')
    .replaceAll('\\', '/')
    .replace(/[\p{Cc}\p{Cs}\p{Zl}\p{Zp}]/gu, ' ');
}

/** The same for every text in a stored record. */
export function withPortalTexts<T>(record: T): T {
  return JSON.parse(JSON.stringify(record), (_name, value) =>
    typeof value === 'string' ? portalText(value) : value,
  );
}
