import { normalizePartyLookupKey } from '../../exports/upload-sheets/texts';
import { documentToSign } from '../../item-codes/line-codes';
import type { ClaimedInvoice, Refusal, RefusedClaim } from '../../queue/invoice-queue';
import { namedSeller } from '../../queue/item';
import type { Failure } from '../../shared/messages';
import { fieldsOf, textOf } from '../../shared/records';
import { parseTime } from '../../shared/server-time';
import { asText } from '../../shared/text';
import type { HeldClaim } from '../../submissions/records';
import { announceFences, claimFences } from './fences';
import { findItem, isClearRefusal, type LocalQueue, NO_SERVER } from './local-queue';
import { moveTo } from './mirror';
import { isCopy, type LocalQueueItem } from './records';
import { withPortalReferences } from './references';
import type { ItemRef } from './replies';

const BATCH = 10;
/** How long a claim counts at most: the end of its lease may be unreadable, and the server's clock another. */
const LEASE_MS = 30 * 60_000;

export interface LocalClaims {
  claimed: ClaimedInvoice[];
  /** Those that could not be claimed now, and why. */
  skipped: RefusedClaim[];
}

/**
 * Claims approved invoices for the run, and those that a run claimed and never came back to; with `ids`
 * only some of these. One that another device holds is passed over, and comes last the next time: it may be
 * held for good.
 */
export async function claimBatch(queue: LocalQueue, ids?: readonly string[]): Promise<LocalClaims> {
  const enterable = [...queue.items.values()].filter(({ id }) => ids?.includes(id) ?? true);
  const ready = enterable.filter(({ status, problems }) => status === 'approved' && problems.length === 0);
  const abandoned = enterable.filter((item) => item.status === 'signing' && isLeaseOver(item));
  const candidates = [...ready.toSorted(byRefusal), ...abandoned.toSorted(byRefusal)]
    .filter((item) => claimedInvoice(item))
    .slice(0, BATCH);
  const claimed: ClaimedInvoice[] = [];
  const skipped: LocalClaims['skipped'] = [];
  for (const item of candidates) {
    const { refusal, lease_expires_at, isContested } = await claimFences(queue, item);
    const refuse = (why: Refusal) =>
      skipped.push({ id: item.id, ...why, elsewhere: claimedInvoice(item, true)! });
    if (refusal) {
      refuse(refusal);
      if (NO_SERVER.includes(refusal.error)) break;
      continue;
    }
    await moveTo(queue, item, 'signing', {
      claimed_at: Date.now(),
      lease_expires_at: new Date(leaseEnd(isContested ? '' : lease_expires_at)).toISOString(),
    });
    if (isContested) {
      refuse({ error: 'LEASED', isOtherKind: true });
      continue;
    }
    claimed.push(claimedInvoice(item)!);
  }
  return { claimed, skipped };
}

/** As it is entered; null for a receipt, and for what can't be entered yet. */
export function claimedInvoice(
  item: LocalQueueItem,
  isElsewhere = item.was_contested === true,
): ClaimedInvoice | null {
  const { id, internal_id, doc_kind, document, claim_token, was_contested, contested_at, former_numbers } =
    item;
  const referring = withPortalReferences(item);
  const { branchID } = fieldsOf(fieldsOf(fieldsOf(document).issuer).address);
  if (doc_kind !== 'invoice' || (document && !referring)) return null;
  const claim = { id, internal_id, claim_token, document: fieldsOf(documentToSign(referring)) };
  const toldBy = tellingPart(item, isElsewhere);
  return {
    ...claim,
    // A company's books name him by his number alone; a feed may say from which branch he sells.
    ...(namedSeller(item) && !asText(branchID) && { issuer_from_portal: true }),
    ...(was_contested && { was_contested }),
    ...(contested_at && { contested_at }),
    ...(former_numbers && { former_numbers }),
    ...(toldBy && { toldBy }),
  };
}

/**
 * Another device may have had the number (`isElsewhere`) for a sale of its own, unless a system gives it to all of them.
 * Where none has, the portal has the sale because its owner typed it there himself, or another one like it: that only a
 * buyer's name tells.
 */
export function tellingPart(item: LocalQueueItem, isElsewhere: boolean): ClaimedInvoice['toldBy'] {
  const { source, document } = item;
  const { id, name } = fieldsOf(fieldsOf(document).receiver);
  const isToAnyone = !id && normalizePartyLookupKey(name) === '';
  if (source === 'manual' && !isCopy(item) && (isElsewhere || isToAnyone)) return 'time';
  // Each device may have copied one cancelled sale, and two may give their next number to copies of two sales.
  return (source === 'excel' || isCopy(item)) && isElsewhere ? 'goods' : undefined;
}

/** Also one that ends too late: the clock has been set back since. */
export function isLeaseOver({ lease_expires_at = '' }: LocalQueueItem): boolean {
  const left = Date.parse(lease_expires_at) - Date.now();
  return !(left > 0 && left <= LEASE_MS);
}

/**
 * Nothing of these has left, so they are as before their claim. Only its token stays: by that an announcement whose answer
 * was lost is known again.
 */
export async function release(queue: LocalQueue, claims: readonly HeldClaim[]): Promise<void> {
  for (const { id } of claims) {
    const item = queue.items.get(id);
    if (!isClaimed(item)) continue;
    delete item.claimed_at;
    await moveTo(queue, item, 'approved');
  }
}

/** Whether the run may go on with its claim, as far as this device knows. */
export function isClaimed(item: LocalQueueItem | undefined): item is LocalQueueItem {
  return item?.status === 'signing' && item.lease_expires_at !== undefined;
}

function byRefusal({ refused_at: a = 0 }: LocalQueueItem, { refused_at: b = 0 }: LocalQueueItem): number {
  return a - b;
}

/** Records that the invoice is about to be submitted. From here on it is never sent a second time. */
export async function posting(queue: LocalQueue, ref: ItemRef): Promise<{ ok: true } | Failure> {
  const item = findItem(queue, ref);
  if (!item?.claim_token) return { ok: false, error: 'NOT_CLAIMED' };
  if (item.status === 'posting') return { ok: true };
  const answer = await announceFences(queue, item);
  if (!answer.ok) {
    if (!isClearRefusal(answer)) return { ok: false, error: 'POSTING_FAILED' };
    // Whoever has it now: only a new claim can tell, and no other invoice waits for that.
    delete item.lease_expires_at;
    return { ok: false, error: textOf(answer.error) };
  }
  await moveTo(queue, item, 'posting', { posting_at: Number(answer.posting_at) || 0 });
  return { ok: true };
}

/** When a claim ends, in milliseconds. */
function leaseEnd(told: unknown): number {
  const end = parseTime(told);
  const latest = Date.now() + LEASE_MS;
  return Number.isFinite(new Date(end).getTime()) ? Math.min(end, latest) : latest;
}
