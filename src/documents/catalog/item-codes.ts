import { fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';

/** The number before the first one that is handed out. */
const LAST_RESERVED_NUMBER = 1000;

/** The nine digits of a tax registration number; empty for anything else. */
export function normalizeRin(value: unknown): string {
  const digits = asText(value).replace(/[^0-9]/g, '');
  return digits.length === 9 ? digits : '';
}

/** A taxpayer's own item code; empty when either part is unusable. */
export function buildEgsItemCode(taxId: unknown, suffix: unknown): string {
  const rin = normalizeRin(taxId);
  const cleaned = asText(suffix).replace(/[^A-Za-z0-9_-]/g, '');
  return rin && cleaned ? `EG-${rin}-${cleaned}` : '';
}

/** Whether a text has the form of an item code: a taxpayer's own, or a number of the worldwide classification. */
export function isItemCode(code: string): boolean {
  return /^(?:EG-[A-Z0-9_-]+|[0-9]{8,14})$/i.test(code.trim());
}

/** A code of the tax authority, which needs no entry in the owner's map of codes. */
export function isApprovedEtaItemCode(code: unknown): boolean {
  return /^(?:EG-[0-9]+-[0-9]+|100[0-9]{5,})$/i.test(asText(code).trim());
}

/**
 * The next free number for a numbered item code, after every code that the taxpayer ever had or asked
 * for. Without a tax id the codes of every taxpayer count.
 */
export function nextInternalNumber(codes: unknown, taxId: unknown): number {
  const rin = normalizeRin(taxId);
  let highest = LAST_RESERVED_NUMBER;
  for (const entry of listOf(codes)) {
    const { itemCode, code } = fieldsOf(entry);
    const text = asText(entry) || asText(itemCode) || asText(code);
    const [, owner, number] = /^EG-([0-9]{9})-([0-9]+)$/i.exec(text.trim()) ?? [];
    if (owner === undefined || (rin !== '' && owner !== rin)) continue;
    // A longer number was not handed out here, and could not be counted on from.
    if (Number.isSafeInteger(Number(number))) highest = Math.max(highest, Number(number));
  }
  return highest + 1;
}
