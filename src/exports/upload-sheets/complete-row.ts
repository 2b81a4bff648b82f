/*
 * Turns one draft row into a finished sheet row by joining the draft, the document behind it, its
 * party and the owner's override. The order is fixed: the party comes first, since the automatic
 * codes depend on whether it is registered; the codes lead to the number and the row's id; the id
 * finds the override; only then are registration, address and texts settled. A purchase may also
 * get a reason to stay off the sheet, but its row is completed all the same, as the list of
 * excluded purchases is built from it.
 */
import { fieldsOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { digitsOf } from '../../shared/typed-figure';
import { r2 } from '../../tax-engine/cents';
import { firstText } from '../document/reading';
import type { Model10DraftRow } from '../model10/draft-rows';
import { sapAmounts } from './amounts';
import { automaticCodes, CREDIT_NOTE, CUSTOMS_PERMIT, chosenCodes, EXPORTED, type SapCodes } from './codes';
import type { SheetContext } from './context';
import { extractCairoMonthKey, formatSapDate } from './dates';
import { isNonDeductiblePurchase } from './deductible';
import type { SapRowOverride, SheetSettings } from './options';
import { partyOfRow } from './party';
import { addressOf, filledAddress, partyCells, type RowSource, registration } from './party-cells';
import { isRegistration } from './party-memory';
import type { ExcludedPurchase, SapUploadRow } from './row';
import { sanitizeSapInvoiceNo, sanitizeSapText } from './texts';

interface RowIdentity {
  rowId: string;
  invNum: string;
  override: SapRowOverride;
  codes: SapCodes;
}

/** The row's codes and number. Its id holds neither the owner's code nor number, so it outlives both. */
function identifyRow(
  { draft, doc, party }: Omit<RowSource, 'override'>,
  settings: SheetSettings,
): RowIdentity {
  const isPurchase = draft.direction === 'purchases';
  const isCustoms = isPurchase && (asText(doc.sapDocTyp) === CUSTOMS_PERMIT || doc.kind === 'customs');
  const automatic = automaticCodes(draft, doc, { isRegistered: party.isRegistered, isCustoms });
  const number = firstText(draft.rawInvoiceNumber, draft.invoiceNumber, doc.internalId);
  const invNum = sanitizeSapInvoiceNo(number, isPurchase, automatic.docTyp);
  // Rows split from one document can share its uuid, so the part keeps their ids apart. A sale
  // with uuid `abc` and part `X` gets the id `S|abc|X`; without a uuid the cleaned number takes
  // its place.
  const part = draft.splitKind ?? automatic.commType;
  const rowId = `${isPurchase ? 'P' : 'S'}|${draft.uuid || invNum}|${part}`;
  // The override is stored under the id, so everything in the id has to come from automatic
  // values, before any choice of the owner is known.
  const override: SapRowOverride = fieldsOf(settings.rowOverrides[rowId]);
  const codes = chosenCodes(automatic, override);
  const typed = asText(override.invNum);
  // A typed number is cleaned for the chosen document type, which the owner may have changed too.
  // An empty one leaves the automatic number in place.
  return {
    rowId,
    invNum: typed ? sanitizeSapInvoiceNo(typed, isPurchase, codes.docTyp) : invNum,
    override,
    codes,
  };
}

/**
 * Also serves as a marker: `processRows` compares a reason with this text to tell these purchases
 * from those without a number.
 */
export const NOT_DEDUCTIBLE = 'مشتريات / إيصالات غير قابلة للخصم';

/** The row's cells with what they were made of, and why a purchase stays off the sheet, if it does. */
export function completeRow(draft: Model10DraftRow, { settings, memory, sources }: SheetContext) {
  // The uuid is tried before the raw number. When neither finds a document, the empty object lets
  // the row be built from the draft alone.
  const doc = sources.get(draft.uuid) ?? sources.get(draft.rawInvoiceNumber) ?? {};
  const party = partyOfRow(draft, doc, memory, settings.padShortRin);
  const { rowId, invNum, codes, override } = identifyRow({ draft, doc, party }, settings);
  const source: RowSource = { draft, doc, party, override };
  const isSale = draft.direction === 'sales';
  // This `docTyp` may differ from `codes.docTyp`, so in the row below it has to stand after
  // `...codes`, or the spread would undo the change.
  const { docTyp, custRegNo } = registration(source, codes.docTyp, settings);
  const ownAddress = addressOf(source, custRegNo, settings, memory);
  const fill = ownAddress ? '' : filledAddress(source, docTyp, settings);
  const date = firstText(draft.dateTimeIssued, doc.dateIssued, draft.dateIssued);
  const { amounts, largeDiscountNormalized } = sapAmounts(draft, codes.commType);
  const product = isSale ? 'مبيعات' : 'مشتريات';
  const row: SapUploadRow = {
    rowId,
    uuid: draft.uuid,
    direction: isSale ? 'sale' : 'purchase',
    source: firstText(doc.source, 'eta_portal'),
    isMixedSplit: draft.isMixedSplit,
    isCreditNote: docTyp === CREDIT_NOTE,
    isExport: codes.commType === EXPORTED,
    largeDiscountNormalized,
    rawInvNum: draft.rawInvoiceNumber || invNum,
    cairoYm: extractCairoMonthKey(date),
    ...codes,
    docTyp,
    invNum,
    custRegNo,
    ...partyCells(source),
    address: ownAddress || fill,
    docDate: formatSapDate(date, settings.dateFormat),
    prodName: sanitizeSapText(override.prodName ?? firstText(doc.sapProductName, product), 60) || product,
    prodCode: sanitizeSapText(override.prodCode ?? doc.sapProductCode, 30),
    pmu: sanitizeSapText(override.pmu ?? firstText(doc.sapUnit, UNIT), 20) || UNIT,
    ...amounts,
    rowErrors: [],
    rowWarnings: [],
  };
  return { source, row, isFilled: fill !== '', reason: exclusionReason(source, row, settings) };
}

const UNIT = 'وحدة';

/**
 * An empty reason means that the row stays. The missing number is tested first, so a purchase that
 * fails both tests is reported for its number. A customs permit needs no nine-digit number here,
 * but may still be left out as not deductible.
 */
function exclusionReason(
  { doc, party, override }: RowSource,
  row: SapUploadRow,
  settings: SheetSettings,
): string {
  if (row.direction === 'sale' || !settings.autoExcludeInvalidPurchases) return '';
  if (row.docTyp !== CUSTOMS_PERMIT && !isRegistration(row.custRegNo))
    return party.nationalId
      ? 'فاتورة مشتريات بالرقم القومي (B2C) — غير خاضعة لخصم المدخلات في ساب'
      : 'بدون رقم تسجيل ضريبي 9 أرقام للمورد — مستبعدة تلقائياً من شيت ساب ومحفوظة للمصروفات والسنوي';
  // Digits that the owner typed as the supplier's number keep such a purchase on the sheet.
  return isNonDeductiblePurchase(doc) && !digitsOf(override.custRegNo) ? NOT_DEDUCTIBLE : '';
}

/**
 * The amounts come from the draft and lose their sign: a net amount of -100 is listed as 100.
 */
export function excludedPurchase(
  { draft, party }: RowSource,
  row: SapUploadRow,
  reason: string,
): ExcludedPurchase {
  const { rowId, uuid, invNum, rawInvNum, custName, docDate } = row;
  return {
    ...{ rowId, uuid, invNum, rawInvNum, custName, docDate, reason },
    partyIdRaw: party.id,
    has14Nid: party.nationalId !== '',
    netAmount: r2(Math.abs(draft.netAmount)),
    taxVal: r2(Math.abs(draft.taxAmount)),
  };
}
