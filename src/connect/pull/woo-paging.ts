import { asText } from '../../shared/text';

/** One page of orders; `max_modified` is the newest change that is read once it was the last one. */
interface OrdersPage {
  more?: boolean;
  max_modified?: string;
}

interface PassOptions {
  fetchPage(ask: { page: number; cursor: string | null }): Promise<OrdersPage | null | undefined>;
  cursor?: unknown;
  cursorPage?: unknown;
  maxPages?: number;
}

const MAX_PAGES = 5;

/**
 * Reads the orders changed since the cursor, page after page. The cursor moves only when the last page
 * has been read; a pass that ran out of pages goes on at the next call, one page earlier, since orders
 * move up when one before them changes.
 */
export async function wooPass({
  fetchPage,
  cursor,
  cursorPage,
  maxPages = MAX_PAGES,
}: PassOptions): Promise<{ cursor: string | null; cursor_page: number; pages: number; more: boolean }> {
  if (typeof fetchPage !== 'function') throw new Error('READ');
  const from = asText(cursor) || null;
  const first = Math.max(0, (Number(cursorPage) || 0) - 1);
  let newest = '';
  for (let pages = 1; pages <= maxPages; pages++) {
    const answer = await fetchPage({ page: first + pages - 1, cursor: from });
    newest = answer?.max_modified || newest;
    if (!answer?.more) return { cursor: newest || from, cursor_page: 0, pages, more: false };
  }
  return { cursor: from, cursor_page: first + maxPages, pages: maxPages, more: true };
}
