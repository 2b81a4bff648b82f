import { portalAnswer } from '../../archive/normalize/portal-answer';
import { normalizeReceipt } from '../../archive/normalize/receipt';
import { firstArray, type PortalResult } from '../../portal/calls/answers';
import { guardPortal } from '../../portal/calls/guard-portal';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import { fieldsOf } from '../../shared/records';
import { parseTime } from '../../shared/server-time';
import { asText } from '../../shared/text';
import { isSameNumber } from '../../shared/typed-figure';
import type { Likeness } from '../../submissions/records';
import { putSubmissions } from '../../submissions/submitted';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import type { Run } from '../cycle/portal-login';
import { NUMBER_TAKEN } from '../entering/refusal-text';
import { areDifferent, sellOthers } from '../portal/likeness';
import { portalText, withPortalTexts } from './portal-text';
import { type ReceiptItem, receiptTotal } from './receipt-of';
import { numberOf } from './sent-batches';

/** To this the portal's list may round a time. */
const MINUTE_MS = 60_000;

/**
 * Settles the sales that another device has sent as e-receipts by now, as far as the portal lets its latest ones be
 * read. Gives those that are still open.
 */
export async function takeSentReceipts(
  { tabId, taxRin, queue }: Omit<Run, 'branches'>,
  items: readonly ReceiptItem[],
  areReceipts: boolean = true,
): Promise<ReceiptItem[]> {
  if (items.length === 0) return [];
  const listed = await latestReceipts(tabId);
  const found: { item: ReceiptItem; uuid: string }[] = [];
  const open: ReceiptItem[] = [];
  for (const item of items) {
    const { id } = item;
    const copies = withNumberOf(item, listed);
    const alike = copies.filter((copy) => isAlike(copy, item));
    const others = areReceipts ? await otherSales(tabId, item, alike) : [];
    const own = alike.find((copy) => !others.includes(copy));
    if (own) found.push({ item, uuid: own.uuid });
    // An invoice may have the number of any receipt.
    else if (areReceipts && copies.some(({ totalAmount }) => totalAmount > 0))
      await queue.reportRejected({ id, claim_token: '' }, NUMBER_TAKEN);
    else open.push(item);
  }
  if (found.length) await takeReceipts({ queue, taxRin }, found);
  return open;
}

/** Those of the portal's latest receipts that may be the sale. */
export async function findReceipts(tabId: number, item: ReceiptItem): Promise<LedgerDocument[]> {
  return withNumberOf(item, await latestReceipts(tabId)).filter((copy) => isAlike(copy, item));
}

/** None where the portal keeps them closed. */
async function latestReceipts(tabId: number): Promise<LedgerDocument[]> {
  const path = portalPath(PORTAL_PATHS.receiptRecent, { PageSize: 100, PageNo: 1 });
  const answer = await portalFetch(tabId, 'GET', path);
  const rows = isClosed(answer) ? [] : firstArray(guardPortal(answer).body, ['result', 'receipts']);
  return (rows ?? []).map(normalizeReceipt);
}

function withNumberOf(item: ReceiptItem, listed: readonly LedgerDocument[]): LedgerDocument[] {
  const number = portalText(numberOf(item)).trim();
  return listed.filter((one) => isSameNumber(one.internalId, number) && isStanding(one));
}

function isAlike({ totalAmount, dateIssued }: LedgerDocument, item: ReceiptItem): boolean {
  const sold = soldFor(receiptTotal(item), fieldsOf(item.document).dateTimeIssued);
  return !areDifferent(soldFor(totalAmount, dateIssued), sold);
}

/** Among receipts this says nothing of the login. */
const isClosed = ({ status }: PortalResult) => status === 403 || status === 404;

/**
 * Two tills number alike, and sell for the same price to nobody by name all day. What is sold only the receipt's own page
 * tells, which many taxpayers find closed.
 */
async function otherSales(
  tabId: number,
  { toldBy, document }: ReceiptItem,
  copies: readonly LedgerDocument[],
): Promise<LedgerDocument[]> {
  const soldAt = parseTime(fieldsOf(document).dateTimeIssued);
  if (toldBy === 'time')
    return copies.filter(({ dateIssued }) => Math.abs(parseTime(dateIssued) - soldAt) >= MINUTE_MS);
  const others: LedgerDocument[] = [];
  for (const copy of toldBy === 'goods' ? copies : []) {
    const path = portalPath(PORTAL_PATHS.receiptDetails, { uuid: copy.uuid });
    const answer = await portalFetch(tabId, 'GET', path);
    const sold = isClosed(answer) ? {} : portalAnswer(guardPortal(answer).body).summary;
    if (sellOthers(sold, withPortalTexts(document))) others.push(copy);
  }
  return others;
}

/** The portal's list names no buyers of receipts. */
function soldFor(total: number, issuedAt: unknown): Likeness {
  return { kind: '', buyerId: '', buyer: '', total, issuedAt: asText(issuedAt) };
}

/** Whether another device has sent the sale of an invoice as an e-receipt, which then settles it here. */
export async function wentAsReceipt(run: Omit<Run, 'branches'>, invoice: ReceiptItem): Promise<boolean> {
  return (await takeSentReceipts(run, [invoice], false)).length === 0;
}

/** An own one that the portal took and hasn't found invalid. */
const isStanding = ({ status, direction }: LedgerDocument) =>
  direction === 'sale' && (status === 'valid' || status === 'submitted');

/** On record, so that this device learns of the portal's verdict, too. */
export async function takeReceipts(
  { queue, taxRin }: Pick<Run, 'queue' | 'taxRin'>,
  found: readonly { item: ReceiptItem; uuid: string; previous?: string }[],
): Promise<void> {
  const at = Date.now();
  const documents = found.map(({ item, uuid, previous }) => ({
    internalId: numberOf(item),
    record: { state: 'submitted', at, uuid, previous, item_id: item.id, reported: true } as const,
  }));
  await putSubmissions(documents, { rin: taxRin, kind: 'receipt' });
  await queue.reportReceipts(found.map(({ item, uuid }) => ({ id: item.id, uuid })));
}
