import { nationalIdIn, taxNumberIn } from '../documents/buyer';
import { isItemCode } from '../documents/catalog/item-codes';
import type { QuickInvoice } from '../localfirst/messages';
import { NO_COUNTRY, WRONG_NATIONAL_ID } from '../queue/problem-texts';
import { typedFigure, westernDigits } from '../shared/typed-figure';
import {
  CONSUMER,
  defaultAddress,
  discountOf,
  type QuickForm,
  type QuickFormLine,
  taxOf,
} from './quick-form';

/** A line without a quantity or a price says nothing. */
function isBilled({ quantity, unitPrice }: QuickFormLine): boolean {
  return typedFigure(quantity) > 0 && typedFigure(unitPrice) > 0;
}

/** What the owner still has to write, and the field where he writes it. */
export interface Missing {
  text: string;
  field: string;
}

export const WHICH_SALE = 'قول الأول: الفاتورة دي بدل الأصلية ولا لبيعة تانية؟';

/** Null when the invoice can go. */
export function missingIn({
  buyerType,
  buyerName,
  buyerId,
  country,
  kind,
  reference,
  sameSale,
  lines,
}: QuickForm): Missing | null {
  if (sameSale === '') return { text: WHICH_SALE, field: 'qvn-qi-same' };
  if (!buyerName.trim() && buyerType !== 'P')
    return { text: 'اكتب اسم الشركة أو العميل (أو اختر فاتورة سابقة من الأعلى).', field: 'qvn-qi-bname' };
  if (buyerType === 'B' && !taxNumberIn(buyerId))
    return {
      text: 'فاتورة الشركات (B2B) تتطلب الرقم الضريبي من 9 أرقام — أو اختر «مستهلك نهائي B2C».',
      field: 'qvn-qi-brid',
    };
  if (buyerType === 'P' && buyerId.trim() && !nationalIdIn(buyerId))
    return { text: WRONG_NATIONAL_ID, field: 'qvn-qi-brid' };
  if (buyerType === 'F' && !country) return { text: NO_COUNTRY, field: 'qvn-qi-country' };
  if (!lines.some(isBilled))
    return { text: 'أدخل سعر وحدة أكبر من صفر لبند واحد على الأقل.', field: 'qvn-qi-unitPrice-0' };
  const noCode = typedCodes(lines).find(({ code }) => !isItemCode(code));
  if (noCode)
    return {
      text: `«${noCode.code}» مش كود صنف. الكود بيبدأ بـ EG- أو بيبقى أرقام GS1 (من 8 لـ 14 رقم).`,
      field: noCode.field,
    };
  if (kind === 'credit' && !reference.trim())
    return {
      text: 'اكتب رقم الفاتورة الأصلية على البوابة (UUID)، أو انسخها من الأعلى.',
      field: 'qvn-qi-reference',
    };
  return null;
}

function typedCodes(lines: readonly QuickFormLine[]): { code: string; field: string }[] {
  return lines
    .map((line, index) => ({ line, code: line.itemCode.trim(), field: `qvn-qi-code-${index}` }))
    .filter(({ line, code }) => code !== '' && isBilled(line))
    .map(({ code, field }) => ({ code, field }));
}

/** Asks about codes that are none of the owner's, as far as this device knows them: he may have mistyped one. */
export function strangeCodes({ lines }: QuickForm, known: readonly { code: string }[]): Missing | null {
  const own = new Set(known.map(({ code }) => code.toLowerCase()));
  const strange = typedCodes(lines).filter(({ code }) => !own.has(code.toLowerCase()));
  if (!strange[0] || own.size === 0) return null;
  const codes = [...new Set(strange.map(({ code }) => code))].join('، ');
  return {
    text: `مش من أكوادك المسجّلة: ${codes}. راجع، ولو متأكد اضغط تاني.`,
    field: strange[0].field,
  };
}

export function messageOf(form: QuickForm, defaultCode: string): QuickInvoice {
  const { kind, buyerType, lines } = form;
  return {
    internal_id: form.number.trim(),
    doc_kind: kind === 'receipt' ? 'receipt' : 'invoice',
    doc_type: kind === 'credit' ? 'C' : 'I',
    buyer_type: buyerType,
    buyer_id: buyerType === 'F' ? form.buyerId.trim() : westernDigits(form.buyerId).replace(/\s/g, ''),
    buyer_name: form.buyerName.trim() || CONSUMER,
    buyer_address: form.address.trim() || defaultAddress(buyerType),
    ...(buyerType === 'F' && { buyer_country: form.country }),
    wht_rate: form.withholding,
    ...(kind === 'credit' && { references: [form.reference.trim()] }),
    ...(form.copyOf && form.sameSale !== 'no' && { copy_of: form.copyOf }),
    ...(form.seller && { seller: form.seller }),
    lines: lines.filter(isBilled).map((line) => {
      const { taxType, subType, rate } = taxOf(line.tax);
      return {
        description: line.description.trim() || 'مبيعات',
        itemCode: line.itemCode.trim() || defaultCode,
        unitType: line.unitType,
        quantity: typedFigure(line.quantity),
        unitPrice: typedFigure(line.unitPrice),
        discount: discountOf(line),
        taxType,
        subType,
        taxRate: rate,
        tableRate: line.tableRate,
      };
    }),
  };
}
