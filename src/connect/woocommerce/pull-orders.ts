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
  /** The newest change that was read, or the day to begin with; see `placeOf` for a pass under way. */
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

/**
 * Reads the orders changed since the cursor; rejects when the shop can't be reached. Many change in one second,
 * and a shop that lists them by their change gives those in another sequence on each page. So they are read by
 * their ids, up to the newest change that there was before the first page.
 */
export async function pullOrders(
  config: WooConfig,
  { cursor, cursorPage, wants = () => true, invoiced, take, fetch: fetchFn }: PullOptions,
): Promise<{ ok: true; cursor: string | null; cursor_page: number; more: boolean } | Failure> {
  const place = placeOf(cursor);
  const list = async (query: Record<string, string>) => {
    const answer = await pullOrdersPage(config, {
      after: secondBefore(place.from),
      query: { dates_are_gmt: 'true', ...query },
      fetch: fetchFn,
    });
    if (!answer.ok) throw new Refusal(answer.error);
    return answer.rows;
  };
  const itemsOf = async (order: Fields): Promise<PulledItem[]> => {
    const item = await mapOrderToQueued(order, config);
    if (listOf(order.refunds).length === 0) return [item];
    const amount = (await invoiced?.(item)) ?? null;
    if (amount) return creditNotes(order, amount, config, fetchFn);
    // Given back as a whole before it was ever invoiced.
    return amount === null && order.status === 'refunded' ? [] : [item];
  };
  /** Takes a page's orders; false after the last one. */
  const readPage = async (page: number): Promise<boolean> => {
    // Each page begins with the last order of the one before it.
    const ask = () => list({ orderby: 'id', order: 'asc', offset: String(page * (ORDERS_PER_PAGE - 1)) });
    let rows = await ask();
    // It doesn't where orders have left the list meanwhile: those behind them moved up.
    while (page > 0 && !(Number(rows[0]?.id) <= place.lastId)) {
      if (!(await readPage(page - 1))) return false;
      rows = await ask();
    }
    await take((await Promise.all(rows.filter(wants).map(itemsOf))).flat());
    place.lastId = Math.max(place.lastId, Number(rows.at(-1)?.id) || 0);
    return rows.length >= ORDERS_PER_PAGE;
  };

  try {
    place.until ||= newestChange(await list({ orderby: 'modified', order: 'desc', per_page: '1' }));
    const pass = await wooPass({
      cursor: place.from,
      // Older versions read in another sequence, and kept no id.
      cursorPage: place.lastId && cursorPage,
      fetchPage: async ({ page }) => ({ more: await readPage(page), max_modified: place.until }),
    });
    const reached = pass.more ? `${place.from}|${place.until}|${place.lastId}` : pass.cursor;
    return { ok: true, ...pass, cursor: reached };
  } catch (error) {
    if (error instanceof Refusal) return { ok: false, error: error.message };
    throw error;
  }
}

/** The shop answered, but not with what was asked for. */
class Refusal extends Error {}

/** A pass that ran out of pages keeps where it began, where it will end and the last id that it read. */
function placeOf(cursor: unknown): { from: string; until: string; lastId: number } {
  const [from = '', until = '', lastId] = asText(cursor).split('|');
  return { from, until, lastId: Number(lastId) || 0 };
}

function newestChange([order = {}]: readonly Fields[]): string {
  return asText(order.date_modified_gmt) || asText(order.date_created_gmt);
}

/** The shop leaves out the very second that it is asked from, and others may have changed in it since. */
function secondBefore(cursor: string): string {
  const text = cursor.trim().replace(/Z$/, '');
  const moment = Date.parse(text.length === 10 ? `${text}T00:00:00Z` : `${text}Z`);
  return Number.isNaN(moment) ? '' : new Date(moment - 1000).toISOString().slice(0, 19);
}
