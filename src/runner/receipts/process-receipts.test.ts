import { beforeEach, expect, test } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { SentReceipts } from '../../../tests/world/tax-portal/gateway/receipts';
import { Taxpayers } from '../../../tests/world/tax-portal/gateway/taxpayer';
import { KEY_LOCAL_SETTINGS } from '../../company/settings-record';
import type { PageCall } from '../../portal/calls/page-call';
import { useDeviceQueue } from '../../queue/chosen-queue';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import { KEY_Q_SKIPPED } from '../../queue/records';
import { usePlatform } from '../../shared/platform';
import { loadSubmitted } from '../../submissions/submitted';
import { settleAttention } from '../attention';
import { processReceipts } from './process-receipts';
import type { ReceiptItem } from './receipt-of';

const QUEUE = {
  mayEnter: async () => true,
  claimReceipts: async () => new Map(),
  takeBackReceipts: async () => undefined,
  reportReceipts: async (receipts: { id: string }[]) => void reported.push(...receipts.map(({ id }) => id)),
} as unknown as InvoiceQueue;
const RUN = { tabId: 7, taxRin: '123456789', branches: null, queue: QUEUE };

let platform: FakePlatform;
let portal: SentReceipts;
/** What the page gives back for an upload that the portal has taken. */
let upload: (taken: object) => object;
let reported: string[];
const records = async () => (await loadSubmitted()).map(({ record }) => record);

beforeEach(() => {
  platform = fakePlatform();
  usePlatform(platform);
  portal = new SentReceipts();
  upload = (taken) => taken;
  reported = [];
  let answer: object = { recalled: true };
  const executeScript = async ({ args: [call] }: { args: [PageCall] }) => {
    if (call.zipBytes) answer = portal.take(Buffer.from(call.zipBytes));
    const profile = { status: 200, body: new Taxpayers().byRin['123456789'] };
    const result = call.zipBytes ? upload(answer) : call.op === 'recall' ? answer : profile;
    return [{ documentId: 'page', result }];
  };
  Object.assign(platform.scripting, { executeScript });
  platform.storage.local.records[KEY_LOCAL_SETTINGS] = { pos: { device_serial: ' POS-7 ' } };
  useDeviceQueue(QUEUE);
});

function receipt(number: string, document: object = {}): ReceiptItem {
  const line = {
    itemCode: 'EG-123-1',
    quantity: 2,
    unitValue: { amountEGP: 50 },
    netTotal: 90,
    salesTotal: 100,
  };
  const invoiceLines = [{ ...line, total: 102.6, discount: { rate: 10, amount: 10 } }];
  return {
    id: `id-${number}`,
    internal_id: number,
    document: { totalAmount: 102.6, dateTimeIssued: '2026-06-15T10:00:00Z', invoiceLines, ...document },
  };
}

test('two batches make one chain, and keep the discounts', async () => {
  expect(await processReceipts(RUN, [receipt('R-1'), receipt('R-2')])).toEqual({ count: 2 });
  expect(await processReceipts(RUN, [receipt('R-3')])).toEqual({ count: 1 });
  expect(portal.batches.flat().map(({ header }) => header.receiptNumber)).toEqual(['R-1', 'R-2', 'R-3']);
  expect(portal.batches[0]![0]).toMatchObject({
    seller: { rin: '123456789', branchCode: '0', activityCode: '4690', deviceSerialNumber: 'POS-7' },
    itemData: [{ itemType: 'EGS', commercialDiscountData: [{ amount: 10 }], netSale: 90, totalSale: 100 }],
    totalCommercialDiscount: 10,
    totalSales: 100,
    netAmount: 90,
    totalAmount: 102.6,
    paymentMethod: 'C',
  });
  expect(reported).toEqual(['id-R-1', 'id-R-2', 'id-R-3']);
  expect(await records()).toMatchObject(
    Array(3).fill({ state: 'submitted', final: 'valid', reported: true, doc_kind: 'receipt' }),
  );
});

test('a receipt that the queue still offers is reported again, not sent again', async () => {
  await processReceipts(RUN, [receipt('R-1')]);
  expect(await processReceipts(RUN, [receipt('R-1')])).toEqual({ count: 0 });
  expect(portal.batches).toHaveLength(1);
  expect(reported).toEqual(['id-R-1', 'id-R-1']);
});

