import { beforeEach, expect, test } from 'vitest';
import { fakeInvoiceQueue } from '../../tests/fakes/invoice-queue';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import type { InvoiceQueue } from '../../tests/world/account-server/invoice-queue';
import { KEY_TOKEN } from '../core/account/account-record';
import { collectWork } from '../runner/work';
import { usePlatform } from '../shared/platform';
import { KEY_SUBMITTED } from '../submissions/records';
import { invoiceQueue, useDeviceQueue } from './chosen-queue';
import { qDecide } from './decide';
import type { InvoiceQueue as AnyQueue } from './invoice-queue';
import { linkWithEmptyQueue } from './new-account';
import { KEY_MODE, KEY_Q_CURSOR, KEY_Q_ITEMS, KEY_Q_NOTIFIED, KEY_Q_SYNC, type QueueItem } from './records';
import { qSync } from './sync';

const signs = (_request: unknown, port: { answer(reply: object): void }) =>
  port.answer({ ok: true, pin_saved: true, stdout: '{"certificate":"present","tries_left":5}' });

let platform: FakePlatform;
let server: InvoiceQueue;
const stored = () => platform.storage.local.records;
const table = () => stored()[KEY_Q_ITEMS] as Record<string, QueueItem>;
const notices = () => Object.entries(platform.notifications.shown);

beforeEach(async () => {
  platform = fakePlatform();
  usePlatform(platform);
  useDeviceQueue(null);
  server = fakeInvoiceQueue();
  stored()[KEY_TOKEN] = 'token-a';
});

/** Invoices that waited before the first refresh are no news. */
async function refreshedOnce() {
  server.add();
  await qSync();
  server.calls.length = 0;
}

test('a first refresh fills the table and announces nothing', async () => {
  for (let count = 0; count < 40; count++) server.add();
  expect(await qSync()).toEqual({ ok: true, new_count: 0, list_ok: true, retried: 0, waiting: '' });
  expect(Object.keys(table())).toHaveLength(40);
  expect(notices()).toEqual([]);
  expect(stored()).toMatchObject({ [KEY_Q_CURSOR]: '40', [KEY_Q_SYNC]: { ok: true, new_count: 0 } });
});

test('three new invoices are announced one by one, four at once', async () => {
  await refreshedOnce();
  const three = [
    server.add({ internal_id: 'A-1', total: 1234.5 }),
    server.add({ internal_id: 'A-2', total: 1000, currency: 'USD', problems: ['BUYER_TAX_ID_INVALID'] }),
    server.add({ internal_id: 'A-3', total: 0 }),
  ];
  await qSync();
  expect(notices()).toEqual([
    [`qv-inv-${three[0]!.id}`, { title: 'فاتورة جديدة للمراجعة', message: 'A-1 · 1,234.50 ج.م' }],
    [`qv-inv-${three[1]!.id}`, { title: 'فاتورة جديدة فيها مشكلة', message: 'A-2 · 1,000 USD' }],
    [`qv-inv-${three[2]!.id}`, { title: 'فاتورة جديدة للمراجعة', message: 'A-3' }],
  ]);
  const four = [server.add(), server.add(), server.add(), server.add()];
  await qSync();
  expect(notices().slice(3)).toEqual([
    [
      `qv-sum-${four[3]!.id}`,
      { title: 'فواتير جديدة على كورفالين', message: 'اتضاف 4 فواتير جديدة بتستنى مراجعتك.' },
    ],
  ]);
});

test('a refresh that breaks off keeps everything for the next one', async () => {
  await refreshedOnce();
  server.feedPageSize = 1;
  for (let count = 0; count < 3; count++) server.add();
  const before = structuredClone(stored());
  server.intercept = (_operation, { since }) =>
    since === '3' ? { status: 503, body: { ok: false, error: 'BUSY' } } : undefined;
  expect(await qSync()).toMatchObject({ ok: false, error: 'BUSY' });
  expect(stored()).toEqual(before);

  // The worker ends after the table was written: the cursor has not moved, yet nothing is told twice.
  server.intercept = () => undefined;
  await qSync();
  stored()[KEY_Q_CURSOR] = before[KEY_Q_CURSOR];
  expect(await qSync()).toMatchObject({ new_count: 0 });
  expect(notices()).toHaveLength(3);
  expect(stored()[KEY_Q_NOTIFIED]).toHaveLength(3);
});

test('a refresh that the server answered before an approval leaves that alone', async () => {
  const item = server.add();
  await qSync();
  let release = () => {};
  const held = new Promise<void>((done) => {
    release = done;
  });
  let refresh: Promise<unknown> | undefined;
  server.intercept = async (operation) => {
    if (operation !== 'approve') return undefined;
    const old = structuredClone(server.items);
    await new Promise<void>((asked) => {
      server.intercept = async (next) => {
        if (next !== 'table') return undefined;
        asked();
        await held;
        return { body: { ok: true, items: old } };
      };
      refresh = qSync();
    });
    return undefined;
  };
  expect(await qDecide('approve', [item.id])).toMatchObject({ ok: true, done: 1 });
  release();
  await refresh;
  expect(table()[item.id]?.status).toBe('approved');
});

