import { type Fields, fieldsOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { Fetch } from '../pull/ask-outside';
import type { PulledItem } from '../pull/pulled-item';
import { mapOrderToQueued } from './map-order';
import { pullRefunds, type WooConfig } from './orders';

/**
 * The credit notes of an order that was invoiced for `invoiced` pounds. What had been given back before is
 * not in that invoice, and needs none. Rejects when the shop refuses, so that the order is read again.
 */
export async function creditNotes(
  order: Fields,
  invoiced: number,
  config: WooConfig,
  fetchFn?: Fetch,
): Promise<PulledItem[]> {
  const answer = await pullRefunds(config, order.id, fetchFn);
  if (!answer.ok) throw new Error(answer.error);
  const refunds = answer.rows.toSorted((a, b) => Number(a.id) - Number(b.id));
  let leftOut = Number(order.total) - invoiced;
  const later = refunds.filter((refund) => {
    if (amountOf(refund) > leftOut + PIASTRE) return true;
    leftOut -= amountOf(refund);
    return false;
  });
  const notes = await Promise.all(later.map((refund) => mapOrderToQueued(noteOf(refund, order), config)));
  // The owner changed the invoice in another way than the shop did: only he knows what it already leaves out.
  return leftOut > PIASTRE
    ? notes.map((note) => ({ ...note, problems: [...(note.problems ?? []), 'CREDIT_EXCEEDS_REFERENCED'] }))
    : notes;
}

const PIASTRE = 0.011;

function amountOf({ amount, total }: Fields): number {
  return Math.abs(Number(amount ?? total) || 0);
}

/** A refund says neither who bought nor in which currency: its order does. */
function noteOf(refund: Fields, { number, id, currency, billing }: Fields): Fields {
  const parent = asText(number) || asText(id);
  return {
    ...refund,
    type: 'shop_order_refund',
    number: `${parent}-${asText(refund.id)}`,
    parent_number: parent,
    total: -amountOf(refund),
    currency,
    billing: fieldsOf(billing),
  };
}
