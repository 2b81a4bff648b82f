import { numberOf } from '../shared/records';
import { currencyOf, formatMoney, formatNumber, NOTHING } from './amounts';
import { buyerName } from './item';
import type { QueueAmounts, QueueDetailLine, QueueItem } from './records';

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

  // What any of them has stands in all, so that the figures of lines and totals stay below each other.
  const has = (name: 'table_tax' | 'other' | 'withheld') =>
    [detail, ...(detail?.lines ?? [])].some((amounts) => amounts?.[name]);
  const amountFacts = ({ net, vat, table_tax, other = 0, withheld = 0, total }: QueueAmounts, rate = '') => [
    money('الصافي', net),
    money(`ضريبة القيمة المضافة${rate}`, vat),
    ...(has('table_tax') ? [money('ضريبة الجدول', table_tax ?? 0)] : []),
    ...(has('other') ? [money(other < 0 ? 'خصومات أخرى' : 'رسوم أخرى', other)] : []),
    ...(has('withheld') ? [money('خصم تحت حساب الضريبة', -withheld)] : []),
    money('الإجمالي', total),
  ];
  const lineFacts = (line: QueueDetailLine) => [
    mono('الكمية', formatNumber(line.quantity)),
    money('سعر الوحدة', line.unit_price),
    ...amountFacts(line, line.vat_rate != null ? ` ${line.vat_rate}%` : ''),
  ];
  return {
    facts,
    lines: (detail?.lines ?? []).map((line) => ({
      title: line.description || NOTHING,
      code: line.item_code ?? '',
      facts: lineFacts(line),
    })),
    totals: detail ? amountFacts({ ...detail, total: detail.total ?? numberOf(item.total) }) : [],
    missing: !detail,
  };
}

function mono(label: string, value = ''): Fact {
  return { label, value, mono: true };
}
