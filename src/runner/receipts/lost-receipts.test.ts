import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { type OwnDevice, startOwnDevice, worldOfSecond } from '../../../tests/fakes/devices';
import { fakeRunWorld } from '../../../tests/fakes/run';
import { shopDocument } from '../../../tests/fakes/shop-document';
import { newLogin } from '../../../tests/world/tax-portal/login';
import type { TaxPortal } from '../../../tests/world/tax-portal/tax-portal';
import { KEY_LOCAL_SETTINGS } from '../../company/settings-record';
import { queueTable } from '../../queue/table';
import { KEY_RUN, KEY_SUBMITTED } from '../../submissions/records';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

// Here, so that no test waits for the code to be compiled.
await startOwnDevice(fakeRunWorld());

let device: OwnDevice;
let portal: TaxPortal;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  device = await startOwnDevice(fakeRunWorld());
  ({ portal } = device.world);
  return () => vi.useRealTimers();
});

async function sell(serial: string, ...ids: string[]): Promise<void> {
  device.world.platform.storage.local.records[KEY_LOCAL_SETTINGS] = { pos: { device_serial: serial } };
  const receipts = ids.map((id) => {
    const document = { ...shopDocument(id), dateTimeIssued: new Date().toISOString() };
    return { id, internal_id: id, doc_kind: 'receipt', source: 'manual', document };
  });
  await device.queue.putAll(receipts);
  await device.queue.decideAll('approve', ids);
  await device.run();
}

/** A gateway answers the next upload with a page of its own. */
function loseAnswer({ arrives }: { arrives: boolean }) {
  return portal.gateway.override(/receiptbulk/, (_request, own) => {
    if (arrives) own();
    return { status: 200, body: '<html>Request Rejected</html>' };
  });
}
const closeList = (answer: object) => portal.gateway.override(/receipts\/recent/, answer);
const LATE = { body: { result: [] } };

const sent = () => portal.receipts.batches.flat().map(({ header }) => header.receiptNumber);
const stored = () => device.world.platform.storage.local.records;
const lost = () => device.lost().map(({ internal_id }) => internal_id);

test('receipts whose answer was lost are found on the portal, and nobody is asked', async () => {
  const restore = loseAnswer({ arrives: true });
  await sell('POS-1', 'R-1', 'R-2');
  restore();
  expect([lost(), device.statuses()]).toEqual([[], ['submitted', 'submitted']]);
  await sell('POS-1', 'R-3');
  expect(sent()).toEqual(['R-1', 'R-2', 'R-3']);
});

const HIDDEN = [
  ['is late', LATE],
  ['is closed', { status: 403 }],
  ['fails', { status: 500 }],
] as const;

test.each(HIDDEN)(
  'while the list of receipts %s, "not there" declares none of them twice, though the till is another one by then',
  async (_how, answer) => {
    const restore = loseAnswer({ arrives: true });
    closeList(answer);
    await sell('POS-1', 'R-1', 'R-2');
    restore();
    expect(lost()).toEqual(['R-2', 'R-1']);
    await sell('POS-2', 'R-3');
    expect(await device.settle('R-1', false)).toEqual({ ok: true });
    // The portal knows them again.
    expect([sent(), lost()]).toEqual([['R-1', 'R-2', 'R-3'], []]);
    await sell('POS-1', 'R-4');
    expect([sent(), device.statuses()]).toEqual([['R-1', 'R-2', 'R-3', 'R-4'], Array(4).fill('submitted')]);
  },
);

test.each(['duplicate', 'out of order'] as const)(
  'a refusal as %s, which may mean others, leaves the question open until list or owner has found them',
  async (knownAs) => {
    portal.receipts.knownAs = knownAs;
    const restore = loseAnswer({ arrives: true });
    const open = closeList(LATE);
    await sell('POS-1', 'R-1', 'R-2');
    restore();
    for (let count = 0; count < 2; count++) {
      expect(await device.settle('R-1', false)).toEqual({ ok: true });
      expect(lost()).toEqual(['R-2', 'R-1']);
      expect(queueTable(stored(), 'all').rows[0]!.reasons[0]!.text).toContain('بعد ساعتين');
    }
    open();
    // Nothing else is to be sent.
    await device.run();
    expect([sent(), lost(), device.statuses()]).toEqual([['R-1', 'R-2'], [], ['submitted', 'submitted']]);
  },
);

