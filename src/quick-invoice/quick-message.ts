import type { QuickInvoice } from '../localfirst/messages';
import { digitsOf, typedFigure, westernDigits } from '../shared/typed-figure';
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

/** What the owner still has to write; empty when the invoice can go. */
export function missingIn({ buyerType, buyerName, buyerId, kind, reference, lines }: QuickForm): string {
  if (!buyerName.trim() && buyerType !== 'P')
    return 'اكتب اسم الشركة أو العميل (أو اختر فاتورة سابقة من الأعلى).';
  if (buyerType === 'B' && digitsOf(buyerId).length !== 9)
    return 'فاتورة الشركات (B2B) تتطلب الرقم الضريبي من 9 أرقام — أو اختر «مستهلك نهائي B2C».';
  if (!lines.some(isBilled)) return 'أدخل سعر وحدة أكبر من صفر لبند واحد على الأقل.';
  if (kind === 'credit' && !reference.trim())
    return 'اكتب الرقم الإلكتروني (UUID) للفاتورة اللي الإشعار ده بيخصها، أو انسخها من الأعلى.';
  return '';
}

export function messageOf(form: QuickForm, defaultCode: string): QuickInvoice {
  const { kind, buyerType, lines } = form;
  return {
    internal_id: form.number.trim(),
    doc_kind: kind === 'receipt' ? 'receipt' : 'invoice',
    doc_type: kind === 'credit' ? 'C' : 'I',
    buyer_type: buyerType,
    buyer_id: westernDigits(form.buyerId).replace(/\s/g, ''),
    buyer_name: form.buyerName.trim() || CONSUMER,
    buyer_address: form.address.trim() || defaultAddress(buyerType),
    wht_rate: form.withholding,
    ...(kind === 'credit' && { references: [form.reference.trim()] }),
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
      };
    }),
  };
}
