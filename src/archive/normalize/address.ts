import { lineOfAddress } from '../../documents/buyer';
import { type Fields, isFields } from '../../shared/records';
import { cut } from '../../shared/text';
import { ciGet, textIn } from './lookup';

const LONGEST = 120;

/** A party's address in one line, else the fallback. */
export function formatAddr(party: unknown, fallback: unknown): string {
  return cut(withoutRepeats(partyAddress(party) || textIn(fallback)), LONGEST).trim();
}

/** What stands for a building that nobody named. */
const BUILDING = ' 1، ';

/**
 * An address that its owner wrote in one line stands in the document as street, city and governorate, each of them the
 * whole line: it reads as he wrote it. Also for addresses that are already joined, which may be cut.
 */
export function withoutRepeats(address: string): string {
  const isCut = address.length >= LONGEST - 1;
  for (let end = address.indexOf(BUILDING); end > 0; end = address.indexOf(BUILDING, end + 1)) {
    const street = address.slice(0, end);
    const places = address.slice(end + BUILDING.length);
    if ((isCut && street.startsWith(places)) || `${places}، `.startsWith(`${street}، `))
      return lineOfAddress({ street, governate: places.slice(street.length + 2) });
  }
  return address;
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
