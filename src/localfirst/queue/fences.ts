import type { Refusal } from '../../queue/invoice-queue';
import { isRecent } from '../../shared/recent';
import { numberOf, textOf } from '../../shared/records';
import { westernDigits } from '../../shared/typed-figure';
import { askFence, type FenceAnswer, isClearRefusal, type LocalQueue, NO_SERVER } from './local-queue';
import type { Fence, LocalQueueItem } from './records';

/** An open claim ends within minutes: a sale that is held for so long was announced. */
const DAY_MS = 24 * 60 * 60_000;

/**
 * A sale has a fence for the kind of document that it leaves as. Where the owner has made an invoice of a receipt, or
 * the reverse, another device may not know of that: such a sale is fenced as either, and both fences are claimed,
 * announced and opened together. So are those of a number in Arabic digits and of the same in Western ones, since the
 * server knows numbers as they are written.
 */
export function fencesOf(item: LocalQueueItem): Fence[] {
  const own = item.other_fence ? [item.other_fence, item] : [item];
  const internal_id = westernDigits(item.internal_id);
  if (internal_id === item.internal_id) return own;
  const fenceOf = (doc_kind: Fence['doc_kind']): Fence =>
    item.western_fences?.find((one) => one.doc_kind === doc_kind && one.internal_id === internal_id) ?? {
      internal_id,
      doc_kind,
      attempt: 1,
      claim_token: '',
    };
  item.western_fences = own.map(({ doc_kind }) => fenceOf(doc_kind));
  return [...item.western_fences, ...own];
}

/** What changes of a sale that becomes the other kind of document: what is known of its fences stays with them. */
export function asKind(item: LocalQueueItem, doc_kind: LocalQueueItem['doc_kind']): Partial<LocalQueueItem> {
  if (doc_kind === item.doc_kind) return {};
  const other = item.other_fence ?? { doc_kind, attempt: 1, claim_token: '' };
  const { attempt, claim_token, given_kind = item.doc_kind } = item;
  return { ...other, given_kind, other_fence: { doc_kind: item.doc_kind, attempt, claim_token } };
}

/**
 * Tells the fence of a sale's present kind, and the other one where this device has claimed it, the same. They may be
 * told again. Only the first may refuse: the other may still know a document that the portal found invalid.
 */
export async function tellFences(
  queue: LocalQueue,
  op: Parameters<typeof askFence>[1],
  item: LocalQueueItem,
  fields?: Parameters<typeof askFence>[3],
): Promise<FenceAnswer> {
  let answer: FenceAnswer = { ok: true };
  for (const fence of fencesOf(item).filter((one) => one === item || one.claim_token)) {
    answer = await ask(queue, op, item, fence, fields);
    if (!answer.ok && !isClearRefusal(answer)) break;
  }
  return answer;
}

/**
 * Claims a sale for this device. It is contested where another one has opened an attempt since this one last knew: the
 * approval here ended whatever that one had under way, and its document may be on the portal, whose list gets the time
 * to tell.
 */
export async function claimFences(
  queue: LocalQueue,
  item: LocalQueueItem,
): Promise<{ refusal?: Refusal; lease_expires_at?: unknown; isContested?: boolean }> {
  const claims: (OwnClaim & { fence: Fence; isContested: boolean })[] = [];
  let refusal: Refusal | undefined;
  // In one order on all devices: two that each had one of the fences would wait for each other.
  for (const fence of fencesOf(item).toSorted((a, b) => a.doc_kind.localeCompare(b.doc_kind))) {
    const claim = await claimOne(queue, item, fence);
    if ('error' in claim) {
      refusal = refusalOf(item, claim.error);
      break;
    }
    const isReopened = (fence.attempt > 1 || item.was_contested === true) && !item.claimed_at;
    claims.push({ ...claim, fence, isContested: isReopened && claim.attempt > fence.attempt });
  }
  const isContested = claims.some((claim) => claim.isContested);
  for (const { fence, claim_token, attempt, isAnnounced } of claims) {
    // The number is kept, so that another approval in the meantime finds out the same.
    Object.assign(fence, isContested ? { claim_token: '' } : { claim_token, attempt });
    // A claim ends by itself, an announcement doesn't.
    if (refusal && isAnnounced) await open(queue, item, fence);
  }
  if (refusal) return { refusal };
  delete item.refused_at;
  delete item.refused_since;
  if (isContested) Object.assign(item, { was_contested: true, contested_at: Date.now() });
  return { lease_expires_at: claims.at(-1)?.lease_expires_at, isContested };
}

function refusalOf(item: LocalQueueItem, error: string): Refusal {
  if (!NO_SERVER.includes(error)) item.refused_at = Date.now();
  if (error !== 'LEASED') return { error };
  item.refused_since ??= Date.now();
  const isStuck = !isRecent(item.refused_since, DAY_MS);
  // The owner may have changed its kind on the other device alone.
  return { error, isStuck, isOtherKind: isStuck || item.other_fence !== undefined };
}

interface OwnClaim {
  claim_token: string;
  attempt: number;
  lease_expires_at?: unknown;
  isAnnounced?: boolean;
}

/**
 * An announcement closes the fence until the outcome is known. Where its answer was lost, and nothing was sent,
 * the token tells that the fence is this device's own.
 */
