import { formatMoney } from '../queue/amounts';
import { type PrintableInvoice, VOID } from './printable';

/** What the owner sends his customer about an invoice. */
export function summaryText(invoice: PrintableInvoice): string {
  const { title, invNo, date, buyerName, buyerRin, knowsTax, net, vat, total, uuid, currency } = invoice;
  const { tableTax, other, wht, isVoid } = invoice;
  const money = (amount: number) => formatMoney(amount, currency);
  return [
    `${title} رقم: ${invNo}`,
    isVoid && VOID,
    `التاريخ: ${date}`,
    `السادة / ${buyerName}${buyerRin && ` (ر.ض: ${buyerRin})`}`,
    knowsTax && `صافي القيمة: ${money(net)}`,
    knowsTax && `ضريبة القيمة المضافة: ${money(vat)}`,
    tableTax > 0 && `ضريبة الجدول: ${money(tableTax)}`,
    other > 0 && `رسوم أخرى: ${money(other)}`,
    other < 0 && `خصومات أخرى: -${money(-other)}`,
    wht > 0 && `خصم تحت حساب الضريبة (T4): -${money(wht)}`,
    `${isVoid ? 'الإجمالي' : 'الإجمالي المستحق'}: ${money(total)}`,
    uuid && `رقم المستند على البوابة (UUID): ${uuid}`,
  ]
    .filter(Boolean)
    .join('\n');
}
