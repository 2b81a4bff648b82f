import { fieldsOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { r2 } from '../../tax-engine/cents';
import type { ExporterDocument } from '../document/exporter-document';
import { digitsOf, firstText } from '../document/reading';
import type { Model10DraftRow } from '../model10/draft-rows';
import { sapAmounts } from './amounts';
import { errorsOf, warningsOf } from './checks';
import { automaticCodes, CREDIT_NOTE, chosenCodes, EXPORTED } from './codes';
import { extractCairoMonthKey, formatSapDate } from './dates';
import { isNonDeductiblePurchase } from './deductible';
import type { SapRowOverride, SheetSettings } from './options';
import { partyOfRow } from './party';
import { addressOf, filledAddress, partyCells, type RowSource, registration } from './party-cells';
import { isRegistration, type PartyMemory } from './party-memory';
import type { ExcludedPurchase, SapUploadRow, SheetNotes } from './row';
import { CUSTOMS_PERMIT, sanitizeSapInvoiceNo, sanitizeSapText } from './texts';

export interface SheetContext {
  settings: SheetSettings;
  memory: PartyMemory;
  /** The documents behind the rows, by uuid and by number. */
  sources: ReadonlyMap<string, ExporterDocument>;
}

export interface ProcessedRows {
  rows: SapUploadRow[];
  notes: SheetNotes;
  excluded: ExcludedPurchase[];
}

/** The rows of one sheet as the portal accepts them, with what the owner should know about them. */
export function processRows(drafts: readonly Model10DraftRow[], context: SheetContext): ProcessedRows {
  const { settings, memory, sources } = context;
  const result: ProcessedRows = { rows: [], notes: { errors: [], warnings: [], info: [] }, excluded: [] };
  const { errors, warnings, info } = result.notes;
  const counts = { recovered: 0, filled: 0, withoutNumber: 0 };
  const seen = new Set<string>();

  for (const draft of drafts) {
    const doc = sources.get(draft.uuid) ?? sources.get(draft.rawInvoiceNumber) ?? {};
    const party = partyOfRow(draft, doc, memory, settings.padShortRin);
    if (party.isRecovered) counts.recovered += 1;

    const identified = identify({ draft, doc, party }, settings);
    if (identified.override.excluded === true) continue;
    const source: RowSource = { draft, doc, party, override: identified.override };
    const { row, isFilled, reason } = completeRow(source, identified, context);
    if (isFilled) counts.filled += 1;
    if (reason) {
      if (reason !== NOT_DEDUCTIBLE) counts.withoutNumber += 1;
      result.excluded.push(excludedPurchase(source, row, reason));
      continue;
    }

    const { rowId, invNum } = row;
    if (row.largeDiscountNormalized)
      info.push({
        code: 'LARGE_DISCOUNT_NORMALIZED',
        rowId,
        invNum,
        msg: `فاتورة ${invNum}: تم تطبيع الخصم الكبير بإدخال الصافي مباشرة بخصم 0 لتفادي رفض ساب.`,
      });
    const key = `${row.docTyp}|${invNum}|${row.commType}`;
    if (seen.has(key)) {
      const msg = `تم تجاهل تكرار مطابق لمفتاح ساب (${key}).`;
      warnings.push({ code: 'DUPLICATE_KEY_SKIPPED', rowId, invNum, msg });
      continue;
    }
    seen.add(key);

    const note = (text: string) => ({ rowId, invNum, msg: `فاتورة ${invNum || '—'}: ${text}` });
    row.rowErrors = errorsOf(row, party.nationalId !== '');
    row.rowWarnings = warningsOf(row, settings.periodKey);
    errors.push(...row.rowErrors.map(note));
    warnings.push(...row.rowWarnings.map(note));
    result.rows.push(row);
  }
  info.push(...summaryNotes(counts, settings.defaultB2cAddress));
  return result;
}

interface Identity {
  rowId: string;
  invNum: string;
  override: SapRowOverride;
  codes: ReturnType<typeof chosenCodes>;
}

/** The row's codes and number. Its id holds neither the owner's code nor number, so it outlives both. */
function identify({ draft, doc, party }: Omit<RowSource, 'override'>, settings: SheetSettings): Identity {
  const isPurchase = draft.direction === 'purchases';
  const isCustoms = isPurchase && (asText(doc.sapDocTyp) === CUSTOMS_PERMIT || doc.kind === 'customs');
  const automatic = automaticCodes(draft, doc, { isRegistered: party.isRegistered, isCustoms });
  const number = firstText(draft.rawInvoiceNumber, draft.invoiceNumber, doc.internalId);
  const invNum = sanitizeSapInvoiceNo(number, isPurchase, automatic.docTyp);
  const part = draft.splitKind ?? automatic.commType;
  const rowId = `${isPurchase ? 'P' : 'S'}|${draft.uuid || invNum}|${part}`;
  const override: SapRowOverride = fieldsOf(settings.rowOverrides[rowId]);
  const codes = chosenCodes(automatic, override);
  const typed = asText(override.invNum);
  return {
    rowId,
    invNum: typed ? sanitizeSapInvoiceNo(typed, isPurchase, codes.docTyp) : invNum,
    override,
    codes,
  };
}

const NOT_DEDUCTIBLE = 'مشتريات / إيصالات غير قابلة للخصم';

function completeRow(source: RowSource, { rowId, invNum, codes }: Identity, context: SheetContext) {
  const { draft, doc, override } = source;
  const { settings, memory } = context;
  const isSale = draft.direction === 'sales';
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
  return { row, isFilled: fill !== '', reason: exclusionReason(source, row, settings) };
}

const UNIT = 'وحدة';

/** Why a purchase stays off the sheet, if it does. */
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
  return isNonDeductiblePurchase(doc) && !digitsOf(override.custRegNo) ? NOT_DEDUCTIBLE : '';
}

function excludedPurchase({ draft, party }: RowSource, row: SapUploadRow, reason: string): ExcludedPurchase {
  const { rowId, uuid, invNum, rawInvNum, custName, docDate } = row;
  return {
    ...{ rowId, uuid, invNum, rawInvNum, custName, docDate, reason },
    partyIdRaw: party.id,
    has14Nid: party.nationalId !== '',
    netAmount: r2(Math.abs(draft.netAmount)),
    taxVal: r2(Math.abs(draft.taxAmount)),
  };
}

function summaryNotes(
  { recovered, filled, withoutNumber }: { recovered: number; filled: number; withoutNumber: number },
  localAddress: string,
) {
  const notes = [
    {
      count: recovered,
      code: 'AUTO_RIN_RECOVERED',
      msg: `تم استرجاع الرقم الضريبي (9 أرقام) تلقائياً لـ ${recovered} فاتورة من سجل المتعاملين.`,
    },
    {
      count: filled,
      code: 'AUTO_ADDRESS_FILLED',
      msg: `تم استكمال العنوان الإلزامي تلقائياً لـ ${filled} فاتورة (${localAddress}) لقبول شيت ساب بدون رفض.`,
    },
    {
      count: withoutNumber,
      code: 'AUTO_NON9RIN_PURCHASE_EXCLUDED',
      msg: `تم استبعاد ${withoutNumber} فاتورة مشتريات بدون رقم تسجيل ضريبي 9 أرقام للمورد تلقائياً من شيت رفع ساب (تبقى محفوظة بالكامل في الدفاتر والمصروفات للإقرار السنوي).`,
    },
  ];
  return notes.filter(({ count }) => count > 0).map(({ code, msg }) => ({ code, msg }));
}
