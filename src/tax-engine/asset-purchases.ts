import { numeric, r2 } from './cents';
import type { FixedAsset } from './depreciation';
import { costOf } from './document-amounts';
import type { LedgerDocument } from './ledger-document';
import { dateOf, recordsOf } from './reading';

/** What an invoice of a range bore of an asset's cost: it belongs to the asset, and no longer to the purchases. */
export interface AssetPurchase {
  assetId: string;
  invoiceUuid: string;
  amount: number;
}

/** No asset takes more out of an invoice than it put into the purchases, and others left there. */
export function assetPurchases(
  assets: readonly FixedAsset[],
  docs: readonly LedgerDocument[],
): AssetPurchase[] {
  const linked = recordsOf(assets).filter(({ invoiceUuid }) => invoiceUuid);
  if (!linked.length) return [];
  const wanted = new Set(linked.map(({ invoiceUuid }) => invoiceUuid));
  const left = new Map<string, number>();
  for (const doc of recordsOf(docs))
    if (wanted.has(doc.uuid) && isPurchase(doc)) left.set(doc.uuid, costOf(doc));
  return linked.flatMap(({ id, invoiceUuid = '', cost }) => {
    const amount = Math.min(Math.max(r2(cost), 0), left.get(invoiceUuid) ?? 0);
    if (amount <= 0) return [];
    left.set(invoiceUuid, r2(left.get(invoiceUuid)! - amount));
    return [{ assetId: id, invoiceUuid, amount }];
  });
}

export function sumOfPurchases(purchases: readonly AssetPurchase[]): number {
  return purchases.reduce((total, { amount }) => r2(total + amount), 0);
}

/** A purchase that may have brought an asset. */
export interface PossiblePurchase {
  doc: LedgerDocument;
  /** Of the same day, or of about the same amount. */
  isLikely: boolean;
}

const DAY_MS = 24 * 60 * 60 * 1000;
/** An asset may be put to use long after it was invoiced. */
const MOST_DAYS = 60;

/** The purchases around an asset's day that are large enough to hold it, the likeliest first. */
export function possiblePurchases(
  docs: readonly LedgerDocument[],
  asset: Pick<FixedAsset, 'cost' | 'purchaseDate'>,
): PossiblePurchase[] {
  const cost = numeric(asset.cost);
  const bought = Date.parse(dateOf(asset.purchaseDate));
  if (!(cost > 0)) return [];
  return recordsOf(docs)
    .filter((doc) => doc.uuid && isPurchase(doc))
    .map((doc) => {
      const days = Math.abs(Date.parse(dateOf(doc.dateIssued)) - bought) / DAY_MS;
      const net = numeric(doc.netAmount);
      const gross = net + numeric(doc.vatAmount) + numeric(doc.scheduleTax);
      // Freight and duties may have made the asset dearer than its invoice.
      const isEnough = gross >= cost * 0.9;
      return {
        doc,
        days,
        isEnough,
        isLikely: days <= 1 || net <= cost * 1.25,
        distance: Math.abs(net - cost),
      };
    })
    .filter(({ days, isEnough }) => days <= MOST_DAYS && isEnough)
    .sort((a, b) => Number(b.isLikely) - Number(a.isLikely) || a.distance - b.distance || a.days - b.days)
    .map(({ doc, isLikely }) => ({ doc, isLikely }));
}

export function isPurchase({ status, direction, kind }: LedgerDocument): boolean {
  return status === 'valid' && direction === 'purchase' && kind !== 'credit';
}
