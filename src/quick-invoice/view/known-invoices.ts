import { ownRecord } from '../../company/own-records';
import { KEY_LOCAL_ITEM_MAP } from '../../item-codes/item-map';
import { KEY_ITEM_CODES } from '../../item-codes/records';
import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { sortItems } from '../../queue/item';
import { Q_ITEM_KEYS, tableOf } from '../../queue/records';
import { localArea, storageGet } from '../../shared/storage';
import { type ComposerContext, composerContext } from '../composer-context';
import { nextInvoiceNumber } from '../next-number';

const KEYS = [...Q_ITEM_KEYS, KEY_ITEM_CODES] as const;

/** What the device's records offer for a new invoice, and the number that it gets. */
export async function loadComposer(): Promise<{ context: ComposerContext; number: string }> {
  const records = await storageGet(localArea(), KEYS);
  const items = sortItems(tableOf(records));
  const { docs: ledger, numbers: archived } = await fromBooks();
  const taken = items.map(({ internal_id = '' }) => internal_id);
  return {
    context: composerContext({
      ledger,
      items,
      itemCodes: records[KEY_ITEM_CODES],
      itemMap: await ownRecord(KEY_LOCAL_ITEM_MAP),
    }),
    number: nextInvoiceNumber({
      items,
      archived,
      proposed: (await pageNeighbours.accounting?.computeNextInvoiceNo('sale', taken).catch(() => '')) ?? '',
    }),
  };
}

export async function generateNextInvoiceNumber(): Promise<string> {
  return (await loadComposer()).number;
}

/** A new invoice needs none of them. */
async function fromBooks() {
  const sales = await pageNeighbours.accounting?.earlierSales().catch(() => null);
  return sales ?? { docs: [], numbers: [] };
}
