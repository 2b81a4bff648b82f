import { ownRecord } from '../../company/own-records';
import { KEY_LOCAL_SETTINGS } from '../../company/settings-record';
import { neighbours } from '../../core/neighbours';
import { rememberSkipped } from '../../queue/skipped';
import { fieldsOf } from '../../shared/records';
import {
  archiveSubmission,
  type DocumentOwner,
  isOwned,
  loadSubmitted,
  type Submission,
} from '../../submissions/submitted';
import type { Run } from '../cycle/portal-login';
import { mayStandRenumbered } from '../entering/renumbered';
import { sellerFor } from '../taxpayer/issuer';
import { fillBatch } from './batch';
import { deviceChain } from './chains';
import { claimed, lookElsewhere } from './claimed';
import type { ReceiptItem } from './receipt-of';
import { sendMissing } from './send-again';
import { sendBatch } from './send-batch';
import { numberOf, settleOpen } from './sent-batches';

export interface ReceiptsSent {
  /** How many went to the portal. */
  count: number;
  /** How many the portal refused, each with the reason at its row. */
  refused?: number;
  /**
   * The receipts wait: the owner hasn't named his point-of-sale device, or an earlier batch isn't settled, which he
   * has to do or the portal's list.
   */
  skipped?: 'POS_NOT_CONFIGURED' | 'NEEDS_ATTENTION' | 'LIST_MAY_LAG';
}

/**
 * Sends one batch of approved e-receipts. No token takes part: each receipt is known by a digest of its
 * content, and names the one before it on the same device. Throws the run's stop.
 */
export async function processReceipts(run: Run, approved: readonly ReceiptItem[]): Promise<ReceiptsSent> {
  const owner: DocumentOwner = { rin: run.taxRin, kind: 'receipt' };
  await settleOpen(run, owner);
  const again = await sendMissing(run, owner, approved);
  const sent = (await loadSubmitted()).filter((one) => isOwned(one, owner));
  const waiting = await withoutSent(run, approved, sent);
  const open = sent.filter(({ record }) => record.state !== 'submitted');
  const isAsked = open.some(({ record }) => record.problem);
  const held = open.length > 0 && ({ skipped: isAsked ? 'NEEDS_ATTENTION' : 'LIST_MAY_LAG' } as const);
  if (waiting.length === 0) return { count: again, ...held };
  const {
    device_serial = '',
    branch_code,
    activity_code,
  } = (await ownRecord(KEY_LOCAL_SETTINGS, run.queue.company))?.pos ?? {};
  const serial = device_serial.trim();
  if (!serial) return { count: again, skipped: 'POS_NOT_CONFIGURED' };
  const chainKey = `${run.taxRin}:${serial}`;
  const last = (await deviceChain(chainKey)).sent?.previousUUID;
  // Nobody knows which receipt the next one would have to name.
  if (held && open.some(({ record }) => record.uuid === last)) return { count: again, ...held };

  const { issuer, activity } = await sellerFor(run, { branchId: branch_code, activityCode: activity_code });
  const seller = {
    rin: run.taxRin,
    companyTradeName: issuer.name ?? '',
    branchCode: branch_code || issuer.address?.branchID || '0',
    activityCode: activity_code || activity,
    branchAddress: issuer.address ?? {},
    deviceSerialNumber: serial,
  };
  const fill = async (items: readonly ReceiptItem[]) => fillBatch(items, seller, await deviceChain(chainKey));
  const wanted = await fill(await withoutRenumbered(run, waiting));
  await rememberSkipped(wanted.heldBack, run.queue.company);
  const claimedAt = Date.now();
  const items = wanted.receipts.map(({ item }) => item);
  const free = await claimed(run, items);
  // The chain leads through these alone.
  const batch = free.length === items.length ? wanted : await fill(free);
  if (batch.receipts.length === 0) return { count: again };

  const sender = { run, owner, chainKey, claimedAt, fill };
  const { count, refused } = await sendBatch(sender, batch);
  if (wanted.isFull) neighbours.runner.kick('feed');
  return { count: count + again, ...(refused && { refused }) };
}

/** The receipts that have not been sent before. */
async function withoutSent(
  run: Run,
  approved: readonly ReceiptItem[],
  sent: readonly Submission[],
): Promise<ReceiptItem[]> {
  const byNumber = new Map(sent.map((one) => [one.internalId, one]));
  const waiting: ReceiptItem[] = [];
  const unheard: { id: string; uuid: string }[] = [];
  const elsewhere: ReceiptItem[] = [];
  for (const item of approved) {
    const one = byNumber.get(numberOf(item));
    const record = one?.record;
    if (one && record?.final === 'invalid') await archiveSubmission(one, 'invalid');
    if (!record || record.final === 'invalid') waiting.push(item);
    // A backup brought the record of another device's receipt.
    else if (record.item_id && record.item_id !== item.id) elsewhere.push(item);
    // The queue never heard of it.
    else if (record.state === 'submitted') unheard.push({ id: item.id, uuid: record.uuid ?? '' });
  }
  if (elsewhere.length) await lookElsewhere(run, elsewhere);
  if (unheard.length) await run.queue.reportReceipts(unheard);
  return waiting;
}

/** Those that no other device may have sent under another number. */
async function withoutRenumbered(run: Run, items: readonly ReceiptItem[]): Promise<ReceiptItem[]> {
  const left: ReceiptItem[] = [];
  for (const item of items) {
    const sale = { ...item, internal_id: numberOf(item), document: fieldsOf(item.document), claim_token: '' };
    if (!(await mayStandRenumbered(run, sale))) left.push(item);
  }
  return left;
}
