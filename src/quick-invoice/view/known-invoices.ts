import { loadArchive } from '../../archive/archive';
import { KEY_ACTIVE_COMPANY, KEY_PORTAL_RIN_VERIFIED } from '../../company/records';
import { KEY_LOCAL_ITEM_MAP } from '../../item-codes/item-map';
import { KEY_ITEM_CODES } from '../../item-codes/records';
import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { sortItems } from '../../queue/item';
import { Q_ITEM_KEYS, tableOf } from '../../queue/records';
import { localArea, storageGet } from '../../shared/storage';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { type ComposerContext, composerContext } from '../composer-context';
import { nextInvoiceNumber } from '../next-number';

const KEYS = [
  ...Q_ITEM_KEYS,
  KEY_ITEM_CODES,
  KEY_LOCAL_ITEM_MAP,
  KEY_ACTIVE_COMPANY,
  KEY_PORTAL_RIN_VERIFIED,
] as const;

/** What the device's records offer for a new invoice, and the number that it gets. */
export async function loadComposer(): Promise<{ context: ComposerContext; number: string }> {
  const records = await storageGet(localArea(), KEYS);
  const items = sortItems(tableOf(records));
  const ledger = await ownDocuments(records[KEY_ACTIVE_COMPANY] || records[KEY_PORTAL_RIN_VERIFIED]?.rin);
  const taken = items.map(({ internal_id = '' }) => internal_id);
  return {
    context: composerContext({
      ledger,
      items,
      itemCodes: records[KEY_ITEM_CODES],
      itemMap: records[KEY_LOCAL_ITEM_MAP],
    }),
    number: nextInvoiceNumber({
      items,
      archived: ledger.filter(({ direction }) => direction === 'sale').map(({ internalId }) => internalId),
      proposed: (await pageNeighbours.accounting?.computeNextInvoiceNo?.('sale', taken)) ?? '',
    }),
  };
}

export async function generateNextInvoiceNumber(): Promise<string> {
  return (await loadComposer()).number;
}

/** From the open books, else from what was read from the portal; newest first. */
async function ownDocuments(taxNumber: string | undefined): Promise<readonly LedgerDocument[]> {
  const { accounting } = pageNeighbours;
  const documents =
    accounting?.getAllDocs() ?? (taxNumber ? loadArchive(taxNumber).then(({ docs }) => docs) : []);
  // A new invoice needs none of them.
  return Promise.resolve(documents).catch(() => []);
}
