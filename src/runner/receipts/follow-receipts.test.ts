import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { type OwnDevice, startOwnDevice, worldOfSecond } from '../../../tests/fakes/devices';
import { fakeRunWorld } from '../../../tests/fakes/run';
import { shopDocument } from '../../../tests/fakes/shop-document';
import type { SentReceipts } from '../../../tests/world/tax-portal/gateway/receipts';
import { newLogin } from '../../../tests/world/tax-portal/login';
import { KEY_LOCAL_SETTINGS } from '../../company/settings-record';
import { corrected } from '../../localfirst/invoice/edit-invoice';
import { KEY_LOCAL_QUEUE, type LocalQueueItem } from '../../localfirst/queue/records';
import { settledRecords } from '../../localfirst/queue/settled';
import { KEY_RUN, KEY_SUBMITTED, type RunRecord, type SubmittedRecord } from '../../submissions/records';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

// Here, so that no test waits for the code to be compiled.
await startOwnDevice(fakeRunWorld());

let device: OwnDevice;
let portal: SentReceipts;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  device = await startOwnDevice(fakeRunWorld());
  portal = device.world.portal.receipts;
  device.world.platform.storage.local.records[KEY_LOCAL_SETTINGS] = { pos: { device_serial: 'POS-1' } };
  return () => vi.useRealTimers();
});

async function sell(...ids: string[]) {
  await approve(...ids);
  await device.run();
}

async function approve(...ids: string[]) {
  const dateTimeIssued = new Date().toISOString();
  const receipts = ids.map((id) => {
    const document = { ...shopDocument(id), dateTimeIssued };
    return { id, internal_id: id, doc_kind: 'receipt', source: 'manual', document };
  });
  await device.queue.putAll(receipts);
  await device.queue.decideAll('approve', ids);
}

async function repair(id: string) {
  const receiver = { type: 'P', id: '', name: 'Omar' };
  const repaired = (item: LocalQueueItem) => ({ ...item, document: { ...item.document, receiver } });
  await device.queue.updateItem(id, (item) => ({ ok: true, item: repaired(item) as LocalQueueItem }));
  expect(await device.queue.approve(id)).toMatchObject({ ok: true });
}

async function later() {
  vi.setSystemTime(Date.now() + 5 * 60_000);
  await device.run('feed');
}

/** The portal has looked into the receipts by now. */
const judge = (...invalid: string[]) => {
  portal.statusOf = ({ header }) => (invalid.includes(header.uuid) ? 'Invalid' : 'Valid');
};
const sent = () => portal.batches.flat().map(({ header }) => header);
const numbers = () => sent().map(({ receiptNumber }) => receiptNumber);
const uuidOf = (number: string) => sent().findLast(({ receiptNumber }) => receiptNumber === number)!.uuid;
const local = () => device.world.platform.storage.local.records;

/** How often the portal is asked for receipts while something goes on. */
async function questionsIn(work: () => Promise<unknown>): Promise<number> {
  let count = 0;
  device.world.step = (name, effect) => {
    if (/^GET .*receipts/.test(name)) count++;
    return effect();
  };
  await work();
  return count;
}

test.each([
  ['process', true],
  ['process', false],
  ['search', true],
  ['recent', false],
] as const)(
  'a receipt is followed until the portal has judged it, and goes again once repaired: %s',
  async (page, skipsInvalid) => {
    Object.assign(portal, { openPages: [page], skipsInvalid, pageRows: 1 });
    await sell('R-1', 'R-2');
    expect(device.statuses()).toEqual(['submitted', 'submitted']);
    judge(uuidOf('R-2'));
    await later();
    expect(device.queue.items()).toMatchObject([
      { status: 'valid' },
      { status: 'invalid', error_text: expect.stringContaining('Item code is not active') },
    ]);
    expect(local()[KEY_RUN]).toMatchObject({ text: expect.stringContaining('البوابة رفضت إيصال واحد') });

    await repair('R-2');
    await sell('R-3');
    await later();
    expect(numbers()).toEqual(['R-1', 'R-2', 'R-2', 'R-3']);
    expect(sent()[2]!.previousUUID).toBe(sent()[skipsInvalid ? 0 : 1]!.uuid);
    expect(device.statuses()).toEqual(['valid', 'valid', 'valid']);
  },
);

test('a receipt that the portal refused goes again once repaired', async () => {
  portal.faultOf = ({ buyer }) => (buyer.name === 'Mona' ? 'Buyer is unknown' : '');
  await sell('R-1');
  expect(device.queue.items()).toMatchObject([
    {
      status: 'rejected',
      uuid: '',
      error_text: expect.stringMatching(/^PORTAL_VALIDATION.*Buyer is unknown/),
    },
  ]);
  await repair('R-1');
  await later();
  expect([numbers(), device.statuses()]).toEqual([['R-1'], ['submitted']]);
});

test('an invalid receipt whose fault lay elsewhere goes again as it is', async () => {
  portal.skipsInvalid = true;
  await sell('R-1');
  for (let attempt = 2; attempt <= 3; attempt++) {
    judge(...sent().map(({ uuid }) => uuid));
    await later();
    expect(await device.queue.approve('R-1')).toMatchObject({ ok: true });
    await later();
  }
  expect(numbers()).toEqual(['R-1', 'R-1', 'R-1']);
  await later();
  expect(device.statuses()).toEqual(['valid']);
});

