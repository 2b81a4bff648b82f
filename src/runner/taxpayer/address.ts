import type { Address } from '../../documents/tax-document';
import { type Fields, isFields } from '../../shared/records';
import { asText } from '../../shared/text';

/** The portal in Arabic shows the secondary name, so that is what invoices carry where there is one. */
export function arabicName(primary: unknown, secondary: unknown): string {
  return asText(secondary).trim() || asText(primary).trim();
}

/** A branch's address as it stands in a document; null when something that it needs is missing. */
export function formatBranchAddress(branch: Fields): Address | null {
  if (!isFields(branch.address)) return null;
  const given = branch.address;
  const text = (name: string) => asText(given[name]);
  const required = {
    branchID: asText(branch.branchNumber),
    country: text('countryCode'),
    governate:
      arabicName(given.governorateNamePrimaryLang, given.governorateNameSecondaryLang) ||
      text('foreignGovernorateName'),
    regionCity: arabicName(given.cityNamePrimaryLang, given.cityNameSecondaryLang) || text('foreignCityName'),
    street: text('streetName'),
    buildingNumber: text('buildingNo'),
  };
  const { branchID: _, ...needed } = required;
  if (Object.values(needed).includes('')) return null;
  const more = {
    postalCode: text('postalCode').trim(),
    floor: text('floorNo').trim(),
    room: text('flatNo').trim(),
    landmark: text('streetName2').trim(),
    additionalInformation: text('additionalInformation').trim(),
  };
  return { ...required, ...Object.fromEntries(Object.entries(more).filter(([, value]) => value)) };
}
