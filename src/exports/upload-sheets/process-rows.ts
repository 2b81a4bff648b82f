/*
 * Sorts the drafts of one sheet into rows to upload, excluded purchases and notes for the owner.
 * Each draft is completed, then passes the owner's exclusion, the automatic one and the test for a
 * repeated key; only a row that gets through all three is checked and kept. Counts gathered on the
 * way become summary notes at the end.
 */
import { moneyText } from '../../shared/money-text';
import type { Model10DraftRow } from '../model10/draft-rows';
import { errorsOf, warningsOf } from './checks';
import { completeRow, excludedPurchase, NOT_DEDUCTIBLE } from './complete-row';
import type { SheetContext } from './context';
import type { ExcludedPurchase, SapUploadRow, SheetNotes } from './row';

export interface ProcessedRows {
  rows: SapUploadRow[];
  notes: SheetNotes;
  excluded: ExcludedPurchase[];
}

/** The rows of one sheet as the portal accepts them, with what the owner should know about them. */
export function processRows(drafts: readonly Model10DraftRow[], context: SheetContext): ProcessedRows {
  const { settings } = context;
  const result: ProcessedRows = { rows: [], notes: { errors: [], warnings: [], info: [] }, excluded: [] };
  // These are the arrays of the result itself, so pushing to them fills `result.notes`.
  const { errors, warnings, info } = result.notes;
  const counts = { recovered: 0, filled: 0, withoutNumber: 0 };
  /** By the key that the portal takes once. */
  const seen = new Map<string, SapUploadRow>();

  for (const draft of drafts) {
    const { source, row, isFilled, reason } = completeRow(draft, context);
    const { party, override } = source;
    // Counted ahead of the exclusions, so rows that are left out further down count as well.
    if (party.isRecovered) counts.recovered += 1;
    // Such a row leaves no note and isn't listed among the excluded purchases.
    if (override.excluded === true) continue;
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
        msg: `فاتورة ${invNum}: الخصم الكبير محسوب في الصافي، وخانة الخصم 0، لتفادي رفض ساب.`,
      });
    // Built from the cleaned number, so two different raw numbers can meet in one key. The same
    // number may stand twice if the document type or `commType` differs.
    const key = `${row.docTyp}|${invNum}|${row.commType}`;
    const namesake = seen.get(key);
    if (namesake) {
      // The same id and raw number mean one row met twice, and dropping it loses nothing.
      // Otherwise another document holds the key, and this one's tax would be missing from the
      // sheet.
      const isSame = namesake.rowId === rowId && namesake.rawInvNum === row.rawInvNum;
      const isDoubted = settings.doubted.has(row.uuid);
      const code = isSame ? 'DUPLICATE_KEY_SKIPPED' : 'NUMBER_NOT_UNIQUE';
      const reason = isDoubted ? inDoubt(row) : leftOut(row, namesake);
      const msg = isSame ? `تم تجاهل تكرار مطابق لمفتاح ساب (${key}).` : reason;
      // Without a sale the return declares too little; without a purchase only the company pays more.
      const found = isSame || isDoubted || row.direction === 'purchase' ? warnings : errors;
      found.push({ code, rowId, invNum, msg });
      continue;
    }
    // Only kept rows take a key, so the first one holds it. The map lives for one call, so
    // separate sheets don't clash.
    seen.set(key, row);

    const note = (text: string) => ({ rowId, invNum, msg: `فاتورة ${invNum || '—'}: ${text}` });
    // Errors don't remove the row. They stay on it as plain texts and are repeated in the notes
    // with the invoice number in front.
    row.rowErrors = errorsOf(row, party.nationalId !== '');
    row.rowWarnings = warningsOf(row, settings.periodKey);
    errors.push(...row.rowErrors.map(note));
    warnings.push(...row.rowWarnings.map(note));
    result.rows.push(row);
  }
  info.push(...summaryNotes(counts, settings.defaultB2cAddress));
  return result;
}

function inDoubt({ rawInvNum, custName }: SapUploadRow): string {
  return `فاتورة ${rawInvNum} (${custName}): كتبتها بنفسك، وشبهها على البوابة. مش في الشيت لحد ما تقول في الدفتر هما نفس المستند ولا لأ.`;
}

/**
 * Names both invoices and the tax left out, so that the owner can enter the missing one by hand.
 */
function leftOut({ rawInvNum, custName, taxVal }: SapUploadRow, namesake: SapUploadRow): string {
  return `فاتورة ${rawInvNum} (${custName}): البوابة بتعتبر رقمها نفس رقم فاتورة ${namesake.rawInvNum} (${namesake.custName}). ضريبتها ${moneyText(taxVal)} ج.م مش في الشيت، ضيفها بنفسك على البوابة برقم مختلف.`;
}

function summaryNotes(
  { recovered, filled, withoutNumber }: { recovered: number; filled: number; withoutNumber: number },
  localAddress: string,
) {
  const notes = [
    {
      count: recovered,
      code: 'AUTO_RIN_RECOVERED',
      msg: `فواتير استُكمل رقمها الضريبي (9 أرقام) من سجل المتعاملين: ${recovered}.`,
    },
    {
      count: filled,
      code: 'AUTO_ADDRESS_FILLED',
      msg: `فواتير استُكمل عنوانها الإلزامي تلقائياً (${localAddress}): ${filled}، لقبول شيت ساب بدون رفض.`,
    },
    {
      count: withoutNumber,
      code: 'AUTO_NON9RIN_PURCHASE_EXCLUDED',
      msg: `فواتير مشتريات مستبعدة من شيت رفع ساب: ${withoutNumber}، بدون رقم تسجيل ضريبي 9 أرقام للمورد (تبقى محفوظة بالكامل في الدفاتر والمصروفات للإقرار السنوي).`,
    },
  ];
  // A count of zero gives no note: 3 recovered, 0 filled and 1 without a number make two.
  return notes.filter(({ count }) => count > 0).map(({ code, msg }) => ({ code, msg }));
}
