/*
 * Settles the cells that tell who the other party is, from the registration number to the address.
 * What the owner typed goes first, then what the draft, the document or the memory of parties
 * gives. `registration` has to run before the address functions, because they depend on the final
 * number and document type that it returns.
 */
import { digitsOf } from '../../shared/typed-figure';
import type { ExporterDocument } from '../document/exporter-document';
import { firstText } from '../document/reading';
import type { Model10DraftRow } from '../model10/draft-rows';
import { COMPANY_INVOICE, CONSUMER, FOREIGN_COMPANY, FOREIGN_PERSON, WITHOUT_NUMBER } from './codes';
import type { SapCells } from './columns';
import type { SapRowOverride, SheetSettings } from './options';
import type { RowParty } from './party';
import { type PartyMemory, restoreZeros } from './party-memory';
import { LONGEST_ADDRESS, sanitizeSapText } from './texts';

export interface RowSource {
  draft: Model10DraftRow;
  doc: ExporterDocument;
  party: RowParty;
  override: SapRowOverride;
}

/** The row's registration number, and its document type, which may change for want of one. */
export function registration(
  { draft, party, override }: RowSource,
  docTyp: string,
  settings: SheetSettings,
): Pick<SapCells, 'docTyp' | 'custRegNo'> {
  // Typed digits win over everything and leave the document type alone. With `padShortRin`,
  // 12345678 becomes 012345678.
  const typed = digitsOf(override.custRegNo);
  if (typed) return { docTyp, custRegNo: settings.padShortRin ? restoreZeros(typed) : typed };
  // An unregistered party's `id` may be a national id or other digits, which must not land in this
  // column.
  const custRegNo = party.isRegistered ? party.id : '';
  if (draft.direction !== 'sales') return { docTyp, custRegNo };

  // A document type set by the owner is never changed, not even an empty one.
  const heals = settings.autoHealSalesDocTyp && override.docTyp === undefined;
  if (docTyp === COMPANY_INVOICE && !custRegNo && heals)
    return { docTyp: draft.isExport || party.isForeign ? FOREIGN_COMPANY : CONSUMER, custRegNo };
  // Types in `WITHOUT_NUMBER` get an empty cell even when the party's number is known.
  return { docTyp, custRegNo: WITHOUT_NUMBER.includes(docTyp) ? '' : custRegNo };
}

/** Name, ids and phone of the party as the sheet shows them. */
export function partyCells({ draft, doc, party, override }: RowSource) {
  const isSale = draft.direction === 'sales';
  const nobody = isSale ? 'مستهلك نهائي' : 'مورد';
  // With `??` an empty override counts as an answer: it clears the ids and the phone, while an
  // empty name still ends as the general word for the party.
  const name = override.custName ?? (isSale ? draft.customerName : draft.supplierName);
  return {
    custName: sanitizeSapText(name, 80) || nobody,
    custFileNo: sanitizeSapText(override.custFileNo ?? doc.counterpartyFileNo, 25),
    nationalId: sanitizeSapText(
      override.nationalId ?? firstText(party.nationalId, doc.counterpartyNationalId),
      20,
    ),
    phone: sanitizeSapText(override.phone ?? doc.counterpartyPhone, 20),
  };
}

/** The address as typed by the owner, else the document's, else one of the party's earlier documents. */
export function addressOf(
  { draft, party, override }: RowSource,
  custRegNo: string,
  { addrOverrides }: SheetSettings,
  memory: PartyMemory,
): string {
  const written =
    draft.direction === 'sales'
      ? [draft.customerAddr, draft.receiverAddr]
      : [draft.supplierAddr, draft.issuerAddr];
  // An empty address typed for the row ends the search too, and leaves the cell to
  // `filledAddress`. Otherwise an address typed for the document beats one typed for the tax id,
  // and the memory comes last.
  const address =
    override.address ??
    firstText(
      addrOverrides[firstText(draft.uuid, draft.rawInvoiceNumber)],
      custRegNo ? addrOverrides[custRegNo] : '',
      ...written,
      memory.addressOf(custRegNo, party.nameKey),
    );
  return sanitizeSapText(address, LONGEST_ADDRESS);
}

/** What stands in for an empty address, where the options allow it. */
export function filledAddress({ draft, party }: RowSource, docTyp: string, settings: SheetSettings): string {
  const isConsumer = draft.direction === 'sales' && WITHOUT_NUMBER.includes(docTyp);
  // The first option covers every row; the second only sales whose type carries no number, so
  // purchases are filled by the first alone.
  if (!settings.autoFillMissingAddress && !(settings.autoFillB2cAddress && isConsumer)) return '';
  const isAbroad =
    docTyp === FOREIGN_PERSON || docTyp === FOREIGN_COMPANY || draft.isExport || party.isForeign;
  return isAbroad ? settings.defaultExportAddress : settings.defaultB2cAddress;
}
