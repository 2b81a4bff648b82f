import type { Party } from '../../documents/tax-document';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { digitsOf } from '../../shared/typed-figure';

/** Who bought: the company, where the order names one. */
export function buyerOf({ billing, meta_data }: Fields): Party {
  const { country: given, company: named, first_name, last_name, tax_id } = fieldsOf(billing);
  const country = (asText(given) || 'EG').toUpperCase();
  const company = asText(named).trim();
  const taxNumber = taxNumberIn(meta_data);
  return {
    type: country !== 'EG' ? 'F' : company || taxNumber ? 'B' : 'P',
    id: asText(tax_id) || taxNumber,
    name: company || `${asText(first_name)} ${asText(last_name)}`.trim(),
    address: { country },
  };
}

/** The shop itself asks for none. Plugins do, and each keeps it under a name of its own. */
function taxNumberIn(meta: unknown): string {
  const numbers = listOf(meta)
    .map(fieldsOf)
    .filter(({ key, value }) => isTaxNumberName(asText(key)) && !isOther(asText(value)))
    .map(({ value }) => digitsOf(value))
    .filter((digits) => digits.length === 9);
  const [number = '', ...others] = new Set(numbers);
  // Of two, nobody can tell here which is the buyer's.
  return others.length === 0 ? number : '';
}

/** Words, or an amount of tax: "140.350877" has nine digits, too. */
function isOther(value: string): boolean {
  return /\p{L}|^\s*\d+[.,]\d+\s*$/u.test(value);
}

/** Such as "_billing_vat_number" or "taxId"; not "reservation", nor the number of a tax invoice or of the shop. */
function isTaxNumberName(name: string): boolean {
  const words = name.replace(/(\p{Ll})(\p{Lu})/gu, '$1_$2').toLowerCase();
  return (
    /(?:^|[^a-z])(?:vat|tax|trn)(?:id|no|number)?(?![a-z])|ضريب/.test(words) &&
    !/invoice|receipt|seller|vendor|store|shop|فاتور/.test(words)
  );
}
