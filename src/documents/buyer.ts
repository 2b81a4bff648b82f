import { type Fields, fieldsOf } from '../shared/records';
import { asText } from '../shared/text';
import { digitsOf } from '../shared/typed-figure';
import type { Address, Party } from './tax-document';

/** What stands for the parts of an address that nobody gave. */
const WORDS = {
  local: { governate: 'القاهرة', place: 'القاهرة - مصر' },
  abroad: { governate: 'Foreign', place: 'خارج مصر' },
};

/** An address as people write it, in one line: its city is somewhere in it. */
export function addressIn(line: string, country: string): Address {
  const isKnown = !['', WORDS.local.place, WORDS.abroad.place].includes(line);
  return { country, ...(isKnown && { regionCity: line, street: line }) };
}

/**
 * The tax authority's form wants every part of an address. What is known stands for what is missing: only a buyer
 * of whom nothing is known lives in Cairo.
 */
function wholeAddress(given: Fields, buyerType: unknown): Address {
  const text = (name: keyof Address) => asText(given[name]).trim();
  const country = text('country').toUpperCase() || (buyerType === 'F' ? '' : 'EG');
  const words = country === 'EG' ? WORDS.local : WORDS.abroad;
  const [governorate, city] = [text('governate'), text('regionCity')];
  return {
    ...given,
    country,
    governate: governorate || city || words.governate,
    regionCity: city || governorate || words.place,
    street: text('street') || city || governorate || words.place,
    buildingNumber: text('buildingNumber') || '1',
  };
}

/** The fourteen digits of an Egyptian's id, which begin with the century of his birth; empty for anything else. */
export function nationalIdIn(id: unknown): string {
  const digits = digitsOf(id);
  return /^[23]\d{13}$/.test(digits) && !/\p{L}/u.test(asText(id)) ? digits : '';
}

/**
 * Shops and cash registers give a telephone number or their own customer's number for a private person's id. Nine
 * digits may be a company's, and are for the owner to judge.
 */
export function withoutFalseId(receiver: Fields): Fields {
  const { type, id } = receiver;
  const isOther = type === 'B' || type === 'F' || digitsOf(id).length === 9;
  return isOther || !id ? receiver : { ...receiver, id: nationalIdIn(id) };
}

/** The buyer as the tax authority takes him, whatever an invoice's source left out. */
export function completeBuyer(receiver: Fields): Party {
  const { address, type } = receiver;
  return { ...withoutFalseId(receiver), address: wholeAddress(fieldsOf(address), type) };
}
