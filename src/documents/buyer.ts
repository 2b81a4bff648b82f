import { type Fields, fieldsOf } from '../shared/records';
import { asText } from '../shared/text';
import { digitsOf } from '../shared/typed-figure';
import type { Address, Party } from './tax-document';

/** From this total in pounds on the law asks who the person is that buys. */
export const PERSON_ID_THRESHOLD = 25_000;

/** What stands for an address that nobody gave. */
export const LOCAL_ADDRESS = 'القاهرة - مصر';
export const FOREIGN_ADDRESS = 'خارج مصر';
const WORDS = {
  local: { governate: 'القاهرة', place: LOCAL_ADDRESS },
  abroad: { governate: 'Foreign', place: FOREIGN_ADDRESS },
};

/** An address as people write it, in one line: its city is somewhere in it. */
export function addressIn(line: string, country: string): Address {
  const isKnown = !['', LOCAL_ADDRESS, FOREIGN_ADDRESS].includes(line);
  return { country, ...(isKnown && { regionCity: line, street: line }) };
}

/** The places of an address in one line. A short address often names several in one of them. */
export function lineOfAddress(address?: Address): string {
  const { street, regionCity, governate } = fieldsOf(address);
  const governorate = governate === WORDS.abroad.governate ? '' : governate;
  return [street, regionCity, governorate]
    .map(asText)
    .reduce((all, place) => (all.includes(place) ? all : [all, place].filter(Boolean).join(' - ')));
}

/**
 * The tax authority's form wants every part of an address. What is known stands for what is missing: only a buyer
 * of whom nothing is known lives in Cairo.
 */
export function wholeAddress(given: Address, buyerType: unknown): Address {
  const country = asText(given.country).trim().toUpperCase() || (buyerType === 'F' ? '' : 'EG');
  const [words, others] = country === 'EG' ? [WORDS.local, WORDS.abroad] : [WORDS.abroad, WORDS.local];
  const text = (name: keyof Address) => {
    const part = asText(given[name]).trim();
    // Left from before the owner corrected where the buyer lives.
    return Object.values(others).includes(part) ? '' : part;
  };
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

/** Where a buyer from abroad lives, for the owner to confirm; empty while nobody has said it. */
export function countryAbroad({ type, address }: Party = {}): string {
  // Earlier versions wrote this for all of them.
  const isMadeUp = address?.country === 'US' && address.governate === WORDS.abroad.governate;
  return type === 'F' && !isMadeUp ? (address?.country ?? '') : '';
}

/** The nine digits of an Egyptian company's tax number; empty for anything else, such as a number from abroad. */
export function taxNumberIn(id: unknown): string {
  const digits = digitsOf(id);
  return digits.length === 9 && !/\p{L}/u.test(asText(id)) ? digits : '';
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
