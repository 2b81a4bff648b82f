import { sha256Hex } from '../shared/bytes';
import { etaCanonicalJson } from './canonical';
import type { ReceiptObject } from './receipt-object';

/** A receipt with its final uuid and the text that is sent. */
export interface FrozenReceipt {
  uuid: string;
  json: string;
  object: ReceiptObject;
}

/** The uuid of a receipt whose header uuid is still empty, and the text that it is the digest of. */
export async function receiptUuidOf(jsonWithEmptyUuid: string): Promise<{ uuid: string; canonical: string }> {
  const canonical = etaCanonicalJson(jsonWithEmptyUuid);
  return { uuid: await sha256Hex(new TextEncoder().encode(canonical)), canonical };
}

export async function freezeReceipt(receipt: ReceiptObject): Promise<FrozenReceipt> {
  const object = JSON.parse(JSON.stringify(receipt)) as ReceiptObject;
  object.header = { ...object.header, uuid: '' };
  const { uuid } = await receiptUuidOf(JSON.stringify(object));
  object.header.uuid = uuid;
  return { uuid, json: JSON.stringify(object), object };
}

/** The text of a batch of frozen receipts' texts. */
export function receiptBatchJson(texts: readonly string[] = []): string {
  return `{"receipts":[${texts.join(',')}]}`;
}
