import { REFUND_RATES_UNCLEAR } from '../../queue/status';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { Fetch } from '../pull/ask-outside';
import type { Invoiced } from '../pull/connected-system';
import type { PulledItem } from '../pull/pulled-item';
import { documentOf } from '../pull/wanted';
import { mapOrderToQueued } from './map-order';
import { pullRefunds, type WooConfig } from './orders';
import { linesOfAmount } from './refunded-amount';

/**
 * The credit notes of an order that was invoiced. What had been given back before is not in that invoice, and
 * needs none. Rejects when the shop refuses, so that the order is read again.
 */
export async function creditNotes(
  order: Fields,
  invoice: Invoiced,
  config: WooConfig,
  fetchFn?: Fetch,
): Promise<PulledItem[]> {
  const answer = await pullRefunds(config, order.id, fetchFn);
  if (!answer.ok) throw new Error(answer.error);
  const refunds = answer.rows.toSorted((a, b) => Number(a.id) - Number(b.id));
  const rounding = roundingIn(config);
  let leftOut = Number(order.total) - invoice.pounds;
  const later = refunds.filter((refund) => {
    if (amountOf(refund) > leftOut + rounding) return true;
    leftOut -= amountOf(refund);
    return false;
  });
  const notes = await Promise.all(
    later.map((refund) =>
      namesProducts(refund)
        ? mapOrderToQueued(noteOf(refund, order), config)
        : noteOfAmount(refund, order, invoice, config),
    ),
  );
  // The owner changed the invoice in another way than the shop did: only he knows what it already leaves out.
  return leftOut > rounding
    ? notes.map((note) => ({ ...note, problems: [...(note.problems ?? []), 'CREDIT_EXCEEDS_REFERENCED'] }))
    : notes;
}

function roundingIn({ smallestAmount = 0.01 }: WooConfig): number {
  return 0.011 + smallestAmount / 2;
}

function amountOf({ amount, total }: Fields): number {
  return Math.abs(Number(amount ?? total) || 0);
}

/** Set to refunded by hand, or given back as an amount, an order names none. */
function namesProducts({ line_items, fee_lines, shipping_lines }: Fields): boolean {
  return [line_items, fee_lines, shipping_lines]
    .flatMap(listOf)
    .map(fieldsOf)
    .some(({ total, total_tax }) => Number(total) || Number(total_tax));
}

async function noteOfAmount(refund: Fields, order: Fields, invoice: Invoiced, config: WooConfig) {
  const withoutLines = { line_items: [], fee_lines: [], shipping_lines: [] };
  const note = await mapOrderToQueued({ ...noteOf(refund, order), ...withoutLines }, config);
  const amount = amountOf(refund);
  const { lines, isUnclear } = linesOfAmount(amount, invoice, roundingIn(config));
  return {
    ...note,
    document: { ...documentOf(note), lines },
    ...(isUnclear && { problems: [...(note.problems ?? []), REFUND_RATES_UNCLEAR], refunded: amount }),
  };
}

/** A refund says neither who bought nor in which currency: its order does. */
function noteOf(refund: Fields, { number, id, currency, billing, meta_data }: Fields): Fields {
  const parent = asText(number) || asText(id);
  return {
    ...refund,
    type: 'shop_order_refund',
    number: `${parent}-${asText(refund.id)}`,
    parent_number: parent,
    total: -amountOf(refund),
    currency,
    billing: fieldsOf(billing),
    meta_data,
  };
}
