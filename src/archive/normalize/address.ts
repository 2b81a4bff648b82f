import { type Fields, isFields } from '../../shared/records';
import { cut } from '../../shared/text';
import { ciGet, textIn } from './lookup';

const LONGEST = 120;

/** A party's address in one line, else the fallback. */
export function formatAddr(party: unknown, fallback: unknown): string {
  return cut(partyAddress(party) || textIn(fallback), LONGEST).trim();
}

function partyAddress(party: unknown): string {
  if (!isFields(party)) return textIn(party);
  const address = party.address ?? party;
  return isFields(address) ? joined(address) : textIn(address);
}

function joined(address: Fields): string {
  const text = (...names: string[]) => textIn(ciGet(address, names));
  const street = [
    text('street'),
    text('buildingNumber'),
    text('addressDescription', 'additionalInformation', 'landmark'),
  ];
  const city = text('regionCity', 'city');
  const governorate = text('governate', 'governorate');
  const country = text('country');
  const isEgypt = country.toUpperCase() === 'EG';
  const streetLine = street.filter(Boolean).join(' ');
  // "Egypt" alone is no address.
  const isBare = !(streetLine || city || governorate) && (isEgypt || !country);
  const countryName = isBare ? '' : isEgypt ? 'مصر' : country;
  return [streetLine, city, governorate || countryName].filter(Boolean).join('، ');
}
