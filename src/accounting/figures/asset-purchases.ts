import { isPurchase, type PossiblePurchase, possiblePurchases } from '../../tax-engine/asset-purchases';
import type { FixedAsset } from '../../tax-engine/depreciation';
import type { OpenBooks } from '../thread/open-books';

/** A list that is longer than this holds only likely purchases. */
const MOST_UNLIKELY = 30;

/** The purchases from which an asset's invoice is chosen. */
export function purchasesOfAsset(books: OpenBooks, asset: Pick<FixedAsset, 'cost' | 'purchaseDate'>) {
  return shown(possiblePurchases(books.docs, asset)).map(offerOf);
}

const shown = (purchases: readonly PossiblePurchase[]) =>
  purchases.filter(({ isLikely }, index) => isLikely || index < MOST_UNLIKELY);

function offerOf({ doc, isLikely }: PossiblePurchase) {
  const { uuid, internalId, counterpartyName, dateIssued, netAmount } = doc;
  return { uuid, internalId, counterpartyName, dateIssued: dateIssued.slice(0, 10), netAmount, isLikely };
}

export type PurchaseOffer = ReturnType<typeof offerOf>;

/**
 * The assets that one of the year's invoices brought or may have brought. `chosen` is that invoice, `none` after the
 * owner said that it was none of them, or empty while he is asked.
 */
export function assetsWithPurchases(books: OpenBooks, year: string) {
  const linked = new Set(books.assets.flatMap(({ invoiceUuid }) => invoiceUuid || []));
  const invoices = new Map(books.docs.flatMap((doc) => (linked.has(doc.uuid) ? [[doc.uuid, doc]] : [])));
  return books.assets.flatMap(({ id, name, cost, purchaseDate, invoiceUuid = '', otherInvoices = [] }) => {
    const invoice = invoices.get(invoiceUuid);
    if (invoice && invoice.year !== year) return [];
    const isWithdrawn = invoice !== undefined && !isPurchase(invoice);
    const found = possiblePurchases(books.docsOf(year), { cost, purchaseDate });
    const likely = found.filter(({ isLikely }) => isLikely);
    if (!invoice && !likely.length) return [];
    const offers = shown(found).map(offerOf);
    const isOffered = offers.some(({ uuid }) => uuid === invoiceUuid);
    if (invoice && !isWithdrawn && !isOffered) offers.unshift(offerOf({ doc: invoice, isLikely: true }));
    const isAnswered = !isWithdrawn && likely.every(({ doc }) => otherInvoices.includes(doc.uuid));
    const chosen = invoice && !isWithdrawn ? invoiceUuid : isAnswered ? 'none' : '';
    return [{ id, name, cost, purchaseDate, chosen, isWithdrawn, offers }];
  });
}

export type AssetWithPurchases = ReturnType<typeof assetsWithPurchases>[number];
