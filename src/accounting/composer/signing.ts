import { nationalIdIn, taxNumberIn } from '../../documents/buyer';
import { knownUnit } from '../../documents/codes/units';
import { CONSUMER } from '../../exports/upload-sheets/codes';
import { isPlaceholder } from '../../exports/upload-sheets/texts';
import type { QuickInvoice } from '../../localfirst/messages';
import { WRONG_NATIONAL_ID } from '../../queue/problem-texts';
import { rightTime } from '../../shared/right-time';
import { isolated } from '../../shared/text';
import { digitsOf, typedFigure } from '../../shared/typed-figure';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { utcDate } from '../../tax-engine/periods';
import { type AccountingPrefs, DEFAULT_CONSUMER_ADDRESS } from '../preferences';
import type { CompanyEntry } from '../records';
import { WITHHOLDING } from './choices';
import { isAbroad, type KnownParty, type ManualForm, type ManualFormLine, taxOf } from './manual-form';
import type { Missing } from './missing';

/** A company signs only what it sells. */
export function canBeSigned({ direction, kind }: ManualForm): boolean {
  return direction === 'sale' && kind !== 'customs';
}

/** What would make a document that the portal refuses. */
export function missingForSigning(form: ManualForm): Missing | null {
  const today = utcDate(new Date(rightTime()));
  if (form.dateIssued !== today)
    return {
      text: `الفاتورة بتتوقّع بتاريخ يوم توقيعها. خلّي تاريخ الإصدار ${isolated(today)}، أو احفظ المستند في الدفاتر بس.`,
      field: 'acc-man-date',
    };
  const buyerType = buyerTypeOf(form);
  const { counterpartyNationalId } = form;
  if (buyerType === 'P' && counterpartyNationalId.trim() && !nationalIdIn(counterpartyNationalId))
    return { text: WRONG_NATIONAL_ID, field: 'acc-man-party-nid' };
  if (buyerType === 'F' && !form.country)
    return {
      text: 'اختار دولة العميل الأجنبي، ولو هو في مصر اختار «فاتورة شركة (B2B)» في «نوع مستند ساب»، وراجع ضريبة البنود: «تصدير 0%» هتبقى 14%.',
      field: 'acc-man-party-country',
    };
  const strange = form.lines.findIndex(({ whtRate }) => !WITHHOLDING.some(({ value }) => value === whtRate));
  if (strange >= 0)
    return {
      text: `نسبة الخصم تحت حساب الضريبة في بند #${strange + 1} مش من النسب المعروفة. اختار نسبة من القائمة.`,
      field: `acc-man-wht-${strange}`,
    };
  if (lacksItsInvoice(form))
    return {
      text: 'الإشعار لازم يشير لفاتورته الأصلية على البوابة: اختارها من فواتيرك السابقة فوق.',
      field: 'acc-man-prev',
    };
  return null;
}

/**
 * Asks about a buyer without a number who never got an invoice without one: he may be a company. Whoever copied a
 * consumer's invoice for him has said that he is none.
 */
export function lacksNumber(
  form: ManualForm,
  parties: readonly KnownParty[],
  copiedName: string,
): Missing | null {
  const name = form.counterpartyName.trim();
  const isConsumer = (wanted: string) =>
    parties.some(
      (known) =>
        known.isConsumer && known.name.toLowerCase() === wanted.toLowerCase() && !known.counterpartyRin,
    );
  const isSure = form.kind === 'receipt' || form.sapDocTyp === CONSUMER || form.counterpartyNationalId.trim();
  if (buyerTypeOf(form) !== 'P' || isSure || isPlaceholder(name) || isConsumer(name)) return null;
  const before = parties.find((known) => known.counterpartyRin && name.includes(known.name));
  if (!before && isConsumer(copiedName)) return null;
  const hint = before ? ` (رقم «${before.name}» ${isolated(before.counterpartyRin)})` : '';
  return {
    text: `«${name}» من غير رقم ضريبي. لو شركة اكتب رقمها${hint} وراجع عنوانها، ولو مستهلك نهائي اضغط تاني.`,
    field: 'acc-man-party-rin',
  };
}

function buyerTypeOf(form: ManualForm): QuickInvoice['buyer_type'] {
  if (isAbroad(form)) return 'F';
  return taxNumberIn(form.counterpartyRin) ? 'B' : 'P';
}

export const isNote = ({ kind }: ManualForm) => kind === 'credit' || kind === 'debit';

export const lacksItsInvoice = (form: ManualForm) => isNote(form) && !form.copiedUuid;

/** The document for the queue, in pounds and before tax, so that it comes to what the books say. */
export function signingRequest(
  form: ManualForm,
  doc: LedgerDocument,
  { defaultB2cAddress }: AccountingPrefs,
  { rin, name }: Pick<CompanyEntry, 'rin' | 'name'>,
): QuickInvoice {
  const { internalId, kind, counterpartyName, counterpartyNationalId = '', receiverAddr, fxRate = 1 } = doc;
  const digits = digitsOf(form.counterpartyRin);
  const buyerType = buyerTypeOf(form);
  return {
    internal_id: internalId,
    // Books that were begun before their number was known have none.
    ...(/^\d{9}$/.test(rin) && { seller: rin, seller_name: name }),
    doc_kind: kind === 'receipt' ? 'receipt' : 'invoice',
    doc_type: kind === 'credit' ? 'C' : kind === 'debit' ? 'D' : 'I',
    buyer_type: buyerType,
    // A number from abroad may hold letters.
    buyer_id: (buyerType === 'F' ? form.counterpartyRin.trim() : digits) || counterpartyNationalId,
    buyer_name: counterpartyName,
    buyer_address: receiverAddr || defaultB2cAddress || DEFAULT_CONSUMER_ADDRESS,
    ...(buyerType === 'F' && { buyer_country: form.country }),
    wht_rate: Number(form.lines[0]?.whtRate),
    ...(isNote(form) && { references: [form.copiedUuid] }),
    lines: form.lines.map((line) => {
      const { taxType, subType, rate } = taxOf(line.tax);
      return {
        description: line.desc.trim() || 'مبيعات',
        itemCode: line.code,
        unitType: knownUnit(line.unit),
        quantity: typedFigure(line.qty),
        unitPrice: priceBeforeTax(line, form.priceMode) * fxRate,
        discount: (typedFigure(line.disc) || 0) * fxRate,
        ...{ taxType, subType, taxRate: rate },
        whtRate: Number(line.whtRate),
      };
    }),
  };
}

function priceBeforeTax(
  { qty, unitPrice, disc, tax }: ManualFormLine,
  mode: ManualForm['priceMode'],
): number {
  const [quantity, price, discount] = [typedFigure(qty), typedFigure(unitPrice), typedFigure(disc) || 0];
  if (mode === 'exclusive') return price;
  const net = Math.max(quantity * price - discount, 0) / (1 + taxOf(tax).rate / 100);
  return (net + discount) / quantity;
}
