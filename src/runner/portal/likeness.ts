import { classifyDocKindInfo } from '../../archive/normalize/kind';
import { firstNum } from '../../archive/normalize/lookup';
import { partyId, partyName } from '../../archive/normalize/parties';
import { portalAnswer } from '../../archive/normalize/portal-answer';
import { linesOf } from '../../item-codes/line-codes';
import type { QueuedInvoice } from '../../queue/invoice-queue';
import { parseTime } from '../../shared/server-time';
import { asText, oneLine } from '../../shared/text';
import { westernDigits } from '../../shared/typed-figure';
import type { Likeness, SubmittedRecord } from '../../submissions/records';

/** The portal rounds the figures of its lists. */
const ROUNDING = 0.015;

const DAY_MS = 24 * 60 * 60_000;
const FEW_DAYS_MS = 15 * DAY_MS;

/** Of a document as it is sent, or as the portal tells it in a list or by itself. */
export function likenessOf(document: unknown): Likeness {
  const parts = portalAnswer(document);
  const { summary, embedded } = parts;
  const { kind, hasExplicitKind } = classifyDocKindInfo(parts);
  const total = firstNum([summary.total, summary.totalAmount, embedded.totalAmount]);
  const issuedAt = asText(summary.dateTimeIssued ?? embedded.dateTimeIssued);
  return {
    kind: hasExplicitKind ? kind : '',
    buyerId: partyId(parts, 'receiver'),
    buyer: partyName(parts, 'receiver').replace(/\s+/g, ' ').toLowerCase(),
    ...(Number.isFinite(total) && { total }),
    ...(issuedAt && { issuedAt }),
  };
}

/** Whether it is enough to tell two documents apart. */
export function isTelling({ buyerId, buyer, total, issuedAt }: Likeness): boolean {
  return (buyerId || buyer) !== '' && total !== undefined && issuedAt !== undefined;
}

const differ = (a: string, b: string) => a !== '' && b !== '' && a !== b;

/** False also where one of them names none. */
export function haveOtherBuyers(one: Likeness, other: Likeness): boolean {
  const haveIds = one.buyerId !== '' && other.buyerId !== '';
  return haveIds
    ? one.buyerId !== other.buyerId
    : differ(westernDigits(one.buyer), westernDigits(other.buyer));
}

/** A company that begins its numbers anew may sell the same to the same buyer again. False where a date is missing. */
export function areFarApart(issuedAt: unknown, otherIssuedAt: unknown): boolean {
  return Math.abs(parseTime(issuedAt) - parseTime(otherIssuedAt)) > FEW_DAYS_MS;
}

/** Whether two documents of one number can't be the same. */
export function areDifferent(one: Likeness, other: Likeness): boolean {
  const haveTotals = one.total !== undefined && other.total !== undefined;
  return (
    differ(one.kind, other.kind) ||
    haveOtherBuyers(one, other) ||
    areFarApart(one.issuedAt, other.issuedAt) ||
    (haveTotals && Math.abs(one.total! - other.total!) > ROUNDING)
  );
}

/** Whether two documents sell other goods. False where the lines of one can't be read. */
export function sellOthers(one: unknown, other: unknown): boolean {
  return differ(goodsOf(one), goodsOf(other));
}

/** Item codes say nothing of them: each device may have its own for a product. */
function goodsOf(document: unknown): string {
  const goods = linesOf(document).map(
    ({ description, quantity }) => `${oneLine(asText(description))} ${Number(quantity)}`,
  );
  return goods.toSorted().join('\n');
}

/**
 * Whether the record of an invoice's number was made for another one: it stands in the queue beside this one,
 * or was entered by a device whose backup came back here.
 */
export function isOfAnother(
  { item_id, likeness, at }: SubmittedRecord,
  { id, document }: Pick<QueuedInvoice, 'id' | 'document'>,
  queued: ReadonlySet<string>,
): boolean {
  if (item_id === undefined || item_id === id) return false;
  const wanted = likenessOf(document);
  // An older version kept no date of issue, but none was entered before it was issued.
  const isLater = likeness?.issuedAt === undefined && at > 0 && parseTime(wanted.issuedAt) > at + DAY_MS;
  return queued.has(item_id) || isLater || (likeness !== undefined && areDifferent(likeness, wanted));
}
