import { beforeEach, expect, test, vi } from 'vitest';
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
import { receiptChainsPart } from './backup-part';
import { fillBatch } from './batch';
import { KEY_POS_CHAINS } from './chains';
import { processReceipts } from './process-receipts';
import type { ReceiptItem } from './receipt-of';

const QUEUE = {
  company: { id: '12', formerId: '' },
  mayEnter: async () => true,
  claimReceipts: async () => new Map(),
  takeBackReceipts: async () => undefined,
  reportReceipts: async (receipts: { id: string }[]) => void reported.push(...receipts.map(({ id }) => id)),
  reportRejected: async ({ id }: { id: string }, text: string) => void refused.push([id, text]),
} as unknown as InvoiceQueue;
const RUN = { tabId: 7, taxRin: '123456789', branches: null, queue: QUEUE };

let platform: FakePlatform;
let portal: SentReceipts;
/** What the page gives back for an upload that the portal has taken. */
let upload: (taken: object) => object;
let reported: string[];
let refused: [id: string, text: string][];
const records = async () => (await loadSubmitted()).map(({ record }) => record);

beforeEach(() => {
  platform = fakePlatform();
  usePlatform(platform);
  portal = new SentReceipts();
  upload = (taken) => taken;
  reported = [];
  refused = [];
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
    ['S1', 'S1', 'S2'].map((submission) => ({ state: 'submitted', reported: true, submission })),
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
  [{ status: 200, body: null, text: '<html>Maintenance</html>' }, true],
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

test.each([[{ status: 403 }], [{ state: 'expired' }]])(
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

test.each([true, false])(
  'no character stops a batch, whether the portal hashes escapes or not: %s',
  async (hashesEscapes) => {
    portal.hashesEscapes = hashesEscapes;
    const description = 'Pipe 1/2" \\ two\r\nlines\ttab\u2028\u0085end\u{1F600} \uD83D';
    const receiver = { name: 'The "Pipe" shop' };
    const odd = receipt('R\\1"', { receiver, invoiceLines: [{ description, quantity: 1, unitPrice: 5 }] });
    expect(await processReceipts(RUN, [odd, receipt('R-2')])).toEqual({ count: 2 });
    expect(portal.batches[0]![0]).toMatchObject({
      header: { receiptNumber: 'R/1″' },
      buyer: { name: 'The ″Pipe″ shop' },
      itemData: [{ description: 'Pipe 1/2″ / two  lines tab  end😀  ' }],
    });
  },
);

/** Receipts of which the portal refuses some. */
const SOLD = Array.from({ length: 9 }, (_, index) => receipt(`R-${index}`));
const sentNumbers = () => portal.batches.flat().map(({ header }) => header.receiptNumber);

test.each([
  [['R-4'], 'Item code is unknown'],
  [['R-0', 'R-8'], 'Item code is unknown'],
  [['R-3', 'R-4', 'R-5', 'R-6'], 'Item code is unknown'],
])('of a refused batch only the faulty receipts %j stay behind', async (faulty, fault) => {
  portal.faultOf = ({ header }) => (faulty.includes(header.receiptNumber) ? fault : '');
  expect(await processReceipts(RUN, SOLD)).toEqual({ count: 9 - faulty.length, refused: faulty.length });
  expect(sentNumbers()).toEqual(SOLD.map((item) => item.internal_id).filter((one) => !faulty.includes(one!)));
  expect(refused).toEqual(
    faulty.map((one) => [`id-${one}`, expect.stringMatching(/^PORTAL_VALIDATION.*code/)]),
  );
  expect(await records()).toHaveLength(9 - faulty.length);
});

test.each([
  ['The device is not registered', 1],
  ['The seller is not active', 1],
  // Nothing in it tells that it concerns all.
  ['Not allowed today', 7],
])('a refusal that all receipts share blames none of them: %s', async (fault, uploads) => {
  const asked = vi.fn(() => fault);
  portal.faultOf = asked;
  await expect(processReceipts(RUN, SOLD)).rejects.toMatchObject({ code: 'RECEIPT_SUBMIT_FAILED' });
  expect([refused, await records()]).toEqual([[], []]);
  expect(asked).toHaveBeenCalledTimes(uploads);
});

test('receipts that cannot go hold nobody back', async () => {
  const lines = Array(301).fill({ quantity: 1 });
  const sent = await processReceipts(RUN, [
    receipt('long', { invoiceLines: lines }),
    receipt('empty', { invoiceLines: [] }),
    receipt('refund', { documentType: 'C' }),
    receipt('nameless', { totalAmount: 25_000, receiver: { id: '00201012345678' } }),
    receipt('named', { totalAmount: 25_000, receiver: { id: '2 900101 0123456' } }),
    receipt('small', { totalAmount: 24_999.99 }),
  ]);
  expect(sent).toEqual({ count: 2 });
  expect(platform.storage.local.records[KEY_Q_SKIPPED]).toMatchObject({
    'id-long': { code: 'RECEIPT_TOO_MANY_LINES' },
    'id-empty': { code: 'NO_LINES' },
    'id-refund': { code: 'NOTE_AS_RECEIPT' },
    'id-nameless': { code: 'BUYER_ID_REQUIRED_OVER_THRESHOLD' },
  });
});

test('large receipts go in several batches', async () => {
  const invoiceLines = Array(300).fill({ description: 'ص'.repeat(500), quantity: 1, unitPrice: 1 });
  const all = ['R-1', 'R-2', 'R-3', 'R-4', 'R-5'].map((number) => receipt(number, { invoiceLines }));
  const { receipts, content, isFull } = await fillBatch(all, {}, { nextNumber: 1, previousUUID: '' });
  expect([receipts.length, isFull]).toEqual([4, true]);
  expect(Buffer.byteLength(content)).toBeLessThan(1_600_000);
});

test('a device that was refused behind an older backup goes on once the newest is back', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { records: stored } = platform.storage.local;
  const sell = (number: string) => {
    vi.setSystemTime(Date.now() + 60_000);
    return processReceipts(RUN, [receipt(number)]);
  };
  const chainAfter = async (number: string) => {
    await sell(number);
    return structuredClone({ [KEY_POS_CHAINS]: stored[KEY_POS_CHAINS] });
  };
  const [older, newest] = [await chainAfter('R-1'), await chainAfter('R-2')];
  Object.assign(stored, older);
  await expect(sell('R-3')).rejects.toMatchObject({ code: 'RECEIPT_CHAIN_REFUSED' });
  await receiptChainsPart.putBack(newest, false);
  expect(await sell('R-3')).toEqual({ count: 1 });
  vi.useRealTimers();
});

test('without a point-of-sale device the receipts wait', async () => {
  platform.storage.local.records[KEY_LOCAL_SETTINGS] = {};
  expect(await processReceipts(RUN, [receipt('R-1')])).toEqual({ count: 0, skipped: 'POS_NOT_CONFIGURED' });
});
