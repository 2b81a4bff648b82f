import type { Failure } from '../../shared/messages';
import type { Fields } from '../../shared/records';
import { asText } from '../../shared/text';
import type { Fetch } from '../pull/ask-outside';
import { wooPass } from '../pull/woo-paging';
import { ORDERS_PER_PAGE, pullOrdersPage, type WooConfig } from './orders';

export interface Reading {
  /** The newest change that was read, or the day to begin with; see `placeOf` for a pass under way. */
  cursor?: unknown;
  cursorPage?: unknown;
  fetch?: Fetch;
}

export type Reached = { ok: true; cursor: string | null; cursor_page: number; more: boolean };

/** Also told what the shop rounds its totals to, in pounds. */
export type TakePage = (orders: readonly Fields[], smallestAmount: number) => Promise<void>;

/**
 * Reads the orders changed since the cursor; rejects when the shop can't be reached. Many change in one second,
 * and a shop that lists them by their change gives those in another sequence on each page. So they are read by
 * their ids, up to the newest change that there was before the first page.
 */
export async function readChangedOrders(
  config: WooConfig,
  { cursor, cursorPage, fetch: fetchFn }: Reading,
  take: TakePage,
): Promise<Reached | Failure> {
  const place = placeOf(cursor);
  const list = async (query: Record<string, string>, asShown = false) => {
    const answer = await pullOrdersPage(config, {
      after: secondBefore(place.from),
      asShown,
      query: { dates_are_gmt: 'true', ...query },
      fetch: fetchFn,
    });
    if (!answer.ok) throw new Refusal(answer.error);
    return answer.rows;
  };

  try {
    const [newest = {}] = await list({ orderby: 'modified', order: 'desc', per_page: '1' }, true);
    place.until ||= asText(newest.date_modified_gmt) || asText(newest.date_created_gmt);
    const smallestAmount = smallestAmountIn(asText(newest.total) || '0.00');

    /** False after the last page. */
    const readPage = async (page: number): Promise<boolean> => {
      // Each page begins with the last order of the one before it.
      const ask = () => list({ orderby: 'id', order: 'asc', offset: String(page * (ORDERS_PER_PAGE - 1)) });
      let orders = await ask();
      // It doesn't where orders have left the list meanwhile: those behind them moved up.
      while (page > 0 && !(Number(orders[0]?.id) <= place.lastId)) {
        if (!(await readPage(page - 1))) return false;
        orders = await ask();
      }
      await take(orders, smallestAmount);
      place.lastId = Math.max(place.lastId, Number(orders.at(-1)?.id) || 0);
      return orders.length >= ORDERS_PER_PAGE;
    };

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

/**
 * Hands on these orders, whenever they were changed, and tells for which of them the shop has answered: that it refuses
 * keeps no others back.
 */
export async function readAgain(
  config: WooConfig,
  ids: readonly number[],
  take: TakePage,
  fetchFn?: Fetch,
): Promise<number[]> {
  const answered: number[] = [];
  for (let start = 0; start < ids.length; start += ORDERS_PER_PAGE) {
    const asked = ids.slice(start, start + ORDERS_PER_PAGE);
    const query = { include: asked.join() };
    const shown = await pullOrdersPage(config, { asShown: true, query, fetch: fetchFn });
    const exact = await pullOrdersPage(config, { query, fetch: fetchFn });
    const [first] = shown.ok ? shown.rows : [];
    if (first && exact.ok) await take(exact.rows, smallestAmountIn(asText(first.total)));
    if (shown.ok && exact.ok) answered.push(...asked);
  }
  return answered;
}

/** The shop answered, but not with what was asked for. */
class Refusal extends Error {}

/** A pass that ran out of pages keeps where it began, where it will end and the last id that it read. */
function placeOf(cursor: unknown): { from: string; until: string; lastId: number } {
  const [from = '', until = '', lastId] = asText(cursor).split('|');
  return { from, until, lastId: Number(lastId) || 0 };
}

/** The shop leaves out the very second that it is asked from, and others may have changed in it since. */
function secondBefore(cursor: string): string {
  const text = cursor.trim().replace(/Z$/, '');
  const moment = Date.parse(text.length === 10 ? `${text}T00:00:00Z` : `${text}Z`);
  return Number.isNaN(moment) ? '' : new Date(moment - 1000).toISOString().slice(0, 19);
}

/** "440" is of a shop that shows whole pounds, "440.00" of one that shows piastres. */
function smallestAmountIn(shown: string): number {
  const [, decimals = ''] = shown.split('.');
  return 10 ** -decimals.length;
}
