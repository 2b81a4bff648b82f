import { neighbours } from '../../core/neighbours';
import { finishedDocument } from '../../documents/document-from-spec';
import { KEY_LOCAL_SETTINGS } from '../../localfirst/settings-record';
import { runnerGetQueueAdapter } from '../../queue/adapter';
import { rememberSkipped } from '../../queue/skipped';
import { notifyOnce } from '../../shared/notify-once';
import { storedRecord } from '../../shared/storage';
import { sellerFor } from '../issuer';
import { setRun } from '../run-record';
import { RunStop } from '../stop';
import {
  changeSubmissions,
  type DocumentOwner,
  dropSubmissions,
  isOwned,
  loadSubmitted,
  putSubmissions,
  type Submission,
} from '../submitted';
import { fillBatch, type ReceiptBatch } from './batch';
import { deviceChain, storeChain } from './chains';
import type { ReceiptItem } from './receipt-of';
import { submitReceiptBulk } from './upload';

export interface ReceiptRun {
  tabId: number;
  taxRin: string;
  branches: string | null;
}

export interface ReceiptsSent {
  /** How many went to the portal. */
  count: number;
  /** The owner hasn't named his point-of-sale device yet: the receipts wait. */
  skipped?: 'POS_NOT_CONFIGURED';
}

/**
 * Sends one batch of approved e-receipts. No token takes part: each receipt is known by a digest of its
 * content, and names the one before it on the same device. Throws the run's stop.
 */
export async function processReceipts(
  run: ReceiptRun,
  approved: readonly ReceiptItem[],
): Promise<ReceiptsSent> {
  const owner: DocumentOwner = { rin: run.taxRin, kind: 'receipt' };
  const waiting = await withoutSent(approved, owner);
  if (waiting.length === 0) return { count: 0 };
  const {
    device_serial = '',
    branch_code,
    activity_code,
  } = (await storedRecord(KEY_LOCAL_SETTINGS))?.pos ?? {};
  const serial = device_serial.trim();
  if (!serial) return { count: 0, skipped: 'POS_NOT_CONFIGURED' };

  const { issuer, activity } = await sellerFor(run, { branchId: branch_code, activityCode: activity_code });
  const seller = {
    rin: run.taxRin,
    companyTradeName: issuer.name ?? '',
    branchCode: branch_code || issuer.address?.branchID || '0',
    activityCode: activity_code || activity,
    branchAddress: issuer.address ?? {},
    deviceSerialNumber: serial,
  };
  const chainKey = `${run.taxRin}:${serial}`;
  const items = waiting.map((item) => ({ ...item, document: finishedDocument(item.document) }));
  const batch = await fillBatch(items, seller, await deviceChain(chainKey));
  await rememberSkipped(batch.heldBack);
  const count = batch.receipts.length;
  if (count === 0) return { count };

  const text = `جاري إرسال ${count} إيصال إلكتروني لبوابة الضرائب…`;
  await setRun({ phase: 'submitting', code: '', text, done: 0, total: count });
  const submissions = await upload(run.tabId, batch, owner);
  // First: a receipt that named an older one than the last would break the chain.
  await storeChain(chainKey, batch.chain);
  await changeSubmissions(submissions, {
    state: 'submitted',
    reported: true,
    final: 'valid',
    at: Date.now(),
  });
  for (const { item, uuid } of batch.receipts) await report(item.id, uuid);
  if (batch.isFull) neighbours.runner.kick('feed');
  return { count };
}

/**
 * Uploads the batch. Its receipts are on record before they leave, and stay there unless the portal
 * clearly refused them: none is ever sent twice.
 */
async function upload(
  tabId: number,
  { receipts, content }: ReceiptBatch,
  owner: DocumentOwner,
): Promise<Submission[]> {
  const documents = receipts.map(({ item, uuid }) => ({
    internalId: numberOf(item),
    record: { state: 'posting', at: Date.now(), uuid, item_id: item.id, reported: false } as const,
  }));
  const submissions = await putSubmissions(documents, owner);
  const { outcome, status } = await submitReceiptBulk(tabId, content);
  if (outcome === 'taken') return submissions;
  if (outcome === 'refused') await dropSubmissions(submissions);
  else await leaveToOwner(submissions);
  const text = `تعذّر إرسال الإيصالات الإلكترونية لبوابة الضرائب (${status ?? ''}).`;
  throw new RunStop('error', 'RECEIPT_SUBMIT_FAILED', text);
}

/** The receipts of which no record says that they may have left before. */
async function withoutSent(approved: readonly ReceiptItem[], owner: DocumentOwner): Promise<ReceiptItem[]> {
  const records = (await loadSubmitted()).filter((one) => isOwned(one, owner));
  const byNumber = new Map(records.map((one) => [one.internalId, one]));
  const unsettled: Submission[] = [];
  const waiting: ReceiptItem[] = [];
  for (const item of approved) {
    const sent = byNumber.get(numberOf(item));
    if (!sent) waiting.push(item);
    // The queue never heard of it.
    else if (sent.record.state === 'submitted') await report(item.id, sent.record.uuid ?? '');
    // The worker ended while they were on their way.
    else if (!sent.record.problem) unsettled.push(sent);
  }
  await leaveToOwner(unsettled);
  return waiting;
}

async function leaveToOwner(submissions: readonly Submission[]): Promise<void> {
  const [first] = submissions;
  if (!first) return;
  await changeSubmissions(submissions, { state: 'unknown', problem: 'NEEDS_ATTENTION', at: Date.now() });
  await notifyOnce(
    `qv-attn-${first.internalId}`,
    'إيصالات محتاجة مراجعة',
    `${submissions.length} إيصال اتبعتوا لبوابة الضرايب ومعرفناش النتيجة. افحصهم على البوابة. مش هنبعتهم تاني.`,
  );
}

/** A report that fails is made again when the receipt is next offered as approved. */
async function report(id: string, uuid: string): Promise<void> {
  await runnerGetQueueAdapter()
    ?.reportResult({ id, status: 'submitted', uuid })
    .catch(() => false);
}

function numberOf({ id, internal_id }: ReceiptItem): string {
  return internal_id || id;
}
