import type { ExporterDocument } from '../document/exporter-document';
import { firstText } from '../document/reading';
import type { Model10DraftRow } from '../model10/draft-rows';
import type { SapCells } from './columns';

export type SapCodes = Pick<SapCells, 'docTyp' | 'taxTyp' | 'typSch' | 'statType' | 'commType'>;

/** Types of document. */
export const COMPANY_INVOICE = '1';
export const DEBIT_NOTE = '2';
export const CREDIT_NOTE = '3';
export const CUSTOMS_PERMIT = '4';
export const CONSUMER = '5';
export const GOVERNMENT = '6';
export const FOREIGN_PERSON = '7';
export const FOREIGN_COMPANY = '8';
/** Buyers who have no registration number in the portal's eyes. */
export const WITHOUT_NUMBER: readonly string[] = [CONSUMER, FOREIGN_PERSON, FOREIGN_COMPANY];
/** A type of statement, and one of commodity. */
const SETTLEMENT = '5';
export const EXPORTED = '2';
/** Types of commodity without VAT: exports and exemptions. */
export const UNTAXED: readonly string[] = [EXPORTED, '7'];

/** The codes that follow from the document, unless the owner chose one for it. */
export function automaticCodes(
  draft: Model10DraftRow,
  source: ExporterDocument,
  party: { isRegistered: boolean; isCustoms: boolean },
): SapCodes {
  const isSale = draft.direction === 'sales';
  const codes = {
    taxTyp: firstText(source.sapTaxTyp, draft.TaxType),
    typSch: firstText(source.sapTypSch, draft.SchCommTyp),
    statType: firstText(source.sapStatTyp, draft.StatTyp),
    commType: firstText(source.sapCommTyp, draft.CommTyp),
  };
  const local = (commType: string) => {
    if (isSale) return commType === '3' ? '1' : commType;
    return commType === '1' && !draft.isDebitNote ? '3' : commType;
  };
  return {
    ...codes,
    commType: local(codes.commType),
    ...documentType(draft, source, { ...party, isSale }),
  };
}

/** A note stays one whatever was chosen for it, or the return would add what the note takes back. */
function documentType(
  draft: Model10DraftRow,
  source: ExporterDocument,
  { isSale, isRegistered, isCustoms }: { isSale: boolean; isRegistered: boolean; isCustoms: boolean },
): Partial<SapCodes> & { docTyp: string } {
  if (isCustoms) return { docTyp: CUSTOMS_PERMIT, statType: '2' };
  if (draft.isCreditNote) return { docTyp: CREDIT_NOTE, statType: SETTLEMENT };
  if (draft.isDebitNote) return { docTyp: DEBIT_NOTE };
  const chosen = firstText(source.sapDocTyp);
  if (chosen) return { docTyp: chosen };
  if (!isSale) return { docTyp: COMPANY_INVOICE };
  if (draft.isExport) {
    const isCompany = draft.receiverType === 'B' || source.foreignKind === 'company';
    return { docTyp: isCompany ? FOREIGN_COMPANY : FOREIGN_PERSON, statType: '4', commType: EXPORTED };
  }
  return { docTyp: isRegistered ? COMPANY_INVOICE : CONSUMER };
}

/** The owner's own codes for the row. A credit note is always a settlement. */
export function chosenCodes(codes: SapCodes, override: Partial<SapCodes>): SapCodes {
  const pick = (field: keyof SapCodes) => firstText(override[field], codes[field]);
  const docTyp = pick('docTyp');
  return {
    docTyp,
    taxTyp: pick('taxTyp'),
    typSch: pick('typSch'),
    statType: docTyp === CREDIT_NOTE ? SETTLEMENT : pick('statType'),
    commType: pick('commType'),
  };
}
