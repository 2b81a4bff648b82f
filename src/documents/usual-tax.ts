/** A line's tax as the forms have it: type, subtype and rate. */
export const STANDARD_TAX = 'T1:V009:14';
export const EXPORT_TAX = 'T1:V001:0';

/** Whoever gets a receipt buys here, wherever he lives. */
export function isExport(buyerType: string, kind: string): boolean {
  return buyerType === 'F' && kind !== 'receipt';
}

/** The usual tax follows a sale that turns into an export, and back; any other was chosen for its line. */
export function taxAfter(tax: string, isExported: boolean): string {
  const [before, after] = isExported ? [STANDARD_TAX, EXPORT_TAX] : [EXPORT_TAX, STANDARD_TAX];
  return tax === before ? after : tax;
}

/** What is sold beside an export is one. */
export function taxBeside(lines: readonly { tax: string }[]): string {
  return lines.some(({ tax }) => tax === EXPORT_TAX) ? EXPORT_TAX : STANDARD_TAX;
}
