import type { ProblemCode } from '../../documents/problem-codes';
import type { Party } from '../../documents/tax-document';
import { type SourceTotal, totalProblem } from '../../documents/total-problem';
import { vatRateOf } from '../../documents/vat-rate';
import { normalizeItemKey } from '../../localfirst/queue/item-identity';
import { type Fields, fieldsOf, figureOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { PulledDocument, PulledItem, PulledLine } from '../pull/pulled-item';
import { buyerOf } from './buyer';
import { governorateOf } from './governorates';
import type { WooConfig } from './orders';
import { roundedOff } from './rounded-off';
import { soldAt } from './sold-at';
import { safeTaxRate, vatOf } from './tax-rate';

const PARTLY_REFUNDED = 'ORDER_PARTLY_REFUNDED';
/** A product for nothing, which older versions held. */
const FREE_GIFT = 'WOO_ZERO_NET_SAFE';

/** What the ids of a connection's invoices begin with; the shop's own id follows. */
export function keyStart(connId: unknown): string {
  return `woo:${asText(connId) || 'default'}:`;
}

export interface PulledOrder extends PulledItem {
  /** What versions up to 0.1.12 read otherwise: by that they knew whether an order had changed. */
  former: { receiver: Party; problems: readonly ProblemCode[] };
}

/** One order of the shop as the device's queue takes it. */
export async function mapOrderToQueued(given: unknown, config: WooConfig = {}): Promise<PulledOrder> {
  const { connId, isSoldWhenPaid, smallestAmount } = config;
  const order = fieldsOf(given);
  const currency = (asText(order.currency) || 'EGP').toUpperCase();
  const isRefund = order.type === 'shop_order_refund' || Number(order.total) < 0 || Boolean(order.parent_id);
  const found = new Set<ProblemCode>(currency === 'EGP' ? [] : ['CURRENCY_NOT_EGP']);
  if (!isRefund && listOf(order.refunds).length > 0) found.add(PARTLY_REFUNDED);
  const total = figureOf(order.total);
  if (total === null && order.total) found.add('INVOICE_UNREADABLE');
  const items = fieldsIn(order.line_items);
  const fees = [...fieldsIn(order.fee_lines), ...fieldsIn(order.shipping_lines)].filter(({ total }) =>
    Number(total),
  );
  const lines = [
    ...items.map((line) => itemLine(line, currency, isRefund, found)),
    ...fees.flatMap((fee) => feeLine(fee, currency, isRefund, found)),
  ];
  const billing = fieldsOf(order.billing);
  const internalId = asText(order.number) || asText(order.id);
  const parent = isRefund ? asText(order.parent_number) : '';
  const document: PulledDocument = {
    documentType: isRefund ? 'c' : 'i',
    internalId,
    dateTimeIssued: soldAt(order, isSoldWhenPaid, '_gmt'),
    receiver: buyerOf(order),
    references: parent ? [parent] : [],
    extraDiscount: lines.length ? '0' : couponsOf(order),
    lines,
  };
  const said = total === null ? undefined : { total: leftOf(total, order), currency };
  const rounded = roundedOff(order, [...items, ...fees], lines, smallestAmount);
  const source_total = said && { ...said, rounded };
  const withTotal = (problems: readonly ProblemCode[], known: SourceTotal | undefined) => {
    const problem = problems.length === 0 && lines.length > 0 && totalProblem(document, known);
    return problem ? [problem] : problems;
  };
  return {
    id: await normalizeItemKey(keyStart(connId) + (asText(order.id) || asText(order.number))),
    internal_id: internalId,
    source: 'woo',
    status: 'review',
    doc_kind: 'invoice',
    recallable: true,
    problems: withTotal(
      [...found].filter((code) => code !== FREE_GIFT),
      source_total,
    ),
    document,
    ...(source_total && { source_total }),
    ...(Boolean(order.parent_id) && {
      original_id: await normalizeItemKey(keyStart(connId) + asText(order.parent_id)),
    }),
    buyer_address: {
      governate: governorateOf(asText(billing.state).trim()),
      regionCity: asText(billing.city).trim(),
      street: `${asText(billing.address_1)} ${asText(billing.address_2)}`.trim(),
    },
    former: { receiver: buyerOf({ billing }), problems: withTotal([...found], said) },
  };
}

function itemLine(line: Fields, currency: string, isRefund: boolean, problems: Set<ProblemCode>): PulledLine {
  const given = isRefund ? withoutSigns(line) : line;
  const quantity = Number(given.quantity) || 1;
  const net = Number(given.subtotal ?? given.total ?? 0);
  const total = Number(given.total ?? net);
  const discount = Math.max(0, net - total);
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
    taxes: taxesOf(given, problems),
  };
}

/** Fees and shipping are lines of their own; shipping has its name under another field. */
function feeLine(fee: Fields, currency: string, isRefund: boolean, problems: Set<ProblemCode>): PulledLine[] {
  const given = withoutSigns(fee);
  const amount = Number(given.total) || 0;
  if (amount === 0) return [];
  const isDeduction = !isRefund && Number(fee.total) < 0;
  if (isDeduction) problems.add('NEGATIVE_LINE_NOT_SUPPORTED_YET');
  return [
    {
      description: asText(fee.name) || asText(fee.method_title) || 'Fee',
      itemCode: asText(fee.eta_item_code),
      unitType: 'EA',
      quantity: '1',
      currency,
      unitPriceEgp: (isDeduction ? -amount : amount).toFixed(5),
      taxes: taxesOf(given, problems),
    },
  ];
}

const AMOUNTS = ['quantity', 'subtotal', 'total', 'subtotal_tax', 'total_tax'];

/** Everything that is given back stands below zero; the note as a whole takes it back. */
function withoutSigns(line: Fields): Fields {
  const signed = AMOUNTS.filter((name) => line[name] !== undefined);
  return { ...line, ...Object.fromEntries(signed.map((name) => [name, Math.abs(Number(line[name]))])) };
}

/** Several taxes of one line, or a rate that VAT doesn't have, are not guessed into one. */
function taxesOf(line: Fields, problems: Set<ProblemCode>) {
  const { problem } = safeTaxRate(line);
  if (problem) problems.add(problem);
  // The line's own figure is rounded to what the shop shows, which may be whole pounds.
  const exact = fieldsIn(line.taxes)
    .map(({ subtotal, total }) => Number(subtotal || total))
    .filter(Boolean);
  const [tax = Number(line.subtotal_tax ?? line.total_tax ?? 0)] = exact;
  if (problem || !tax) return [];
  const rate = exact.length > 1 ? null : vatRateOf(Number(line.subtotal ?? line.total), Math.abs(tax));
  if (rate === null) problems.add('VAT_RATE_INVALID');
  return vatOf(rate);
}

/** What was given back before the order was invoiced belongs to no invoice. */
function leftOf(total: number, { refunds }: Fields): number {
  const given = fieldsIn(refunds).reduce((sum, refund) => sum + Math.abs(Number(refund.total) || 0), 0);
  return Math.max(0, Math.abs(total) - given);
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
