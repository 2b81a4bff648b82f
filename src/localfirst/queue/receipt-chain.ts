import { type FrozenReceipt, freezeReceipt } from '../../documents/freeze-receipt';
import type { ReceiptObject } from '../../documents/receipt-object';
import type { LocalQueue } from './local-queue';
import { send } from './mirror';

/** Where a point-of-sale device stands: each of its e-receipts names the one before it. */
export interface ReceiptChain {
  device_serial: string;
  /** From 1. */
  next_number: number;
  /** Of the last receipt; empty before the first. */
  last_uuid: string;
  /** Rises with every receipt. */
  ver: number;
}

/**
 * Gives the device's next receipt its final form, and tells the company's other devices how far it came. Published
 * without a caller here: the run keeps its chains in `runner/receipts/`.
 */
export async function advanceReceiptChain(
  queue: LocalQueue,
  deviceSerial: string,
  build: (number: string, previousUuid: string) => ReceiptObject,
  chain: ReceiptChain = { device_serial: deviceSerial, next_number: 1, last_uuid: '', ver: 0 },
): Promise<{ frozen: FrozenReceipt; chain: ReceiptChain }> {
  const frozen = await freezeReceipt(build(String(chain.next_number), chain.last_uuid));
  const next = { device_serial: deviceSerial, next_number: chain.next_number + 1, last_uuid: frozen.uuid };
  await send(queue, 'receipt_chain', deviceSerial, { ...next, at: Date.now() }, next.last_uuid);
  return { frozen, chain: { ...next, ver: chain.ver + 1 } };
}
