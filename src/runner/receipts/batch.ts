import { PERSON_ID_THRESHOLD } from '../../documents/buyer';
import { freezeReceipt, receiptBatchJson } from '../../documents/freeze-receipt';
import { isNote } from '../../documents/note';
import { NOTE_AS_RECEIPT } from '../../queue/status';
import { fieldsOf, listOf } from '../../shared/records';
import { storedRecord } from '../../shared/storage';
import { KEY_SUBMITTED_HISTORY } from '../../submissions/submitted';
import type { DeviceChain } from './chains';
import { buyerDigits, type ReceiptItem, receiptOf, receiptTotal } from './receipt-of';

const BATCH_MAX = 500;
const LINES_MAX = 300;
const BATCH_BYTES_MAX = 1536 * 1024;

export interface ReceiptBatch {
  receipts: { item: ReceiptItem; uuid: string; previous: string }[];
  /** What is uploaded. */
  content: string;
  /** Where the device stands once the portal has taken the batch. */
  chain: DeviceChain;
  /** By item id, why a receipt can't be sent. */
  heldBack: Map<string, string>;
  /** Receipts that found no room wait for the next batch. */
  isFull: boolean;
}

/** As many of the receipts as one upload may carry, each naming the one before it. */
export async function fillBatch(
  items: readonly ReceiptItem[],
  seller: object,
  start: DeviceChain,
): Promise<ReceiptBatch> {
  const chain = { nextNumber: start.nextNumber, previousUUID: start.previousUUID };
  const invalid = new Set((await storedRecord(KEY_SUBMITTED_HISTORY))?.map(({ uuid }) => uuid));
  const texts: string[] = [];
  const receipts: ReceiptBatch['receipts'] = [];
  const heldBack: ReceiptBatch['heldBack'] = new Map();
  let size = byteLength(receiptBatchJson([]));
  let isFull = items.length > BATCH_MAX;
  for (const item of items.slice(0, BATCH_MAX)) {
    const fault = faultOf(item);
    if (fault) {
      heldBack.set(item.id, fault);
      continue;
    }
    const number = item.internal_id || String(chain.nextNumber);
    const freeze = (replaced?: string) =>
      freezeReceipt(receiptOf(item, seller, number, chain.previousUUID, replaced));
    let { uuid, json } = await freeze();
    // Sent as it was, it would pass for the one that the portal found invalid.
    while (invalid.has(uuid)) ({ uuid, json } = await freeze(uuid));
    const added = byteLength(json) + (texts.length ? 1 : 0);
    if (size + added > BATCH_BYTES_MAX) {
      if (texts.length === 0) {
        heldBack.set(item.id, 'RECEIPT_TOO_MANY_LINES');
        continue;
      }
      isFull = true;
      break;
    }
    size += added;
    texts.push(json);
    receipts.push({ item, uuid, previous: chain.previousUUID });
    chain.previousUUID = uuid;
    chain.nextNumber++;
  }
  return { receipts, content: receiptBatchJson(texts), chain, heldBack, isFull };
}

function faultOf(item: ReceiptItem): string {
  if (isNote(item.document)) return NOTE_AS_RECEIPT;
  const lines = listOf(fieldsOf(item.document).invoiceLines).length;
  if (lines === 0) return 'NO_LINES';
  if (lines > LINES_MAX) return 'RECEIPT_TOO_MANY_LINES';
  const isNamed = [9, 14].includes(buyerDigits(item).length);
  return receiptTotal(item) >= PERSON_ID_THRESHOLD && !isNamed ? 'BUYER_ID_REQUIRED_OVER_THRESHOLD' : '';
}

const byteLength = (text: string) => new TextEncoder().encode(text).length;
