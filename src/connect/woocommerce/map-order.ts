import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { normalizeItemKey } from '../pull/item-identity';
import type { PulledDocument, PulledItem, PulledLine } from '../pull/pulled-item';
import { totalProblem } from '../pull/total-problem';
import type { WooConfig } from './orders';
import { knownRate, safeTaxRate } from './tax-rate';

/** One order of the shop as the device's queue takes it. */
export async function mapOrderToQueued(
  given: unknown,
  { connId }: Pick<WooConfig, 'connId'> = {},
): Promise<PulledItem> {
  const order = fieldsOf(given);
  const currency = (asText(order.currency) || 'EGP').toUpperCase();
  const isRefund = order.type === 'shop_order_refund' || Number(order.total) < 0 || Boolean(order.parent_id);
  const problems = new Set<string>(currency === 'EGP' ? [] : ['CURRENCY_NOT_EGP']);
  const lines = [
    ...fieldsIn(order.line_items).map((line) => itemLine(line, currency, isRefund, problems)),
    ...[...fieldsIn(order.fee_lines), ...fieldsIn(order.shipping_lines)].flatMap((fee) =>
      feeLine(fee, currency, isRefund, problems),
    ),
  ];
  const internalId = asText(order.number) || asText(order.id);
  const parent = isRefund ? asText(order.parent_number) : '';
  const document: PulledDocument = {
    documentType: isRefund ? 'c' : 'i',
    internalId,
    dateTimeIssued: asText(order.date_modified_gmt) || asText(order.date_created_gmt),
    receiver: receiverOf(fieldsOf(order.billing)),
    references: parent ? [parent] : [],
    extraDiscount: lines.length ? '0' : couponsOf(order),
    lines,
  };
  if (problems.size === 0 && lines.length) {
    const problem = totalProblem(document, order.total);
    if (problem) problems.add(problem);
  }
  return {
    id: await normalizeItemKey(
      `woo:${asText(connId) || 'default'}:${asText(order.id) || asText(order.number)}`,
    ),
    internal_id: internalId,
    source: 'woo',
    status: 'review',
    doc_kind: 'invoice',
    problems: [...problems],
    document,
  };
}

function receiverOf(billing: Fields): PulledDocument['receiver'] {
  const country = (asText(billing.country) || 'EG').toUpperCase();
  const person = `${asText(billing.first_name)} ${asText(billing.last_name)}`.trim();
  return {
    type: country !== 'EG' ? 'F' : billing.company ? 'B' : 'P',
    id: asText(billing.tax_id),
    name: person || asText(billing.company),
    address: { country },
  };
}

function itemLine(line: Fields, currency: string, isRefund: boolean, problems: Set<string>): PulledLine {
  const quantity = Number(line.quantity) || 1;
  const net = Number(line.subtotal ?? line.total ?? 0);
  const total = Number(line.total ?? net);
  const discount = Math.max(0, net - total);
  const { rate, problem } = safeTaxRate(line);
  if (problem) problems.add(problem);
  if (!isRefund && Math.min(net, total) < 0) problems.add('NEGATIVE_LINE_NOT_SUPPORTED_YET');
  const ownCode = asText(line.sku);
  return {
    description: asText(line.name) || 'Item',
    itemCode: asText(line.eta_item_code),
    ...(!line.eta_item_code && ownCode && { externalCode: ownCode }),
    unitType: 'EA',
    quantity: String(quantity),
    currency,
    unitPriceEgp: (quantity > 0 ? net / quantity : 0).toFixed(5),
    discAmount: discount > 0 ? discount.toFixed(5) : '0',
    taxes: taxesAt(rate),
  };
}

/** Fees and shipping are lines of their own; shipping has its name under another field. */
function feeLine(fee: Fields, currency: string, isRefund: boolean, problems: Set<string>): PulledLine[] {
  const amount = Math.abs(Number(fee.total) || 0);
  if (amount === 0) return [];
  if (!isRefund && Number(fee.total) < 0) problems.add('NEGATIVE_LINE_NOT_SUPPORTED_YET');
  const { rate } = safeTaxRate({ total: amount, total_tax: fee.total_tax, taxes: fee.taxes });
  return [
    {
      description: asText(fee.name) || asText(fee.method_title) || 'Fee',
      itemCode: asText(fee.eta_item_code),
      unitType: 'EA',
      quantity: '1',
      currency,
      unitPriceEgp: amount.toFixed(5),
      taxes: taxesAt(rate),
    },
  ];
}

function taxesAt(rate: string) {
  return Number(rate) > 0 ? [{ taxType: 'T1', subType: 'V009', rate: knownRate(rate) }] : [];
}

/** Coupons of an order with lines are in the lines' own discounts already. */
function couponsOf(order: Fields): string {
  const sum = fieldsIn(order.coupon_lines).reduce(
    (total, { discount }) => total + Math.abs(Number(discount) || 0),
    0,
  );
  return sum ? sum.toFixed(5) : '0';
}

function fieldsIn(value: unknown): Fields[] {
  return listOf(value).map(fieldsOf);
}
