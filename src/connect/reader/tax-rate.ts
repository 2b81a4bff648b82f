import { asText } from '../../shared/text';

/** The rate in percent exactly as the owner wrote it; "0" for anything that is no plain decimal number. */
export function normalizeTaxRate(raw: unknown): string {
  const text = asText(raw).trim().replace(/%$/, '').trim();
  return /^-?[0-9]+(?:\.[0-9]+)?$/.test(text) ? text : '0';
}