test('the run asks to look for a lost receipt until its owner has found it, and no longer', async () => {
  const restore = loseAnswer({ arrives: true });
  closeList({ status: 403 });
  await sell('POS-1', 'R-1');
  restore();
  await device.run();
  expect(stored()[KEY_RUN]).toMatchObject({ phase: 'idle', text: expect.stringContaining('مستنياك') });
  await device.settle('R-1', true);
  expect(stored()[KEY_RUN]).toMatchObject({ phase: 'idle', text: expect.stringContaining('مفيش') });
});

test('what never arrived, and can not go as it was, goes anew once no list can lag any more', async () => {
  const other = await startOwnDevice(worldOfSecond(device));
  const restore = loseAnswer({ arrives: false });
  await sell('POS-1', 'R-1');
  restore();
  const first = device;
  device = other;
  await sell('POS-1', 'R-2');
  device = first;
  expect(await device.settle('R-1', false)).toEqual({ ok: true });
  expect([sent(), lost()]).toEqual([['R-2'], ['R-1']]);
  vi.setSystemTime(Date.now() + 121 * 60_000);
  portal.login = newLogin();
  expect(await device.settle('R-1', false)).toEqual({ ok: true });
  expect(stored()[KEY_RUN]).toMatchObject({ phase: 'blocked', code: 'RECEIPT_CHAIN_REFUSED' });
  await sell('POS-2', 'R-3');
  expect([sent(), device.statuses()]).toEqual([
    ['R-2', 'R-1', 'R-3'],
    ['submitted', 'submitted'],
  ]);
});

test('of a batch without an answer only those are asked about that the portal left out', async () => {
  portal.receipts.refusesWhole = false;
  portal.receipts.faultOf = ({ header }) => (header.receiptNumber === 'R-2' ? 'Item code is unknown' : '');
  const restore = loseAnswer({ arrives: true });
  await sell('POS-1', 'R-1', 'R-2');
  restore();
  portal.receipts.faultOf = () => '';
  await sell('POS-1', 'R-3');
  expect([sent(), lost()]).toEqual([['R-1', 'R-3'], ['R-2']]);
  expect(await device.settle('R-2', false)).toEqual({ ok: true });
  expect(queueTable(stored(), 'all').rows[1]!.reasons[0]!.text).toContain('أول ما نتأكد');
  vi.setSystemTime(Date.now() + 121 * 60_000);
  portal.login = newLogin();
  await device.run('feed');
  expect([sent(), lost()]).toEqual([['R-1', 'R-3', 'R-2'], []]);
});

test('receipts that never arrived go before the next ones once their owner has looked', async () => {
  const restore = loseAnswer({ arrives: false });
  await sell('POS-1', 'R-1', 'R-2');
  restore();
  await sell('POS-1', 'R-3');
  expect([sent(), lost()]).toEqual([[], ['R-2', 'R-1']]);
  expect(await device.settle('R-2', false)).toEqual({ ok: true });
  await device.run();
  expect([sent(), lost()]).toEqual([['R-1', 'R-2', 'R-3'], []]);
});

test.each(['tells', 'hides'])(
  'a device goes on behind receipts that the portal has, and that an older version sent again, while the list %s them',
  async (how) => {
    const restore = loseAnswer({ arrives: true });
    const open = closeList(LATE);
    await sell('POS-1', 'R-1', 'R-2');
    restore();
    if (how === 'tells') open();
    // As that version left them once their owner had said that they weren't there.
    await device.queue.takeBackReceipts(['R-1', 'R-2']);
    delete stored()[KEY_SUBMITTED];
    await sell('POS-1', 'R-3');
    await sell('POS-1', 'R-4');
    expect(sent()).toEqual(['R-1', 'R-2', 'R-3', 'R-4']);
    expect(device.statuses()).toEqual(Array(4).fill('submitted'));
  },
);

test("one receipt that another device holds keeps no other back while the portal's receipts can't be read", async () => {
  const other = await startOwnDevice(worldOfSecond(device));
  await sell('POS-1', 'R-1');
  const first = device;
  device = other;
  const open = closeList({ status: 500 });
  await sell('POS-2', 'R-1', 'R-2');
  expect([sent(), device.statuses()]).toEqual([
    ['R-1', 'R-2'],
    ['approved', 'submitted'],
  ]);
  open();
  vi.setSystemTime(Date.now() + 61 * 60_000);
  portal.login = newLogin();
  await device.run();
  expect([sent(), device.statuses(), first.statuses()]).toEqual([
    ['R-1', 'R-2'],
    ['submitted', 'submitted'],
    ['submitted'],
  ]);
});
