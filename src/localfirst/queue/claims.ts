import { documentToSign } from '../../item-codes/line-codes';
import type { ClaimedInvoice, RefusedClaim } from '../../queue/invoice-queue';
import type { Failure } from '../../shared/messages';
import { fieldsOf, numberOf, textOf } from '../../shared/records';
import { parseTime } from '../../shared/server-time';
import {
  askFence,
  type FenceAnswer,
  findItem,
  isClearRefusal,
  type LocalQueue,
  NO_SERVER,
} from './local-queue';
import { moveTo } from './mirror';
import type { LocalQueueItem } from './records';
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
    .filter(claimedInvoice)
    .slice(0, BATCH);
  const claimed: ClaimedInvoice[] = [];
  const skipped: LocalClaims['skipped'] = [];
  for (const item of candidates) {
    const { ok, error, claim_token, lease_expires_at, attempt } = await claimAtFence(queue, item);
    const refuse = (code: string) =>
      skipped.push({ id: item.id, error: code, elsewhere: claimedInvoice(item)! });
    if (!ok) {
      const code = textOf(error) || 'CLAIM_FAILED';
      refuse(code);
      if (NO_SERVER.includes(code)) break;
      item.refused_at = Date.now();
      continue;
    }
    delete item.refused_at;
    const present = numberOf(attempt) ?? item.attempt;
    const isContested = isReopened(item) && present > item.attempt;
    await moveTo(queue, item, 'signing', {
      claim_token: isContested ? '' : textOf(claim_token),
      claimed_at: Date.now(),
      lease_expires_at: new Date(leaseEnd(isContested ? '' : lease_expires_at)).toISOString(),
      // Kept, so that another approval in the meantime finds out the same.
      attempt: isContested ? item.attempt : present,
    });
    if (isContested) {
      refuse('LEASED');
      continue;
    }
    claimed.push(claimedInvoice(item)!);
  }
  return { claimed, skipped };
}

/**
 * An announcement closes the fence until the outcome is known. Where its answer was lost, and nothing was sent,
 * the token tells that the fence is this device's own.
 */
export async function claimAtFence(queue: LocalQueue, item: LocalQueueItem): Promise<FenceAnswer> {
  const { attempt, claim_token } = item;
  const answer = await askFence(queue, 'doc_claim', item, { attempt });
  const mayBeOwn = !answer.ok && isClearRefusal(answer) && claim_token !== '';
  const isOwn = mayBeOwn && (await announceAtFence(queue, item)).ok;
  return isOwn ? { ok: true, claim_token, attempt } : answer;
}

export function announceAtFence(queue: LocalQueue, item: LocalQueueItem): Promise<FenceAnswer> {
  return askFence(queue, 'doc_posting', item, { claim_token: item.claim_token, ver: '' });
}

/** As it is entered; null for a receipt, and for what can't be entered yet. */
export function claimedInvoice(item: LocalQueueItem): ClaimedInvoice | null {
  const { id, internal_id, doc_kind, document, claim_token } = item;
  const referring = withPortalReferences(item);
  if (doc_kind !== 'invoice' || (document && !referring)) return null;
  return { id, internal_id, claim_token, document: fieldsOf(documentToSign(referring)) };
}

/** Also one that ends too late: the clock has been set back since. */
export function isLeaseOver({ lease_expires_at = '' }: LocalQueueItem): boolean {
  const left = Date.parse(lease_expires_at) - Date.now();
  return !(left > 0 && left <= LEASE_MS);
}

/** Whether the run may go on with its claim, as far as this device knows. */
export function isClaimed(item: LocalQueueItem | undefined): item is LocalQueueItem {
  return item?.status === 'signing' && item.lease_expires_at !== undefined;
}

/**
 * Approved anew and not claimed since. The approval ended whatever another device had under way: where that one
 * had opened an attempt before, its document may be on the portal, whose list gets the time to tell.
 */
export function isReopened({ attempt, claimed_at }: LocalQueueItem): boolean {
  return attempt > 1 && !claimed_at;
}

function byRefusal({ refused_at: a = 0 }: LocalQueueItem, { refused_at: b = 0 }: LocalQueueItem): number {
  return a - b;
}

/** Records that the invoice is about to be submitted. From here on it is never sent a second time. */
export async function posting(queue: LocalQueue, ref: ItemRef): Promise<{ ok: true } | Failure> {
  const item = findItem(queue, ref);
  if (!item?.claim_token) return { ok: false, error: 'NOT_CLAIMED' };
  if (item.status === 'posting') return { ok: true };
  const answer = await announceAtFence(queue, item);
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
