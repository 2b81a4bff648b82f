import { ownRecord } from '../../company/own-records';
import { KEY_LOCAL_ITEM_MAP } from '../../item-codes/item-map';
import { KEY_ITEM_CODES } from '../../item-codes/records';
import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { sortItems } from '../../queue/item';
import { queueTableHere } from '../../queue/view/queue-here';
import { storedRecord } from '../../shared/storage';
import { type ComposerContext, composerContext } from '../composer-context';
import { nextInvoiceNumber } from '../next-number';

/** What the device's records offer for a new invoice, and the number that it gets. */
export async function loadComposer(): Promise<{ context: ComposerContext; number: string }> {
  const items = sortItems(await queueTableHere());
  const queued = items.map(({ internal_id, source }) => ({ internal_id, source }));
  // A new invoice needs no books.
  const sales = await pageNeighbours.accounting?.earlierSales(queued).catch(() => null);
  return {
    context: composerContext({
      ledger: sales?.docs ?? [],
      items,
      itemCodes: await storedRecord(KEY_ITEM_CODES),
      itemMap: await ownRecord(KEY_LOCAL_ITEM_MAP),
    }),
    number: sales?.number ?? nextInvoiceNumber({ items: queued, archived: [], proposed: '' }),
  };
}

export async function generateNextInvoiceNumber(): Promise<string> {
  return (await loadComposer()).number;
}
