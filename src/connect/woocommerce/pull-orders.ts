import type { Failure } from '../../shared/messages';
import { type Fields, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { Destination } from '../pull/connected-system';
import { type Reached, type Reading, readChangedOrders } from './changed-orders';
import { mapOrderToQueued, type PulledOrder } from './map-order';
import type { WooConfig } from './orders';
import { creditNotes } from './refunds';

/** Orders of these states came to nothing. A shop may have states of its own for those on their way. */
export const CALLED_OFF = ['cancelled', 'failed', 'trash'];

interface PullOptions extends Reading {
  /** Tells which of the changed orders are to be invoiced; all without it. */
  wants?(order: Fields): boolean;
  invoiced?: Destination['invoiced'];
  /** Gets the orders of each page as they come. */
  take(items: PulledOrder[]): Promise<void>;
  /** Gets the ids of those that were called off. */
  withdraw?: Destination['withdraw'];
}

/** Hands on the invoices and credit notes of the orders changed since the cursor. */
export async function pullOrders(
  config: WooConfig,
  { wants = () => true, invoiced, take, withdraw, ...reading }: PullOptions,
): Promise<Reached | Failure> {
  return readChangedOrders(config, reading, async (orders, smallestAmount) => {
    const shop = { ...config, smallestAmount };
    const itemsOf = async (order: Fields): Promise<PulledOrder[]> => {
      const item = await mapOrderToQueued(order, shop);
      if (listOf(order.refunds).length === 0) return [item];
      const invoice = (await invoiced?.(item)) ?? null;
      if (invoice?.pounds) return creditNotes(order, invoice, shop, reading.fetch);
      // Given back as a whole before it was ever invoiced.
      return invoice === null && order.status === 'refunded' ? [] : [item];
    };
    const isCalledOff = ({ status }: Fields) => CALLED_OFF.includes(asText(status));
    const calledOff = orders
      .filter(isCalledOff)
      .map(async (order) => (await mapOrderToQueued(order, shop)).id);
    if (calledOff.length > 0) await withdraw?.(await Promise.all(calledOff));
    const sold = orders.filter((order) => !isCalledOff(order) && wants(order));
    await take((await Promise.all(sold.map(itemsOf))).flat());
  });
}
