import { currencyOf, formatMoney, formatNumber, NOTHING } from './amounts';
import { buyerName } from './item';
import type { QueueDetailLine, QueueItem } from './records';

export interface Fact {
  label: string;
  value: string;
  /** A code, an amount or a date: it keeps its own direction. */
  mono: boolean;
}

export interface InvoiceDetailView {
  facts: Fact[];
  lines: { title: string; code: string; facts: Fact[] }[];
  totals: Fact[];
  /** The invoice came without its details: nothing is made up for it. */
  missing: boolean;
}

export function detailView(item: QueueItem): InvoiceDetailView {
  const { detail } = item;
  const currency = currencyOf(item);
  const money = (label: string, amount: unknown) => mono(label, formatMoney(amount, currency));

  const { gross, fee } = detail ?? {};
  const facts = [
    { label: 'العميل', value: buyerName(item), mono: false },
    mono('الدولة', item.country),
    mono('رقم الدفعة', detail?.payment_id),
    mono('رقم الفاتورة عندنا', detail?.document_number),
    mono('تاريخ الدفع', detail?.paid_at?.slice(0, 16).replace('T', ' ')),
    ...(gross == null ? [] : [money('المبلغ المدفوع', gross)]),
    ...(fee == null ? [] : [money('رسوم Paymob المخصومة', fee)]),
  ].filter(({ value }) => value);

  const lineFacts = (line: QueueDetailLine) => [
    mono('الكمية', formatNumber(line.quantity)),
    money('سعر الوحدة', line.unit_price),
    money('الصافي', line.net),
    money(
      line.vat_rate != null ? `ضريبة القيمة المضافة ${line.vat_rate}%` : 'ضريبة القيمة المضافة',
      line.vat,
    ),
    money('الإجمالي', line.total),
  ];
  return {
    facts,
    lines: (detail?.lines ?? []).map((line) => ({
      title: line.description || NOTHING,
      code: line.item_code ?? '',
      facts: lineFacts(line),
    })),
    totals: detail
      ? [
          money('الصافي', detail.net),
          money('ضريبة القيمة المضافة', detail.vat),
          money('الإجمالي', detail.total ?? item.total),
        ]
      : [],
    missing: !detail,
  };
}

function mono(label: string, value = ''): Fact {
  return { label, value, mono: true };
}