async function claimOne(
  queue: LocalQueue,
  item: LocalQueueItem,
  fence: Fence,
): Promise<OwnClaim | { error: string }> {
  const { attempt, claim_token } = fence;
  const answer = await ask(queue, 'doc_claim', item, fence, { attempt });
  const { lease_expires_at } = answer;
  if (answer.ok)
    return {
      claim_token: textOf(answer.claim_token),
      attempt: numberOf(answer.attempt) ?? attempt,
      lease_expires_at,
    };
  const mayBeOwn = isClearRefusal(answer) && claim_token !== '';
  if (mayBeOwn && (await announceOne(queue, item, fence)).ok)
    return { claim_token, attempt, isAnnounced: true };
  return { error: isClearRefusal(answer) ? textOf(answer.error) : NO_SERVER[0]! };
}

/** From here on no other device enters the sale, however long the outcome takes. */
export async function announceFences(queue: LocalQueue, item: LocalQueueItem): Promise<FenceAnswer> {
  const announced: Fence[] = [];
  let answer: FenceAnswer = { ok: true };
  for (const fence of fencesOf(item)) {
    answer = await announceOne(queue, item, fence);
    if (!answer.ok) break;
    announced.push(fence);
  }
  if (isClearRefusal(answer)) for (const fence of announced) await open(queue, item, fence);
  return answer;
}

function announceOne(queue: LocalQueue, item: LocalQueueItem, fence: Fence): Promise<FenceAnswer> {
  return ask(queue, 'doc_posting', item, fence, { claim_token: fence.claim_token, ver: '' });
}

/**
 * Nothing of the sale has left. Its fences may be open by now, or another device's: they are opened only while they are
 * still this one's. One of which that can't be said now stays so.
 */
export async function giveBackFences(queue: LocalQueue, item: LocalQueueItem): Promise<FenceAnswer> {
  for (const fence of fencesOf(item).filter(({ claim_token }) => claim_token)) {
    const own = await announceOne(queue, item, fence);
    const answer = own.ok ? await open(queue, item, fence) : own;
    if (!answer.ok && (own.ok || !isClearRefusal(own))) return answer;
    if (!answer.ok) renew(fence);
  }
  return { ok: true };
}

/** It was refused under this claim. Another device that has taken it over keeps it: the refusal is none of its. */
export async function refuseFences(
  queue: LocalQueue,
  item: LocalQueueItem,
  claim_token: string,
): Promise<boolean> {
  for (const fence of fencesOf(item)) {
    const token = fence === item ? claim_token : fence.claim_token;
    if (!token) continue;
    const { ok, error } = await refuse(queue, item, { ...fence, claim_token: token });
    if (ok) continue;
    if (error !== 'CLAIM_TOKEN_INVALID') return false;
    item.refused_since ??= Date.now();
  }
  return true;
}

function refuse(queue: LocalQueue, item: LocalQueueItem, fence: Fence): Promise<FenceAnswer> {
  const refusal = { status: 'refused', uuid_h: '', claim_token: fence.claim_token };
  return ask(queue, 'doc_result', item, fence, refusal);
}

/**
 * The owner has a sale entered anew, whichever device had entered it. One that was of another kind may be under way
 * elsewhere as what it was: there only what this device had closed itself is opened, unless he has looked.
 */
export async function reopenFences(
  queue: LocalQueue,
  item: LocalQueueItem,
  hasLooked: boolean,
): Promise<FenceAnswer> {
  const opened: Fence[] = [];
  for (const fence of fencesOf(item)) {
    if (item.other_fence && !hasLooked) {
      if (!fence.claim_token) continue;
      // Only under its own claim can it be refused once more.
      const own = await refuse(queue, item, fence);
      if (isClearRefusal(own)) continue;
      if (!own.ok) return own;
    }
    const answer = await ask(queue, 'doc_reapprove', item, fence);
    if (!answer.ok) return answer;
    fence.claim_token = '';
    opened.push(fence);
  }
  if (item.refused_since) item.was_contested = true;
  // Counted together: one that is opened twice, because the other failed, may have been another's in between.
  for (const fence of opened) if (hasLooked || !mayBeOthers(item, fence)) fence.attempt += 1;
  return { ok: true };
}

/**
 * Whether another device has used the attempt that ends here, and its document may be on the portal. It keeps its number
 * then, so that the next claim finds a higher one. Of the first attempt the portal may have told what became.
 */
function mayBeOthers({ refused_since, uuid }: LocalQueueItem, { attempt }: Fence): boolean {
  return refused_since !== undefined && !(uuid && attempt === 1);
}

async function open(queue: LocalQueue, item: LocalQueueItem, fence: Fence): Promise<FenceAnswer> {
  const answer = await ask(queue, 'doc_reapprove', item, fence);
  if (answer.ok) renew(fence);
  return answer;
}

function renew(fence: Fence): void {
  Object.assign(fence, { claim_token: '', attempt: fence.attempt + 1 });
}

function ask(
  queue: LocalQueue,
  op: Parameters<typeof askFence>[1],
  item: LocalQueueItem,
  { internal_id = item.internal_id, doc_kind }: Fence,
  fields?: Parameters<typeof askFence>[3],
): Promise<FenceAnswer> {
  return askFence(queue, op, { internal_id, doc_kind, client: item.client }, fields);
}
