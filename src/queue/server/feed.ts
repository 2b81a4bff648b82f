import { listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { QueueItem } from '../records';
import { compactItem } from './compact-item';
import type { AskErp, ErpFailure } from './erp-call';

const FEED_PAGES = 10;

export interface Feed {
  ok: true;
  /** Up to here the invoices have been read; empty: never. */
  cursor: string;
  items: QueueItem[];
}

/**
 * The invoices that came in since the cursor. A first reading only finds out where to begin, so that
 * invoices which already wait raise no notice.
 */
export async function readFeed(ask: AskErp, cursor: string): Promise<Feed | ErpFailure> {
  if (!cursor) {
    const start = await ask('GET', { since: 'latest' });
    return start.ok ? { ok: true, cursor: asText(start.body.cursor), items: [] } : start;
  }
  const feed: Feed = { ok: true, cursor, items: [] };
  for (let pages = 0; pages < FEED_PAGES; pages++) {
    const page = await ask('GET', { since: feed.cursor });
    if (!page.ok) return page;
    feed.items.push(...listOf(page.body.items).map(compactItem));
    feed.cursor = asText(page.body.cursor) || feed.cursor;
    if (page.body.has_more !== true) break;
  }
  return feed;
}
