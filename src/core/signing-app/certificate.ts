import { type Fields, fieldsOf, isFields, textOf } from '../../shared/records';

/** The certificate block of a status answer, an empty one when it holds none that can be read. */
export function certificateBlock(status: unknown): Fields {
  return readCertificateBlock(status) ?? {};
}

/** Null when the answer can't be read; empty when it says nothing of a certificate. */
export function readCertificateBlock(status: unknown): Fields | null {
  try {
    const block: unknown = JSON.parse(textOf(fieldsOf(status).stdout) || '{}');
    return isFields(block) ? block : null;
  } catch {
    return null;
  }
}

/** False while no token is plugged in. */
export function isCertificatePresent(block: Fields): boolean {
  return block.certificate === 'present';
}

export function taxDigits(block: Fields): string {
  return textOf(block.tax_id).replace(/\D/g, '');
}

/** The certificate's nine-digit tax id, or the empty text. */
export function certTaxIdFromStatus(status: unknown): string {
  const digits = taxDigits(certificateBlock(status));
  return digits.length === 9 ? digits : '';
}
