import type { Failure } from '../../shared/messages';
import { type Fields, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { Fetch } from '../pull/ask-outside';
import type { PulledItem } from '../pull/pulled-item';
import { wooPass } from '../pull/woo-paging';
import { mapOrderToQueued } from './map-order';
import { ORDERS_PER_PAGE, pullOrdersPage, type WooConfig } from './orders';
import { creditNotes } from './refunds';

interface PullOptions {
  /** The newest change that was read, or the day to begin with. */
  cursor?: unknown;
  cursorPage?: unknown;
  /** Tells which of the changed orders are to be invoiced; all without it. */
  wants?(order: Fields): boolean;
  /** The pounds for which an order was invoiced; 0 while it waits, null when it never came. */
  invoiced?(order: PulledItem): Promise<number | null>;
  /** Gets the orders of each page as they come. */
  take(items: PulledItem[]): Promise<void>;
  fetch?: Fetch;
}

/** Reads the orders changed since the cursor; rejects when the shop can't be reached. */
export async function pullOrders(
  config: WooConfig,
  { cursor, cursorPage, wants = () => true, invoiced, take, fetch: fetchFn }: PullOptions,
): Promise<{ ok: true; cursor: string | null; cursor_page: number; more: boolean } | Failure> {
  const after = secondBefore(cursor);
  const read = (page: number, perPage = ORDERS_PER_PAGE) =>
    pullOrdersPage(config, { page, perPage, after, byChange: true, fetch: fetchFn });
  const itemsOf = async (order: Fields): Promise<PulledItem[]> => {
    const item = await mapOrderToQueued(order, config);
    if (listOf(order.refunds).length === 0) return [item];
    const amount = (await invoiced?.(item)) ?? null;
    if (amount) return creditNotes(order, amount, config, fetchFn);
    // Given back as a whole before it was ever invoiced.
    return amount === null && order.status === 'refunded' ? [] : [item];
  };
  let refusal: Failure | null = null;
  let lastRead: unknown;
  let hasShifted = false;

  const pass = await wooPass({
    cursor,
    cursorPage,
    fetchPage: async ({ page }) => {
      const answer = await read(page + 1);
      if (!answer.ok) {
        refusal = answer;
        return null;
      }
      // An order that changes goes to the end, and one behind it slips onto a page that was read already.
      if (lastRead !== undefined && !hasShifted) {
        const before = await read(page * ORDERS_PER_PAGE, 1);
        hasShifted = !before.ok || before.rows[0]?.id !== lastRead;
      }
      lastRead = answer.rows.at(-1)?.id;
      const wanted = answer.rows.filter(wants);
      await take((await Promise.all(wanted.map(itemsOf))).flat());
      const changes = answer.rows.map((row) => asText(row.date_modified_gmt) || asText(row.date_created_gmt));
      return {
        more: answer.rows.length >= ORDERS_PER_PAGE,
        max_modified: changes.sort((a, b) => (a < b ? -1 : 1)).at(-1),
      };
    },
  });
  if (refusal) return refusal;
  // Then all of it is read again; what is queued already stays as it is.
  return hasShifted
    ? { ok: true, cursor: asText(cursor) || null, cursor_page: 0, more: true }
    : { ok: true, ...pass };
}

/** The shop leaves out the very second that it is asked from, and others may have changed in it since. */
function secondBefore(cursor: unknown): string {
  const text = asText(cursor).trim().replace(/Z$/, '');
  const moment = Date.parse(text.length === 10 ? `${text}T00:00:00Z` : `${text}Z`);
  return Number.isNaN(moment) ? '' : new Date(moment - 1000).toISOString().slice(0, 19);
}
