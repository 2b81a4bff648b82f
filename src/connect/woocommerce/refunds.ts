import { problemsFound } from '../../documents/problem-codes';
import { roundingOf } from '../../documents/total-problem';
import { REFUND_RATES_UNCLEAR } from '../../queue/status';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { Fetch } from '../pull/ask-outside';
import type { Invoiced } from '../pull/connected-system';
import { documentOf } from '../pull/wanted';
import { mapOrderToQueued, type PulledOrder } from './map-order';
import { pullRefunds, type WooConfig } from './orders';
import { linesOfAmount } from './refunded-amount';

/** An order that was invoiced, as the shop has it now. */
interface WithCreditNotes {
  sale: PulledOrder;
  notes: PulledOrder[];
  /** On what the invoice leaves out already, and so needs none. */
  unneeded: PulledOrder[];
}

/** Rejects when the shop refuses, so that the order is read again. */
export async function withCreditNotes(
  order: Fields,
  invoice: Invoiced,
  config: WooConfig,
  fetchFn?: Fetch,
): Promise<WithCreditNotes> {
  const answer = await pullRefunds(config, order.id, fetchFn);
  if (!answer.ok) throw new Error(answer.error);
  // Pieces may come back without money for them.
  const refunds = answer.rows.filter(amountOf).toSorted((a, b) => Number(a.id) - Number(b.id));
  const { added = 0, rest = 0 } = (await mapOrderToQueued(order, config)).source_total?.rounded ?? {};
  const rounding = roundingOf(invoice.lines.length) + Math.abs(added) + rest;
  let whole = Number(order.total);
  const isLeftOut = (amount: number) =>
    whole - invoice.pounds > rounding && amount <= whole - invoice.pounds + rounding;
  const later = refunds.filter((refund) => {
    if (!isLeftOut(amountOf(refund))) return true;
    whole -= amountOf(refund);
    return false;
  });
  const noteOf = (refund: Fields) => {
    const given = asGivenBack(refund, order);
    return namesProducts(refund)
      ? mapOrderToQueued(given, config)
      : noteOfAmount(given, linesOfAmount(amountOf(refund), whole, invoice.lines), config);
  };
  // The owner changed the invoice in another way than the shop did: only he knows what it already leaves out.
  const isUnclear = whole - invoice.pounds > rounding;
  const leftOut = refunds.filter((refund) => !later.includes(refund));
  const sale = await mapOrderToQueued(
    { ...order, refunds: leftOut.map((refund) => ({ total: amountOf(refund) })) },
    config,
  );
  const notesOf = async (given: readonly Fields[], isTooMuch: boolean) => {
    const told = problemsFound({ CREDIT_EXCEEDS_REFERENCED: isTooMuch });
    const notes = await Promise.all(given.map(noteOf));
    return notes.map((note) => ({ ...note, problems: [...(note.problems ?? []), ...told] }));
  };
  return {
    // The owner has decided on it, whatever was left out then.
    sale: { ...sale, recallable: undefined },
    notes: await notesOf(later, isUnclear),
    unneeded: await notesOf(leftOut, true),
  };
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

async function noteOfAmount(
  refund: Fields,
  { lines, isUnclear }: ReturnType<typeof linesOfAmount>,
  config: WooConfig,
) {
  const withoutLines = { line_items: [], fee_lines: [], shipping_lines: [] };
  const note = await mapOrderToQueued({ ...refund, ...withoutLines }, config);
  return {
    ...note,
    document: { ...documentOf(note), lines },
    ...(isUnclear && { problems: [...(note.problems ?? []), REFUND_RATES_UNCLEAR] }),
  };
}

/** A refund says neither who bought nor how it is priced: its order does. */
function asGivenBack(refund: Fields, order: Fields): Fields {
  const { number, id, currency, prices_include_tax, billing, meta_data } = order;
  const parent_number = asText(number) || asText(id);
  return {
    ...refund,
    type: 'shop_order_refund',
    number: `${parent_number}-${asText(refund.id)}`,
    parent_id: id,
    parent_number,
    total: -amountOf(refund),
    currency,
    prices_include_tax,
    billing: fieldsOf(billing),
    meta_data,
  };
}
