/*
 * Writes `count` invoices in one `putAll`, with ids from `woo:INV-0` upwards. The account must be
 * stored beforehand, since the queue is chosen by it; a second call uses the same ids again.
 */
import { ensureLocalAdapterForAccount } from '../src/localfirst/queue/runtime';
import { storedRecord } from '../src/shared/storage';
import { shopDocument } from '../tests/fakes/shop-document';

/** Lays invoices of a shop into the device's own queue. */
export async function fillQueue(count: number): Promise<void> {
  const queue = ensureLocalAdapterForAccount(await storedRecord('quorvalen_account'));
  const numbers = Array.from({ length: count }, (_, index) => `INV-${index}`);
  await queue.putAll(
    numbers.map((number) => ({
      id: `woo:${number}`,
      internal_id: number,
      doc_kind: 'invoice',
      source: 'woo',
      document: shopDocument(number),
    })),
  );
}