test('a receipt that the portal leaves out of a batch is refused, and breaks no chain', async () => {
  portal.refusesWhole = false;
  portal.faultOf = ({ header }) => (header.receiptNumber === 'R-2' ? 'Item code is unknown' : '');
  await sell('R-1', 'R-2');
  expect(device.queue.item('R-2')).toMatchObject({
    status: 'invalid',
    error_text: expect.stringContaining('Item code is unknown'),
  });
  await sell('R-3');
  expect(numbers()).toEqual(['R-1', 'R-3']);
});

test('where the portal shows nothing of receipts, they stay sent and are not asked about for ever', async () => {
  portal.openPages = [];
  await sell('R-1');
  for (let round = 0; round < 8; round++) await later();
  expect(device.statuses()).toEqual(['submitted']);
  expect(await questionsIn(() => later())).toBe(0);
});

test('a receipt that was written weeks before it left is followed, too', async () => {
  portal.openPages = ['search', 'recent'];
  await approve('R-1');
  vi.setSystemTime(Date.now() + 20 * 24 * 60 * 60_000);
  device.world.portal.login = newLogin();
  await device.run();
  judge(uuidOf('R-1'));
  await later();
  expect(device.statuses()).toEqual(['invalid']);
});

test('a receipt that an older version took for valid comes back when it was not', async () => {
  await sell('R-1', 'R-2');
  const records = local()[KEY_SUBMITTED] as Record<string, SubmittedRecord>;
  for (const record of Object.values(records)) {
    for (const name of ['previous', 'submission'] as const) delete record[name];
    record.final = 'valid';
  }
  // By now both have left the queue.
  Object.assign(local(), settledRecords(device.queue.items(), device.queue.company));
  local()[KEY_LOCAL_QUEUE] = {};
  await device.queue.reload();
  expect(device.queue.items()).toEqual([]);
  judge(uuidOf('R-1'));
  await later();
  expect(device.queue.items()).toMatchObject([{ id: 'R-1', status: 'invalid', uuid: uuidOf('R-1') }]);
});

test('a receipt that may be on the portal can become no invoice before its owner has looked', async () => {
  const { gateway, sent: invoices } = device.world.portal;
  const restore = gateway.override(/receiptbulk/, (_request, own) => {
    own();
    return { status: 502 };
  });
  await sell('R-1');
  restore();
  const edit = () => device.queue.updateItem('R-1', (item) => corrected(item, { doc_kind: 'invoice' }));
  expect(await device.queue.reject('R-1')).toMatchObject({ ok: false });
  expect(await edit()).toMatchObject({ ok: false });
  await device.run();
  expect([numbers(), invoices.all]).toEqual([['R-1'], []]);
  await device.settle('R-1', true);
  expect(device.statuses()).toEqual(['submitted']);
});

test('two devices that both approve an invalid receipt anew send it once more', async () => {
  await sell('R-1');
  const second = await startOwnDevice(worldOfSecond(device));
  const serial = { pos: { device_serial: 'POS-2' } };
  second.world.platform.storage.local.records[KEY_LOCAL_SETTINGS] = serial;
  judge(uuidOf('R-1'));
  await later();
  await second.run('feed');
  expect([device.statuses(), second.statuses()]).toEqual([['invalid'], ['invalid']]);
  await repair('R-1');
  await device.run();
  await second.queue.approve('R-1');
  await second.run();
  expect(numbers()).toEqual(['R-1', 'R-1']);
  await later();
  await second.run('feed');
  expect([device.statuses(), second.statuses()]).toEqual([['valid'], ['valid']]);
});

test('a refused receipt that another device has sent since is not sent again with its approval', async () => {
  const second = await startOwnDevice(worldOfSecond(device));
  const serial = { pos: { device_serial: 'POS-2' } };
  second.world.platform.storage.local.records[KEY_LOCAL_SETTINGS] = serial;
  portal.faultOf = () => 'Item code is not active';
  await sell('R-1');
  portal.faultOf = () => '';
  const [item] = device.queue.items();
  await second.queue.put({ ...item, status: undefined, problems: [] });
  await second.queue.approve('R-1');
  await second.run();
  expect(await device.queue.approve('R-1')).toMatchObject({ ok: true });
  await device.run();
  expect([numbers(), device.statuses(), second.statuses()]).toEqual([['R-1'], ['submitted'], ['submitted']]);
});

test.each([
  ['TOKEN_TIMEOUT', { ok: false }],
  ['TAX_MISMATCH', { stdout: JSON.stringify({ certificate: 'present', tax_id: '204815733' }) }],
])('receipts go on while an invoice waits for the token for days: %s', async (code, status) => {
  const { world, queue } = device;
  const { token } = world;
  world.token = { ...token, ...status };
  await queue.put({ id: 'A-1', internal_id: 'A-1', source: 'manual', document: shopDocument('A-1') });
  await queue.approve('A-1');
  await device.run('feed');
  vi.setSystemTime(Date.now() + 31 * 60_000);
  await device.run('feed');
  const block = local()[KEY_RUN] as RunRecord;
  expect(block).toMatchObject({ phase: 'blocked', code });
  for (const id of ['R-1', 'R-2']) {
    vi.setSystemTime(Date.now() + 24 * 60 * 60_000);
    world.portal.login = newLogin();
    await approve(id);
    await device.run('feed');
    expect(numbers()).toContain(id);
    expect(local()[KEY_RUN]).toMatchObject({ phase: 'blocked', code, text: block.text });
  }
  world.token = token;
  await later();
  expect(world.portal.sent.all.map(({ internalId }) => internalId)).toEqual(['A-1']);
});
