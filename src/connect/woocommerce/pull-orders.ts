import type { Failure } from '../../shared/messages';
import { type Fields, listOf } from '../../shared/records';
import type { Destination } from '../pull/connected-system';
import { type Reached, type Reading, readChangedOrders } from './changed-orders';
import { mapOrderToQueued, type PulledOrder } from './map-order';
import type { WooConfig } from './orders';
import { withCreditNotes } from './refunds';

interface PullOptions extends Reading {
  /** Tells which of the changed orders are to be invoiced; all without it. */
  wants?(order: Fields): boolean;
  invoiced?: Destination['invoiced'];
  /** Gets the orders of each page as they come. */
  take(items: PulledOrder[]): Promise<void>;
}

/** Hands on the invoices and credit notes of the orders changed since the cursor. */
export async function pullOrders(
  config: WooConfig,
  { wants = () => true, invoiced, take, ...reading }: PullOptions,
): Promise<Reached | Failure> {
  return readChangedOrders(config, reading, async (orders, smallestAmount) => {
    const shop = { ...config, smallestAmount };
    const itemsOf = async (order: Fields): Promise<PulledOrder[]> => {
      const item = await mapOrderToQueued(order, shop);
      if (listOf(order.refunds).length === 0) return [item];
      const invoice = (await invoiced?.(item)) ?? null;
      if (invoice?.pounds) return withCreditNotes(order, invoice, shop, reading.fetch);
      // Given back as a whole before it was ever invoiced.
      return invoice === null && order.status === 'refunded' ? [] : [item];
    };
    await take((await Promise.all(orders.filter(wants).map(itemsOf))).flat());
  });
}