test('an owner decides about what he sees: what others did since is left out, and nothing happens unread', async () => {
  const [same, approved, corrected, rejected, failed] = Array.from({ length: 5 }, () => server.add());
  await qSync();
  approved!.status = 'approved';
  corrected!.total = 9;
  rejected!.status = 'rejected';
  failed!.status = 'failed';
  const ids = server.items.map(({ id }) => id);
  const refusals: object[] = [{ status: 503, body: {} }, { body: { ok: true } }];
  server.intercept = (operation) => (operation === 'table' ? refusals.pop() : undefined);
  for (const _ of [1, 2])
    expect(await qDecide('approve', ids)).toEqual({ ok: false, error: 'TABLE_NOT_READ' });
  expect(same!.status).toBe('queued_review');

  const left = [corrected, rejected, failed].map((item) => ({ id: item!.id, ok: false }));
  const done = [same, approved].map((item) => ({ id: item!.id, ok: true }));
  expect(await qDecide('approve', ids)).toMatchObject({ ok: true, done: 2, results: [...left, ...done] });
  expect(server.items.map(({ status }) => status)).toEqual([
    'approved',
    'approved',
    'queued_review',
    'rejected',
    'failed',
  ]);
  // He has seen them now.
  expect(await qDecide('approve', ids)).toMatchObject({ done: 5 });
});

test.each(['approves once more', 'refuses what it has as approved'])(
  'a corrected invoice that the server goes on with as approved waits for its owner, and the server %s',
  async (answer) => {
    stored()[KEY_MODE] = 'auto';
    platform.native.onRequest = signs;
    const [corrected, same] = [server.add(), server.add()];
    await qSync();
    expect([corrected.status, same.status]).toEqual(['approved', 'approved']);
    corrected.total = 9;
    const toEnter = () => collectWork(Object.values(table()), [], {}).candidates.map(({ id }) => id);
    for (const _ of ['found', 'still held']) {
      await qSync();
      expect(table()[corrected.id]).toMatchObject({ status: 'queued_review', recalled: true, total: 9 });
      expect(toEnter()).toEqual([same.id]);
    }
    const refusal = { id: corrected.id, ok: false, error: 'INVALID_ITEM_STATE' };
    if (answer.startsWith('refuses'))
      server.intercept = (operation) =>
        operation === 'approve' ? { body: { ok: true, results: [refusal] } } : undefined;
    expect(await qDecide('approve', [corrected.id])).toMatchObject({ done: 1, results: [{ error: '' }] });
    await qSync();
    expect(toEnter()).toEqual([corrected.id, same.id]);
  },
);

test('a new account begins with an empty queue, also when it is linked during a refresh', async () => {
  const old = server.add({ status: 'signing' });
  await qSync();
  server.intercept = async (operation) => {
    if (operation !== 'table') return undefined;
    await linkWithEmptyQueue({ [KEY_TOKEN]: 'token-b' });
    expect(table()).toBeUndefined();
    server.intercept = () => undefined;
    const items = server.items;
    server.items = [];
    server.add();
    return { body: { ok: true, items } };
  };
  await qSync();
  expect(Object.keys(table())).toEqual([server.items[0]!.id]);
  expect(stored()[KEY_Q_CURSOR]).toBe('1');

  // What became of the other account's invoice is not for this one, which may have its number.
  const record = { state: 'submitted', at: 1, item_id: old.id, uuid: 'U' } as const;
  const ofOther = { key: 'INV-0001', internalId: 'INV-0001', record };
  expect(collectWork(Object.values(table()), [ofOther], {}).toReport).toEqual([]);
});

test('pages that ask at once share one refresh', async () => {
  const [one, other] = await Promise.all([qSync(), qSync()]);
  expect(one).toBe(other);
  expect(server.calls.map(({ operation }) => operation)).toEqual(['cursor', 'table']);
});

test('a queue on the device is read again there, and the server is not asked', async () => {
  const refresh = async () => ({ ok: true, local: true, total: 2 });
  useDeviceQueue({ refresh } as unknown as AnyQueue);
  expect(await qSync()).toEqual({ ok: true, local: true, total: 2 });
  expect(server.calls).toEqual([]);
});

test('what waits stays on the table when the server lists it no more, for the owner alone, until the server has gone on with it', async () => {
  stored()[KEY_MODE] = 'auto';
  const [waiting, entered, approved] = [server.add(), server.add(), server.add({ status: 'approved' })];
  const [own, others] = [1, 2].map(() => server.add({ status: 'submitted' }).id) as [string, string];
  stored()[KEY_SUBMITTED] = { 'INV-0004': { state: 'submitted', at: 1, item_id: own } };
  for (let count = 0; count < 700; count++) server.add({ status: 'valid' });
  server.tableSize = 705;
  platform.native.onRequest = (_request, port) => port.answer({ ok: false, error: 'no token' });
  await qSync();
  expect(Object.keys(table())).toHaveLength(605);

  server.tableSize = 600;
  platform.native.onRequest = signs;
  await qSync();
  expect(server.items.slice(0, 3).map(({ status }) => status)).toEqual([
    'queued_review',
    'queued_review',
    'approved',
  ]);

  expect([own in table(), others in table()]).toEqual([true, false]);

  // Both have been entered by a colleague.
  entered.status = approved.status = 'valid';
  expect(await qDecide('approve', [waiting.id, entered.id])).toMatchObject({ done: 1 });
  expect(table()).toHaveProperty(waiting.id);
  expect(table()).not.toHaveProperty(entered.id);
  const queue = await invoiceQueue();
  await queue.claim({ ids: [approved.id], issuer: { id: '123456789' }, activity: '' });
  expect(table()).not.toHaveProperty(approved.id);
});
