import { digitsOf } from '../../shared/typed-figure';
import type { ExporterDocument } from '../document/exporter-document';
import { codeOf, firstText } from '../document/reading';
import type { Model10DraftRow } from '../model10/draft-rows';
import { isRegistration, type PartyMemory, restoreZeros } from './party-memory';
import { normalizePartyLookupKey } from './texts';

/** The buyer of a sale or the supplier of a purchase. */
export interface RowParty {
  /** Digits: a registration number, a national id, or whatever the document gives. */
  id: string;
  isRegistered: boolean;
  nationalId: string;
  /** Whether earlier documents told the number. */
  isRecovered: boolean;
  nameKey: string;
  /** The side that may be abroad is. */
  isForeign: boolean;
}

export function partyOfRow(
  draft: Model10DraftRow,
  source: ExporterDocument,
  memory: PartyMemory,
  padShortRin: boolean,
): RowParty {
  const isSale = draft.direction === 'sales';
  const names = isSale ? [draft.customerName, source.receiverName] : [draft.supplierName, source.issuerName];
  const nameKey = normalizePartyLookupKey(firstText(...names, source.counterpartyName));
  const ids = isSale ? [draft.receiverId] : [draft.issuerId, draft.taxId];
  const given = digitsOf(firstText(...ids, source.counterpartyRin));
  const types = [firstText(draft.receiverType, source.receiverType), source.issuerType];
  const isForeign = types.some((type) => codeOf(type) === 'F');

  const id = padShortRin && !draft.isExport && !isForeign ? restoreZeros(given) : given;
  const nationalId = id.length === 14 ? id : '';
  const remembered = isRegistration(id) || nationalId ? '' : memory.rinOf(nameKey);
  return {
    id: remembered || id,
    isRegistered: remembered !== '' || isRegistration(id),
    nationalId,
    isRecovered: remembered !== '',
    nameKey,
    isForeign,
  };
}
