import { isFields } from '../../shared/records';
import { digitsOf } from '../../shared/typed-figure';
import type { ExporterDocument } from '../document/exporter-document';
import { codeOf, firstText } from '../document/reading';
import { LONGEST_ADDRESS, normalizePartyLookupKey, sanitizeSapText } from './texts';

/** Addresses that the owner typed, by a document's uuid or number, or by a party's tax id. */
export type AddressOverrides = Readonly<Record<string, unknown>>;

/** What earlier documents tell of a party whose number or address a later one lacks. */
export interface PartyMemory {
  /** The tax id that documents gave for a name; none when they gave different ones. */
  rinOf: (nameKey: string) => string;
  addressOf: (rin: string, nameKey: string) => string;
}

interface NamedParty {
  rin9: string;
  rinConflict: boolean;
  address: string;
}

/** Tax ids have nine digits; older records lost the zeros in front. */
export function restoreZeros(digits: string): string {
  return digits.length === 7 || digits.length === 8 ? digits.padStart(9, '0') : digits;
}

export function isRegistration(digits: string): boolean {
  return digits.length === 9;
}

/** Learns from the documents in their order: the first to give a value wins. */
export function rememberParties(
  docs: readonly unknown[],
  ownRin: string,
  addrOverrides: AddressOverrides,
): PartyMemory {
  const addresses = new Map<string, string>();
  const named = new Map<string, NamedParty>();
  // A company has far fewer parties than documents, and each name is costly to compare.
  const keys = new Map<string, string>();
  const keyOf = (name: string) => {
    const key = keys.get(name) ?? normalizePartyLookupKey(name);
    keys.set(name, key);
    return key;
  };
  for (const doc of docs) {
    if (!isFields(doc)) continue;
    const { id, name, ownAddresses } = partyOf(doc, ownRin);
    const rin = isRegistration(id) && id !== ownRin ? id : '';
    const nameKey = keyOf(name);
    const party = named.get(nameKey) ?? { rin9: '', rinConflict: false, address: '' };
    if (nameKey) named.set(nameKey, party);
    if (rin && party.rin9 && party.rin9 !== rin) party.rinConflict = true;
    party.rin9 ||= rin;

    if ((!rin || addresses.has(rin)) && (!nameKey || party.address)) continue;
    const typed = addrOverrides[firstText(doc.uuid, doc.internalId)];
    const typedForId = isRegistration(id) ? addrOverrides[id] : '';
    const address = sanitizeSapText(firstText(typed, typedForId, ...ownAddresses), LONGEST_ADDRESS);
    if (address && rin && !addresses.has(rin)) addresses.set(rin, address);
    party.address ||= address;
  }
  return {
    rinOf: (nameKey) => {
      const party = named.get(nameKey);
      return party && !party.rinConflict ? party.rin9 : '';
    },
    addressOf: (rin, nameKey) => addresses.get(rin) || named.get(nameKey)?.address || '',
  };
}

function partyOf(doc: ExporterDocument, ownRin: string) {
  const direction = firstText(doc._direction, doc.direction).toLowerCase();
  const isSale =
    direction === 'sent' || direction === 'sale' || (ownRin !== '' && digitsOf(doc.issuerId) === ownRin);
  const isForeign =
    Boolean(doc.isExport) || [doc.receiverType, doc.issuerType].some((type) => codeOf(type) === 'F');
  const id = digitsOf(firstText(isSale ? doc.receiverId : doc.issuerId, doc.counterpartyRin));
  return {
    id: isForeign ? id : restoreZeros(id),
    name: firstText(isSale ? doc.receiverName : doc.issuerName, doc.counterpartyName),
    ownAddresses: isSale
      ? [doc.receiverAddr, doc.customerAddr, doc.address]
      : [doc.issuerAddr, doc.supplierAddr, doc.address],
  };
}