test.each([
  [{ network: true }, true],
  [{ status: 504 }, true],
  // By then the page knows that the portal has taken them.
  [{ execFailed: true }, false],
])(
  'a lost answer %j leaves the batch to the owner, and the next ones wait for his word: found %s',
  async (answer, found) => {
    upload = () => answer;
    await expect(processReceipts(RUN, [receipt('R-1')])).rejects.toMatchObject({
      code: 'RECEIPT_SUBMIT_FAILED',
    });
    upload = (taken) => taken;
    const held = { count: 0, skipped: 'NEEDS_ATTENTION' };
    expect(await processReceipts(RUN, [receipt('R-1'), receipt('R-2')])).toEqual(held);
    expect(await records()).toMatchObject([{ state: 'unknown', problem: 'NEEDS_ATTENTION' }]);
    expect(Object.keys(platform.notifications.shown)).toEqual(['qv-attn-R-1']);
    await settleAttention({ id: 'id-R-1', found });
    expect(await processReceipts(RUN, [receipt('R-1'), receipt('R-2')])).toEqual({ count: 1 });
    expect(portal.batches.map((batch) => batch.length)).toEqual([1, 1]);
  },
);

test('a worker that ended during the upload learns the outcome from the page', async () => {
  const { set } = platform.storage.local;
  upload = () => {
    // Nothing is written any more.
    platform.storage.local.set = () => Promise.reject(new Error('The worker has ended.'));
    return { status: 202 };
  };
  await expect(processReceipts(RUN, [receipt('R-1')])).rejects.toThrow('ended');
  platform.storage.local.set = set;
  upload = (taken) => taken;
  expect(await processReceipts(RUN, [receipt('R-1'), receipt('R-2')])).toEqual({ count: 1 });
  expect(portal.batches.flat().map(({ header }) => header.receiptNumber)).toEqual(['R-1', 'R-2']);
});

test.each([[{ status: 400 }], [{ state: 'expired' }]])(
  'after a clear refusal %j the same receipts go again',
  async (answer) => {
    const { take } = portal;
    portal.take = () => answer as object;
    await expect(processReceipts(RUN, [receipt('R-1')])).rejects.toMatchObject({
      code: 'RECEIPT_SUBMIT_FAILED',
    });
    expect(await records()).toEqual([]);
    portal.take = take;
    expect(await processReceipts(RUN, [receipt('R-1')])).toEqual({ count: 1 });
  },
);

test('receipts that cannot go hold nobody back', async () => {
  const lines = Array(301).fill({ quantity: 1 });
  const sent = await processReceipts(RUN, [
    receipt('long', { invoiceLines: lines }),
    receipt('empty', { invoiceLines: [] }),
    receipt('nameless', { totalAmount: 25_000, receiver: { id: '1234567890' } }),
    receipt('named', { totalAmount: 25_000, receiver: { id: '2 900101 0123456' } }),
    receipt('small', { totalAmount: 24_999.99 }),
  ]);
  expect(sent).toEqual({ count: 2 });
  expect(platform.storage.local.records[KEY_Q_SKIPPED]).toMatchObject({
    'id-long': { code: 'RECEIPT_TOO_MANY_LINES' },
    'id-empty': { code: 'NO_LINES' },
    'id-nameless': { code: 'BUYER_ID_REQUIRED_OVER_THRESHOLD' },
  });
});

test('large receipts go in several batches', async () => {
  const lines = Array(50).fill({ description: 'ص'.repeat(500), quantity: 1, unitPrice: 1 });
  const all = Array.from({ length: 30 }, (_, index) => receipt(`R-${index}`, { invoiceLines: lines }));
  let waiting = all;
  while (waiting.length) waiting = waiting.slice((await processReceipts(RUN, waiting)).count);
  expect(portal.batches.length).toBeGreaterThan(1);
  expect(portal.batches.flat()).toHaveLength(30);
});

test('without a point-of-sale device the receipts wait', async () => {
  platform.storage.local.records[KEY_LOCAL_SETTINGS] = {};
  expect(await processReceipts(RUN, [receipt('R-1')])).toEqual({ count: 0, skipped: 'POS_NOT_CONFIGURED' });
});
