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

/** What the device's records offer for a new invoice, and the number that it gets. */
export async function loadComposer(): Promise<KnownInvoices> {
  const items = await ownFirst();
  const queued = items.map(({ internal_id, source }) => ({ internal_id, source }));
  // A new invoice needs no books.
  const sales = await pageNeighbours.accounting?.earlierSales(queued).catch(() => null);
  return {
    context: await contextOf(items, sales?.docs),
    number: sales?.number ?? nextInvoiceNumber({ items: queued, archived: [], proposed: '' }),
  };
}

/** What is there at once: a long ledger takes seconds to be read for the first time. */
export async function loadWithoutBooks(): Promise<KnownInvoices> {
  return { context: await contextOf(await ownFirst()), number: '' };
}

/** A new number goes on from the account's own, though those of an accountant's clients are taken, too. */
async function ownFirst(): Promise<QueueItem[]> {
  const items = sortItems(await queueTableHere());
  return [...items.filter(isOwn), ...items.filter((item) => !isOwn(item))];
}

const isOwn = ({ client }: QueueItem) => !client;

async function contextOf(
  items: readonly QueueItem[],
  ledger: readonly LedgerDocument[] = [],
): Promise<ComposerContext> {
  return composerContext({
    ledger,
    items: items.filter(isOwn),
    itemCodes: await storedRecord(KEY_ITEM_CODES),
    itemMap: await ownRecord(KEY_LOCAL_ITEM_MAP),
  });
}

export async function generateNextInvoiceNumber(): Promise<string> {
  return (await loadComposer()).number;
}
