import { expect, test } from 'vitest';
import { buildDocument } from '../../documents/build-document';
import { buildReceiptObject } from '../../documents/build-receipt';
import { fromBase64 } from '../../shared/bytes';
import { utf8 } from '../crypto/ciphers';
import { openSession } from '../crypto/session';
import type { LocalQueue } from './local-queue';
import { advanceReceiptChain } from './receipt-chain';

test('each receipt of a device names the one before it, and other devices can read how far it came', async () => {
  const session = await openSession({ cdkRaw: new Uint8Array(32), companyId: '12' });
  const company = { id: '12', formerId: '' };
  const queue: LocalQueue = { items: new Map(), company, session, epoch: 1, outbox: [] };
  const sale = buildDocument({ receiver: { type: 'P' } }, [{ quantity: 1, unitPriceEgp: 5 }]);
  const build = (number: string, previous: string) =>
    buildReceiptObject(sale, {}, { rin: '123456789' }, '2026-01-02T10:00:00Z', number, previous);

  const first = await advanceReceiptChain(queue, 'POS-1', build);
  const second = await advanceReceiptChain(queue, 'POS-1', build, first.chain);
  expect(second.frozen.object.header).toMatchObject({ receiptNumber: '2', previousUUID: first.frozen.uuid });
  const blob = fromBase64(queue.outbox[1]!.change.blob)!;
  const plain = await session.open(blob, utf8('quorvalen-local-queue-v1'));
  expect(JSON.parse(new TextDecoder().decode(plain))).toMatchObject({
    device_serial: 'POS-1',
    next_number: 3,
    last_uuid: second.frozen.uuid,
  });
});
