import { ownRecord } from '../../company/own-records';
import { KEY_LOCAL_ITEM_MAP } from '../../item-codes/item-map';
import { KEY_ITEM_CODES } from '../../item-codes/records';
import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { sortItems } from '../../queue/item';
import type { QueueItem } from '../../queue/records';
import { queueTableHere } from '../../queue/view/queue-here';
import { storedRecord } from '../../shared/storage';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { type ComposerContext, composerContext } from '../composer-context';
import { nextInvoiceNumber } from '../next-number';

export interface KnownInvoices {
  context: ComposerContext;
  /** For the next invoice; empty while nobody knows which is free. */
  number: string;
}

/**
 * What the device's records offer for a new invoice, and the number that it gets. The `client` of an accountant, named
 * by his tax number, has invoices of his own.
 */
export async function loadComposer(client = ''): Promise<KnownInvoices> {
  const items = await itemsOf(client);
  const queued = items.map(({ internal_id, source }) => ({ internal_id, source }));
  // A new invoice needs no books.
  const sales = await pageNeighbours.accounting?.earlierSales(queued, client).catch(() => null);
  return {
    // The client's books don't name him as the seller.
    context: await contextOf(items, client ? [] : sales?.docs),
    number: sales?.number ?? nextInvoiceNumber({ items: queued, archived: [], proposed: '' }),
  };
}

/** What is there at once: a long ledger takes seconds to be read for the first time. */
export async function loadWithoutBooks(client: string): Promise<KnownInvoices> {
  return { context: await contextOf(await itemsOf(client)), number: '' };
}

async function itemsOf(client: string): Promise<QueueItem[]> {
  return sortItems(await queueTableHere()).filter((item) => (item.client ?? '') === client);
}

async function contextOf(
  items: readonly QueueItem[],
  ledger: readonly LedgerDocument[] = [],
): Promise<ComposerContext> {
  return composerContext({
    ledger,
    items,
    itemCodes: await storedRecord(KEY_ITEM_CODES),
    itemMap: await ownRecord(KEY_LOCAL_ITEM_MAP),
  });
}

export async function generateNextInvoiceNumber(): Promise<string> {
  return (await loadComposer()).number;
}
