import type { Failure } from '../../shared/messages';
import { type Fields, listOf } from '../../shared/records';
import type { Destination } from '../pull/connected-system';
import { type Reached, type Reading, readAgain, readChangedOrders, type TakePage } from './changed-orders';
import { mapOrderToQueued, type PulledOrder } from './map-order';
import type { WooConfig } from './orders';
import { withCreditNotes } from './refunds';

interface PullOptions extends Reading {
  /** The ids of orders that are read whenever they were changed. */
  again?: readonly number[];
  /** Gets those of them for which the shop has answered. */
  noteRead?(ids: readonly number[]): Promise<void>;
  /** Tells which of the changed orders are to be invoiced; all without it. */
  wants?(order: Fields): boolean;
  invoiced?: Destination['invoiced'];
  /** Gets the orders of each page as they come. */
  take(items: PulledOrder[]): Promise<void>;
}

export const CANCELLED = 'cancelled';

/** Hands on the invoices and credit notes of the orders changed since the cursor. */
export async function pullOrders(
  config: WooConfig,
  { again = [], noteRead, wants = () => true, invoiced, take, ...reading }: PullOptions,
): Promise<Reached | Failure> {
  const takePage: TakePage = async (orders, smallestAmount) => {
    const shop = { ...config, smallestAmount };
    const itemsOf = async (order: Fields): Promise<PulledOrder[]> => {
      const isCancelled = order.status === CANCELLED;
      const item = await mapOrderToQueued(order, shop);
      const told = [isCancelled ? asCancelled(item) : item];
      if (listOf(order.refunds).length === 0) return told;
      const invoice = (await invoiced?.(item)) ?? null;
      // Given back as a whole before it was ever invoiced.
      if (!invoice?.pounds) return invoice === null && order.status === 'refunded' ? [] : told;
      const { sale, notes, unneeded } = await withCreditNotes(order, invoice, shop, reading.fetch);
      // Some may wait here since before the owner copied the invoice.
      const known = await Promise.all(unneeded.map(async (note) => ((await invoiced?.(note)) ? note : [])));
      return [isCancelled ? asCancelled(sale, notes) : sale, ...notes, ...known.flat()];
    };
    await take((await Promise.all(orders.filter(wants).map(itemsOf))).flat());
  };
  await noteRead?.(await readAgain(config, again, takePage, reading.fetch));
  return readChangedOrders(config, reading, takePage);
}

/** What was given back before has credit notes of its own. */
function asCancelled(sale: PulledOrder, notes: readonly PulledOrder[] = []): PulledOrder {
  const total = notes.reduce((sum, { source_total }) => sum + (source_total?.total ?? 0), 0);
  const source_total = { total, currency: sale.source_total?.currency ?? 'EGP' };
  return { ...sale, recallable: undefined, cancelled: true, source_total };
}
