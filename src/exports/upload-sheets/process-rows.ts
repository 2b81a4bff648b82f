import type { Model10DraftRow } from '../model10/draft-rows';
import { errorsOf, warningsOf } from './checks';
import {
  completeRow,
  excludedPurchase,
  identifyRow,
  NOT_DEDUCTIBLE,
  type SheetContext,
} from './complete-row';
import { partyOfRow } from './party';
import type { RowSource } from './party-cells';
import type { ExcludedPurchase, SapUploadRow, SheetNotes } from './row';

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
  /** The number as the document has it, by the key that the portal makes of it. */
  const seen = new Map<string, string>();

  for (const draft of drafts) {
    const doc = sources.get(draft.uuid) ?? sources.get(draft.rawInvoiceNumber) ?? {};
    const party = partyOfRow(draft, doc, memory, settings.padShortRin);
    if (party.isRecovered) counts.recovered += 1;

    const identified = identifyRow({ draft, doc, party }, settings);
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
    const namesake = seen.get(key);
    if (row.direction === 'sale' && namesake !== undefined && namesake !== row.rawInvNum) {
      const msg = `فاتورة ${row.rawInvNum}: البوابة بتاخد أول 25 حرف من الرقم، وده نفس رقم ${namesake} عندها. ضريبتها مش في الشيت، ضيفها بنفسك على البوابة برقم مختلف.`;
      errors.push({ code: 'NUMBER_NOT_UNIQUE', rowId, invNum, msg });
      continue;
    }
    if (namesake !== undefined) {
      const msg = `تم تجاهل تكرار مطابق لمفتاح ساب (${key}).`;
      warnings.push({ code: 'DUPLICATE_KEY_SKIPPED', rowId, invNum, msg });
      continue;
    }
    seen.set(key, row.rawInvNum);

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
