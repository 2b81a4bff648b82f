import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { type OwnDevice, startOwnDevice, worldOfSecond } from '../../tests/fakes/devices';
import { loseLocks, onOtherComputer } from '../../tests/fakes/locks';
import { fakeRunWorld } from '../../tests/fakes/run';
import { shopDocument } from '../../tests/fakes/shop-document';
import { newLogin } from '../../tests/world/tax-portal/login';
import type { TaxPortal } from '../../tests/world/tax-portal/tax-portal';
import { KEY_LOCAL_SETTINGS } from '../company/settings-record';
import { corrected } from '../localfirst/invoice/edit-invoice';
import { KEY_LOCAL_QUEUE, type LocalQueueItem } from '../localfirst/queue/records';
import { queueTable } from '../queue/table';
import { KEY_RUN, KEY_SUBMITTED } from '../submissions/records';

vi.mock('../shared/pause', () => ({ pause: async () => undefined }));

const MINUTE = 60_000;
const wait = (minutes: number) => vi.setSystemTime(Date.now() + minutes * MINUTE);

// Here, so that no test waits for the code to be compiled.
await startOwnDevice(fakeRunWorld());

let first: OwnDevice;
let second: OwnDevice;
let portal: TaxPortal;
/** Its list of documents can't lag so long. */
const waitForList = () => {
  wait(120);
  portal.login = newLogin();
};

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  first = await startOwnDevice(fakeRunWorld());
  second = await startOwnDevice(worldOfSecond(first));
  ({ portal } = first.world);
  portal.sent.verdict = 'Valid';
  return () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
});

/** Of what either device asks: the page's requests are those of the world that was made last. */
const setStep = (step: typeof first.world.step) => {
  for (const { world } of [first, second]) world.step = step;
};

async function approve({ queue }: OwnDevice, id: string, buyer = 'Mona', given = {}) {
  const document = { ...shopDocument(id), receiver: { type: 'P', id: '', name: buyer }, ...given };
  await queue.put({ id: `${id} ${buyer}`, internal_id: id, doc_kind: 'invoice', source: 'manual', document });
  expect(await queue.approve(`${id} ${buyer}`)).toMatchObject({ ok: true });
}
/** The worker ends once the run's own record says that an invoice may leave. */
async function endBeforeAnnouncing(device: OwnDevice) {
  const { world } = device;
  const ended = new Promise<void>((end) => {
    world.step = async (name, effect) => {
      const done = await effect();
      if (name !== `write ${KEY_SUBMITTED}`) return done;
      device.end();
      end();
      return new Promise(() => undefined);
    };
  });
  await Promise.race([device.run(), ended]);
  Object.assign(world, { page: 'another page', step: (_name: string, effect: () => unknown) => effect() });
  return startOwnDevice(world);
}
const entered = () => portal.sent.all.map(({ internalId, buyer }) => `${internalId} ${buyer}`);

test.each([
  ['by their buyers', 'Omar', {}],
  ['by the time at which each was written', 'Mona', { dateTimeIssued: '2026-03-01 10:21:30' }],
])('two invoices that two devices gave the same number are told apart %s', async (_how, buyer, written) => {
  await approve(first, 'A-1', 'Mona');
  await approve(second, 'A-1', buyer, written);
  await first.run();
  await second.run();
  expect(entered()).toEqual(['A-1 Mona']);
  expect(first.statuses()).toEqual(['valid']);
  expect(second.queue.items()).toMatchObject([
    { status: 'rejected', uuid: '', error_text: expect.stringMatching(/^NUMBER_TAKEN/) },
  ]);
  await first.run();
  expect(first.statuses()).toEqual(['valid']);
});

test.each([
  ['one sheet', 'Tea', 'invoice', 'valid'],
  ['two sheets of one numbering', 'Coffee', 'invoice', 'rejected'],
  ['one sheet', 'Tea', 'receipt', 'submitted'],
  ['two sheets of one numbering', 'Coffee', 'receipt', 'rejected'],
])(
  'of %s that two devices read, each sale is declared once or asked about: %s, as %s',
  async (_what, description, doc_kind, status) => {
    for (const [device, sold, device_serial] of [
      [first, 'Tea', 'POS-1'],
      [second, description, 'POS-2'],
    ] as const) {
      device.world.platform.storage.local.records[KEY_LOCAL_SETTINGS] = { pos: { device_serial } };
      const { lines, ...document } = shopDocument('5');
      const sale = { ...document, lines: lines.map((line) => ({ ...line, description: sold })) };
      Object.assign(sale, { receiver: { type: 'P', id: '', name: 'عميل' } });
      const id = `excel:${device_serial}:5`;
      await device.queue.put({ id, internal_id: '5', source: 'excel', doc_kind, document: sale });
      await device.queue.approve(id);
      await device.run();
    }
    expect([entered().length + receipts().length, second.statuses()]).toEqual([1, [status]]);
  },
);

test.each([
  ['one cancelled sale is', 'Tea', 'valid'],
  ['two cancelled sales of one price are', 'Coffee', 'rejected'],
])(
  '%s copied on two devices under one number, and declared once or asked about',
  async (_what, description, status) => {
    const sale = { id: 'odoo:x:5', internal_id: 'A-1', source: 'odoo', document: shopDocument('A-1') };
    for (const device of [first, second]) {
      await device.queue.put(sale);
      await device.queue.approve(sale.id);
      await device.run();
    }
    portal.sent.all[0]!.status = 'Cancelled';
    for (const [device, minute, sold] of [
      [first, 21, 'Tea'],
      [second, 22, description],
    ] as const) {
      await device.queue.reportCancelled(sale.id, 'wrong buyer');
      const { lines, ...rest } = shopDocument('A-2');
      const document = {
        ...{ ...rest, lines: lines.map((line) => ({ ...line, description: sold })) },
        dateTimeIssued: `2026-03-01 10:${minute}:30`,
      };
      await device.queue.put({
        id: 'copy',
        internal_id: 'A-2',
        source: 'manual',
        document,
        copy_of: sale.id,
      });
      await device.queue.approve('copy');
      await device.run();
    }
    expect(entered()).toEqual(['A-1 Mona', 'A-2 Mona']);
    expect(second.statuses()).toEqual(['cancelled', status]);
  },
);

test.each([
  ['settled', 'Mona', 'valid'],
  ['settled', 'Omar', 'rejected'],
  ['open', 'Omar', 'rejected'],
])(
  "another device's record that a backup brought, %s, decides on its own invoice alone: %s",
  async (state, buyer, status) => {
    await approve(first, 'A-1', 'Mona');
    await approve(second, 'A-1', buyer);
    const restore = portal.gateway.override(/documentsubmissions/, (_request, own) => {
      if (state === 'settled') return undefined;
      own();
      return { status: 502 };
    });
    await first.run();
    restore();
    await second.restore(first.world.platform.storage.local.records);
    await second.run();
    await second.run();
    expect([entered(), second.statuses()]).toEqual([['A-1 Mona'], [status]]);
  },
);

test.each([
  ['the same', 'valid', '3'],
  ['another', 'rejected', '1'],
])(
  'a sale that its owner rejected here, and that another device had sent with %s quantity, is %s after a restore',
  async (_which, status, quantity) => {
    portal.sent.verdict = 'Submitted';
    const { lines, ...document } = shopDocument('A-1');
    for (const [device, sold] of [
      [first, '3'],
      [second, quantity],
    ] as const) {
      const changed = { ...document, lines: lines.map((line) => ({ ...line, quantity: sold })) };
      await device.queue.put({ id: 'odoo:x:5', internal_id: 'A-1', source: 'odoo', document: changed });
    }
    await first.queue.approve('odoo:x:5');
    await first.run();
    // Its system had taken it back.
    await second.queue.withdraw(['odoo:x:5']);
    await second.queue.reject('odoo:x:5');
    await second.restore(first.world.platform.storage.local.records);
    portal.sent.all[0]!.status = 'Valid';
    await second.run();
    expect([entered(), second.statuses()]).toEqual([['A-1 Mona'], [status]]);
    // Nothing holds back what is through.
    expect(second.queue.items()[0]!.problems.length > 0).toBe(status === 'rejected');
  },
);

test('an invoice that came back as approved learns that it was entered', async () => {
  await approve(first, 'A-1');
  const { local } = first.world.platform.storage;
  const before = structuredClone(local.records);
  await first.run();
  Object.assign(local.records, before);
  first = await startOwnDevice(first.world);
  await first.run();
  expect([entered(), first.statuses()]).toEqual([['A-1 Mona'], ['valid']]);
});

test('while the account server is down the run says so, and goes on by itself', async () => {
  await approve(first, 'A-1');
  const { state } = first.world.account;
  const { answer } = state;
  state.answer = () => ({ status: 503, body: 'Unavailable' });
  await first.run();
  const { records } = first.world.platform.storage.local;
  expect(records[KEY_RUN]).toMatchObject({ text: expect.stringContaining('السيرفر مش بيرد') });
  state.answer = answer;
  wait(1);
  await first.run('feed');
  expect(first.statuses()).toEqual(['valid']);
});

test('an account server that hangs is asked once, and neither portal nor token is troubled', async () => {
  await approve(first, 'A-1');
  const asked: string[] = [];
  const hang = (name: string) => {
    throw new DOMException(`No answer: ${name}`, 'TimeoutError');
  };
  setStep(async (name, effect) => {
    if (!name.startsWith('write')) asked.push(name);
    return name.includes('/account/') ? hang(name) : effect();
  });
  await first.run();
  setStep((_name, effect) => effect());
  const { records } = first.world.platform.storage.local;
  expect(records[KEY_RUN]).toMatchObject({
    phase: 'error',
    text: expect.stringContaining('السيرفر مش بيرد'),
  });
  expect(asked).toHaveLength(1);
  wait(1);
  await first.run('feed');
  expect(first.statuses()).toEqual(['valid']);
});

test.each(['before its effect', 'after its effect', "after its effect, and the run's own record is lost"])(
  'an invoice whose announcement gets a bad gateway %s is entered once',
  async (when) => {
    await approve(first, 'A-1');
    const { state } = first.world.account;
    const { answer } = state;
    state.answer = (body) => {
      if (body.op !== 'doc_posting') return answer.call(state, body);
      if (when !== 'before its effect') answer.call(state, body);
      return { status: 502, body: 'Bad gateway' };
    };
    await first.run();
    state.answer = answer;
    expect(entered()).toEqual([]);
    // As a change of the account does.
    if (when.endsWith('lost')) delete first.world.platform.storage.local.records[KEY_RUN];
    wait(31);
    await first.run();
    expect([entered(), first.statuses()]).toEqual([['A-1 Mona'], ['valid']]);
  },
);

test.each(['invoice', 'e-receipt'])(
  'a run sends no %s once another device goes on without this one',
  async (kind) => {
    await (kind === 'invoice' ? approve(first, 'A-1') : sell(first, 'R-1', 'POS-1'));
    const { state } = first.world.account;
    const { answer } = state;
    state.answer = (body) => {
      const mark = state.wraps[0]!;
      if (body.op === 'doc_posting') state.wraps.push({ ...mark, wrapped: 'AAAA', cdk_version: 2 });
      return answer.call(state, body);
    };
    await first.run();
    expect([entered(), receipts(), first.statuses()]).toEqual([[], [], ['approved']]);
  },
);

test('an invoice that the owner has to look for goes again, though the answer to its report was lost', async () => {
  await approve(first, 'A-1');
  const restore = portal.gateway.override(/documentsubmissions/, () => ({ status: 502 }));
  await first.run();
  restore();
  first.world.page = 'another page';
  const { state } = first.world.account;
  const { answer } = state;
  state.answer = (body) => {
    const told = answer.call(state, body);
    return body.op === 'doc_resolve' ? { status: 502, body: 'Bad gateway' } : told;
  };
  wait(31);
  await first.run();
  state.answer = answer;
  expect(first.lost()).toHaveLength(1);
  waitForList();
  expect(await first.settle('A-1 Mona', false)).toEqual({ ok: true });
  await first.run();
  expect([entered(), first.statuses()]).toEqual([['A-1 Mona'], ['valid']]);
});

test.each(['lost', 'refused'])(
  'an invoice whose outcome, %s, could not be stored is no longer being entered, and goes once its owner says so',
  async (outcome) => {
    await approve(first, 'A-1');
    if (outcome === 'lost') {
      first = await endBeforeAnnouncing(first);
      wait(31);
    }
    const refusal = { status: 400, body: { errors: ['Wrong total'] } };
    const restore = portal.gateway.override(
      /getsignabledata/,
      outcome === 'refused' ? refusal : () => undefined,
    );
    const { state } = first.world.account;
    const { answer } = state;
    let isToStore = false;
    state.answer = (body) => {
      isToStore = body.op === 'doc_resolve' || body.status === 'refused';
      return answer.call(state, body);
    };
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    first.world.step = async (name, effect) => {
      if (isToStore && name.startsWith('write quorvalen_local_queue')) throw new Error('No space is left.');
      return effect();
    };
    await first.run();
    first.world.step = (_name, effect) => effect();
    state.answer = answer;
    restore();
    await first.run();
    if (outcome === 'lost') {
      waitForList();
      expect(await first.settle('A-1 Mona', false)).toEqual({ ok: true });
    } else expect(await first.queue.approve('A-1 Mona')).toMatchObject({ ok: true });
    await first.run();
    expect([entered(), first.statuses()]).toEqual([['A-1 Mona'], ['valid']]);
  },
);

test('an invoice that may be on the portal does not go once more as an e-receipt', async () => {
  await approve(first, 'A-1');
  const restore = portal.gateway.override(/documentsubmissions/, (_request, own) => {
    own();
    return { status: 502 };
  });
  await first.run();
  restore();
  portal.sent.lagMs = 60 * MINUTE;
  first.world.page = 'another page';
  wait(31);
  await first.run();
  expect(first.lost()).toHaveLength(1);
  first.world.platform.storage.local.records[KEY_LOCAL_SETTINGS] = { pos: { device_serial: 'POS-1' } };
  await first.queue.approve('A-1 Mona');
  const edit = (item: LocalQueueItem) => corrected(item, { doc_kind: 'receipt' });
  expect(await first.queue.updateItem('A-1 Mona', edit)).toMatchObject({ ok: true });
  await first.run();
  expect([entered(), receipts()]).toEqual([['A-1 Mona'], []]);
});

test('an invoice that an older version left as being entered, when its owner wanted it entered again, goes', async () => {
  await approve(first, 'A-1');
  const [claim] = (await first.queue.claimBatch()).claimed;
  await first.queue.resolve(claim!, false, 'NEEDS_ATTENTION');
  await first.queue.updateAll((item) => ({ ...item, status: 'signing' }));
  wait(31);
  await first.run();
  expect([entered(), first.statuses()]).toEqual([['A-1 Mona'], ['valid']]);
});

test('an invalid invoice that another device has entered anew is no duplicate for the one that never reported it', async () => {
  await approve(first, 'A-1');
  await approve(second, 'A-1');
  const { state } = first.world.account;
  const { answer } = state;
  state.answer = (body) => (body.op === 'doc_result' ? { status: 502, body: '' } : answer.call(state, body));
  portal.sent.verdict = 'Invalid';
  await second.run();
  state.answer = answer;
  await first.run();
  expect(await first.queue.approve('A-1 Mona')).toMatchObject({ ok: true });
  portal.sent.verdict = 'Valid';
  await first.run();
  await second.run();
  expect([entered().length, first.statuses(), second.statuses()]).toEqual([2, ['valid'], ['valid']]);
});

test("an old invalid copy of the first device's is not taken for what the second has entered since", async () => {
  await approve(first, 'A-1');
  await approve(second, 'A-1');
  portal.sent.verdict = 'Invalid';
  await first.run();
  portal.sent.verdict = 'Valid';
  portal.sent.lagMs = 15 * MINUTE;
  portal.sent.all[0]!.submittedAt = 0;
  expect(await first.queue.approve('A-1 Mona')).toMatchObject({ ok: true });
  first.world.signError = 'TOKEN_NOT_READY';
  await first.run();
  first.world.signError = '';
  wait(11);
  await second.run();
  expect(entered()).toHaveLength(2);
  await first.run();
  await first.run();
  expect(first.statuses()).not.toContain('invalid');
  wait(16);
  await first.run();
  expect([first.statuses(), entered().length]).toEqual([['valid'], 2]);
});

test.each([
  ['sent', [2, 2, 2, 2]],
  ['left', [1, 1, 2, 2]],
])(
  'a refused invoice that both try again, and one has %s, goes once though the list lags',
  async (did, sent) => {
    await approve(first, 'A-1');
    await approve(second, 'A-1');
    portal.sent.verdict = 'Invalid';
    await first.run();
    wait(11);
    await second.run();
    portal.sent.verdict = 'Valid';
    expect(await first.queue.approve('A-1 Mona')).toMatchObject({ ok: true });
    portal.sent.lagMs = 100 * MINUTE;
    if (did === 'sent') await first.run();
    expect(await second.queue.approve('A-1 Mona')).toMatchObject({ ok: true });
    const counts: number[] = [];
    for (const minutes of [0, 35, 120, 120]) {
      wait(minutes);
      portal.login = newLogin();
      await second.run();
      counts.push(entered().length);
    }
    expect([counts, second.statuses()]).toEqual([sent, ['valid']]);
  },
);

async function sell(
  { queue, world }: OwnDevice,
  id: string,
  device_serial: string,
  quantity = '3',
  dateTimeIssued = '2026-03-01 10:20:30',
) {
  world.platform.storage.local.records[KEY_LOCAL_SETTINGS] = { pos: { device_serial } };
  const { lines, ...document } = shopDocument(id);
  Object.assign(document, { dateTimeIssued, lines: lines.map((line) => ({ ...line, quantity })) });
  await queue.put({ id, internal_id: id, doc_kind: 'receipt', source: 'manual', document });
  expect(await queue.approve(id)).toMatchObject({ ok: true });
}
const receipts = () => portal.receipts.batches.flat().map(({ header }) => header.receiptNumber);

test.each(['taken', 'lost'])(
  'an e-receipt that both devices hold is sent once, its answer %s',
  async (answer) => {
    for (const [device, serial] of [
      [first, 'POS-1'],
      [second, 'POS-2'],
    ] as const)
      for (const id of ['R-1', 'R-2']) await sell(device, id, serial);
    const restore = portal.gateway.override(/receiptbulk/, (_request, own) => {
      own();
      return answer === 'taken' ? undefined : { status: 502 };
    });
    if (answer === 'taken') restore();
    await first.run();
    restore();
    await sell(second, 'R-3', 'POS-2');
    await second.run();
    expect(receipts()).toEqual(['R-1', 'R-2', 'R-3']);
    expect(second.statuses()).toEqual(['submitted', 'submitted', 'submitted']);
  },
);

test('an e-receipt that was announced and never left goes after a restore, too', async () => {
  await sell(first, 'R-1', 'POS-1');
  const { local } = first.world.platform.storage;
  const snapshot = structuredClone(local.records);
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  first.world.step = async (name, effect) => {
    if (name === `write ${KEY_SUBMITTED}`) throw new Error('No space is left.');
    return effect();
  };
  await first.run();
  first.world.step = (_name, effect) => effect();
  expect(receipts()).toEqual([]);
  await first.restore(snapshot);
  await first.run();
  expect([receipts(), first.statuses()]).toEqual([['R-1'], ['submitted']]);
});

test.each([
  ['over other sales', '5', undefined],
  ['a month apart', '3', '2026-04-01 10:20:30'],
  ['of one price, an hour apart', '3', '2026-03-01 11:20:30'],
])(
  'two e-receipts that two devices gave the same number are told apart: %s',
  async (_what, quantity, issued) => {
    await sell(first, 'R-1', 'POS-1');
    await sell(second, 'R-1', 'POS-2', quantity, issued);
    await first.run();
    await second.run();
    expect(second.queue.items()).toMatchObject([
      { status: 'rejected', error_text: expect.stringMatching(/^NUMBER_TAKEN/) },
    ]);
  },
);

test('a run that sends e-receipts alone ends what earlier ones waited for', async () => {
  const { records } = first.world.platform.storage.local;
  records[KEY_RUN] = { phase: 'waiting_token', tokenWaitSince: 1, pinPrompted: true };
  await sell(first, 'R-1', 'POS-1');
  await first.run();
  expect(records[KEY_RUN]).toMatchObject({ phase: 'idle', tokenWaitSince: 0, pinPrompted: false });
});

test('devices that share a point of sale learn that each needs its own', async () => {
  await sell(first, 'R-1', 'POS-1');
  await first.run();
  await sell(second, 'R-2', 'POS-1');
  await second.run();
  const { records } = second.world.platform.storage.local;
  expect(records[KEY_RUN]).toMatchObject({ phase: 'blocked', code: 'RECEIPT_CHAIN_REFUSED' });
  await sell(second, 'R-2', 'POS-2');
  await second.run();
  expect([receipts(), second.statuses()]).toEqual([['R-1', 'R-2'], ['submitted']]);
});

/** The owner makes an invoice of a sale that both devices hold as an e-receipt, or the reverse. */
async function change({ queue }: OwnDevice, id: string, doc_kind: 'invoice' | 'receipt') {
  const edit = (item: LocalQueueItem) => corrected(item, { doc_kind });
  expect(await queue.updateItem(id, edit)).toMatchObject({ ok: true });
}

test.each<[string, number[]]>([
  ['the device that sends it as a receipt', [0, 1, 0, 1]],
  ['the one that made it an invoice', [1, 0, 1, 0]],
])('a sale goes once, as a receipt or as an invoice, whoever comes first: %s', async (_name, runs) => {
  const devices = [first, second];
  for (const [index, device] of devices.entries()) await sell(device, 'R-1', `POS-${index}`);
  await change(second, 'R-1', 'invoice');
  for (const index of runs) {
    await devices[index]!.run();
    wait(31);
  }
  expect([...entered(), ...receipts()]).toHaveLength(1);
});

test.each(['refused', 'found invalid'])(
  'an e-receipt that was %s goes as an invoice once its owner has made it one',
  async (outcome) => {
    const restore = portal.gateway.override(/receiptbulk/, { status: 400, body: { error: 'Wrong total' } });
    if (outcome === 'found invalid') restore();
    portal.receipts.statusOf = () => 'Invalid';
    await sell(first, 'R-1', 'POS-1');
    await first.run();
    wait(2);
    await first.run();
    expect(['invalid', 'rejected']).toContain(first.statuses()[0]);
    await change(first, 'R-1', 'invoice');
    expect(await first.queue.approve('R-1')).toMatchObject({ ok: true });
    await first.run();
    expect([entered(), first.statuses()]).toEqual([['R-1 Mona'], ['valid']]);
  },
);

test('a receipt that became an invoice, and that its owner found missing on the portal, goes at once after a restore, too', async () => {
  await sell(first, 'R-1', 'POS-1');
  await change(first, 'R-1', 'invoice');
  const restore = portal.gateway.override(/documentsubmissions/, { status: 502 });
  await first.run();
  restore();
  first.world.page = 'another page';
  wait(31);
  await first.run();
  await second.restore(first.world.platform.storage.local.records);
  waitForList();
  expect(await second.settle('R-1', false)).toEqual({ ok: true });
  expect([entered(), second.statuses()]).toEqual([['R-1 Mona'], ['valid']]);
});

test("an invoice that another device took over and entered isn't entered anew once its refusal here is mended", async () => {
  for (const device of [first, second]) await approve(device, 'A-1');
  portal.sent.lagMs = 15 * MINUTE;
  const restore = portal.gateway.override(/getsignabledata/, { status: 400, body: { errors: ['No'] } });
  setStep(async (name, effect) => {
    const answer = await effect();
    if (!name.startsWith('PUT')) return answer;
    setStep((_name, plain) => plain());
    restore();
    wait(11);
    await onOtherComputer(() => second.run());
    return answer;
  });
  await first.run();
  expect([first.statuses(), entered()]).toEqual([['rejected'], ['A-1 Mona']]);
  expect(await first.queue.approve('A-1 Mona')).toMatchObject({ ok: true });
  await first.run();
  wait(31);
  await first.run();
  expect([entered(), first.statuses()]).toEqual([['A-1 Mona'], ['valid']]);
});

test('a sale that was made an invoice on the other device alone is found there before its owner is asked', async () => {
  for (const device of [first, second]) await sell(device, 'R-1', 'POS');
  await change(first, 'R-1', 'invoice');
  portal.sent.lagMs = 60 * MINUTE;
  await first.run();
  await second.run();
  wait(24 * 60);
  portal.login = newLogin();
  await second.run();
  expect([second.lost(), entered(), receipts()]).toEqual([[], ['R-1 Mona'], []]);
  expect(second.statuses()).toEqual(['submitted']);
});

test('a receipt that became an invoice here, and that the other device has sent since, does not go once more', async () => {
  for (const device of [first, second]) await sell(device, 'R-1', 'POS');
  await change(first, 'R-1', 'invoice');
  first = await endBeforeAnnouncing(first);
  wait(31);
  await second.run();
  await first.run();
  // He has looked among the invoices.
  waitForList();
  expect(await first.settle('R-1', false)).toEqual({ ok: true });
  await first.run();
  expect([entered(), receipts(), first.statuses()]).toEqual([[], ['R-1'], ['submitted']]);
});

/** The device announces what it is about to send, and nobody starts it again. */
async function announceAndEnd({ run, world, end }: OwnDevice) {
  const { state } = world.account;
  const { answer } = state;
  await new Promise<void>((ended) => {
    state.answer = (body) => {
      if (body.op === 'doc_posting') {
        world.step = () => new Promise(() => undefined);
        ended();
      }
      return answer.call(state, body);
    };
    void run();
  });
  state.answer = answer;
  end();
  loseLocks();
}

test.each(['invoice', 'e-receipt'])(
  'an %s that another device announced and never sent is entered once its owner has looked, a day later',
  async (kind) => {
    const add = (device: OwnDevice, serial: string) =>
      kind === 'invoice' ? approve(device, 'A-1') : sell(device, 'A-1', serial);
    await add(first, 'POS-1');
    await add(second, 'POS-2');
    const [{ id }] = second.queue.items() as [LocalQueueItem];
    await announceAndEnd(first);
    await second.run();
    expect(await second.settle(id, false)).toEqual({ ok: false, error: 'ITEM_NOT_FOUND' });
    wait(24 * 60);
    portal.login = newLogin();
    await second.run();
    const [row] = queueTable(second.world.platform.storage.local.records, 'all').rows;
    expect(row).toMatchObject({ isLost: true, reasons: [{ text: expect.stringContaining('جهاز تاني') }] });
    expect(await second.settle(id, true)).toEqual({ ok: false, error: 'NOT_LISTED' });
    expect(await second.settle(id, false)).toEqual({ ok: true });
    expect([...entered(), ...receipts()]).toHaveLength(1);
    expect(second.statuses()).toEqual([kind === 'invoice' ? 'valid' : 'submitted']);
  },
);

test("an invoice that another device held keeps no other back while the portal's receipts can't be read", async () => {
  for (const device of [first, second]) await approve(device, 'A-1');
  await announceAndEnd(first);
  await second.run();
  const runWith = async (id: string) => {
    await approve(second, id);
    portal.login = newLogin();
    await second.run();
  };
  const restore = portal.gateway.override(/receipts\/recent/, { status: 500 });
  wait(24 * 60);
  await runWith('A-2');
  expect([second.lost().length, entered()]).toEqual([1, ['A-2 Mona']]);
  // It may have left as a receipt, whatever its owner found.
  expect(await second.settle('A-1 Mona', false)).toEqual({ ok: true });
  await runWith('A-3');
  expect(entered()).toEqual(['A-2 Mona', 'A-3 Mona']);
  restore();
  wait(31);
  await runWith('A-4');
  expect([entered().length, entered().includes('A-1 Mona')]).toEqual([4, true]);
});

test.each(['invoice', 'e-receipt'])(
  'a computer that fell asleep as an %s was about to leave sends nothing once another has entered it',
  async (kind) => {
    for (const device of [first, second])
      await (kind === 'invoice' ? approve(device, 'A-1') : sell(device, 'A-1', `POS-${device === first}`));
    const [{ id }] = second.queue.items() as [LocalQueueItem];
    const { world } = first;
    let wakeUp = () => {};
    const asleep = new Promise<void>((fallAsleep) => {
      world.step = async (name, effect) => {
        if (/^script fetch .*(documentsubmissions|receiptbulk)/i.test(name)) {
          fallAsleep();
          await new Promise<void>((resolve) => {
            wakeUp = resolve;
          });
        }
        return effect();
      };
    });
    const run = first.run();
    await asleep;
    await second.run();
    wait(24 * 60);
    portal.login = newLogin();
    await second.run();
    expect(await second.settle(id, false)).toEqual({ ok: true });
    wakeUp();
    await run;
    expect(world.platform.storage.local.records[KEY_RUN]).toMatchObject({ code: 'LEFT_TOO_LATE' });
    wait(5);
    await first.run();
    expect([...entered(), ...receipts()]).toHaveLength(1);
    expect(first.statuses()).toEqual(second.statuses());
  },
);

test('an invoice that a run left for later, and its owner rejected and approved again, leaves another device its own', async () => {
  for (const device of [first, second]) await approve(device, 'A-1');
  first.world.signError = 'No USB Token reader found';
  await first.run();
  expect(await first.queue.reject('A-1 Mona')).toMatchObject({ ok: true });
  wait(11);
  portal.sent.lagMs = 60 * MINUTE;
  await second.run();
  expect(await first.queue.approve('A-1 Mona')).toMatchObject({ ok: true });
  first.world.signError = '';
  await first.run();
  expect(entered()).toEqual(['A-1 Mona']);
  wait(61);
  portal.login = newLogin();
  await first.run();
  expect([entered(), first.statuses()]).toEqual([['A-1 Mona'], ['valid']]);
});

test('two devices that want both fences of a sale never wait for each other', async () => {
  for (const device of [first, second]) {
    await sell(device, 'R-1', 'POS');
    await change(device, 'R-1', 'invoice');
  }
  await change(second, 'R-1', 'receipt');
  const [{ claimed }, refused] = await Promise.all([
    first.queue.claimBatch(),
    second.queue.claimReceipts(['R-1']),
  ]);
  expect(claimed.length + 1 - refused.size).toBe(1);
});

test.each([
  ['under its number', 'odoo:x:5', 'A-1', false, []],
  ['under its number, which both had', 'odoo:x:5', 'A-1', true, []],
  ['under another number', 'odoo:x:5', 'A-2', false, ['A-2 Omar']],
  ['under another number, which both had', 'odoo:x:5', 'A-2', true, ['A-2 Omar']],
  ['by deleting it', 'odoo:x:6', 'A-1', false, []],
  ['by deleting it, under another number', 'odoo:x:6', 'A-2', true, ['A-2 Omar']],
])(
  'a cancelled invoice that was corrected at its source %s never goes twice',
  async (_how, id, number, isOnBoth, live) => {
    const give = async ({ queue }: OwnDevice, given: string, internal_id: string, name: string) => {
      const document = { ...shopDocument(internal_id), receiver: { type: 'P', id: '', name } };
      const source_total = { total: 114, currency: 'EGP' };
      const invoice = { internal_id, source: 'odoo', recallable: true, document, source_total };
      return queue.put({ id: given, ...invoice });
    };
    const enter = async (device: OwnDevice) => {
      for (const item of device.queue.items())
        if (item.status === 'review') await device.queue.approve(item.id);
      await device.run();
    };
    for (const device of [first, second]) await give(device, 'odoo:x:5', 'A-1', 'Mona');
    await enter(first);
    if (isOnBoth) await enter(second);
    portal.sent.all[0]!.status = 'Cancelled';
    await first.queue.reportCancelled('odoo:x:5', 'wrong buyer');
    for (const device of [first, second]) await give(device, id, number, 'Omar');
    // The second computer gets the backup of the first.
    await second.restore(first.world.platform.storage.local.records);
    await second.queue.reload();
    // It learns late of the cancellation, and then reads the sale once more.
    if (isOnBoth) await second.queue.reportCancelled('odoo:x:5', 'wrong buyer');
    await give(second, id, number, 'Omar');
    for (const device of [first, second, first, second]) {
      await enter(device);
      wait(31);
      portal.login = newLogin();
    }
    const counting = portal.sent.all.filter(({ status }) => status === 'Valid');
    expect(counting.map(({ internalId, buyer }) => `${internalId} ${buyer}`)).toEqual(live);
    // Nor is it lost: where it can't go, each table tells of it.
    const tells = ({ queue }: OwnDevice) =>
      queue
        .items()
        .some(({ document, source_change }) => JSON.stringify([document, source_change]).includes('Omar'));
    expect([tells(first), tells(second)]).toEqual([true, true]);
  },
);

test.each([
  ['still stands on the portal', 'Valid', 'Mona', ['A-1']],
  ['was cancelled there', 'Cancelled', 'Mona', ['A-1', 'A-3']],
  ['another sale had', 'Valid', 'Omar', ['A-1', 'A-3']],
] as const)(
  'a sale that its system renumbered is looked for under its former number, which %s',
  async (_what, status, buyer, sent) => {
    const give = ({ queue }: OwnDevice, internal_id: string, name: string) => {
      const document = { ...shopDocument(internal_id), receiver: { type: 'P', id: '', name } };
      return queue.put({ id: 'odoo:x:5', internal_id, source: 'odoo', recallable: true, document });
    };
    const enter = async (device: OwnDevice) => {
      expect(await device.queue.approve('odoo:x:5')).toMatchObject({ ok: true });
      await device.run();
    };
    const numbers = () => portal.sent.all.map(({ internalId }) => internalId);
    await give(first, 'A-1', buyer);
    await give(second, 'A-1', 'Mona');
    await enter(first);
    portal.sent.all[0]!.status = status;
    await give(second, 'A-3', 'Mona');
    await enter(second);
    expect(numbers()).toEqual(sent);
    if (sent.length > 1) return;
    expect(second.queue.items()).toMatchObject([{ status: 'rejected', error_text: 'SENT_RENUMBERED: A-1' }]);
    // Its owner knows better.
    await enter(second);
    expect(numbers()).toEqual(['A-1', 'A-3']);
  },
);

test.each(['invoice', 'receipt'])(
  'a sale that another device has sent as an e-receipt, and that its system has renumbered since, is asked about before it leaves here as %s',
  async (doc_kind) => {
    const give = ({ queue, world }: OwnDevice, internal_id: string, kind: string, device_serial: string) => {
      world.platform.storage.local.records[KEY_LOCAL_SETTINGS] = { pos: { device_serial } };
      const sale = { id: 'odoo:x:5', internal_id, source: 'odoo', recallable: true, doc_kind: kind };
      return queue.put({ ...sale, document: shopDocument(internal_id) });
    };
    const enter = async (device: OwnDevice) => {
      expect(await device.queue.approve('odoo:x:5')).toMatchObject({ ok: true });
      await device.run();
    };
    await give(first, 'A-1', 'receipt', 'POS-1');
    await give(second, 'A-1', doc_kind, 'POS-2');
    await enter(first);
    await give(second, 'A-3', doc_kind, 'POS-2');
    await enter(second);
    expect([...entered(), ...receipts()]).toHaveLength(1);
    expect(second.queue.items()).toMatchObject([{ status: 'rejected', error_text: 'SENT_RENUMBERED: A-1' }]);
    // Its owner knows better.
    await enter(second);
    expect([...entered(), ...receipts()]).toHaveLength(2);
  },
);

test.each([401, 404, 500])(
  'an invoice that its system renumbered leaves also where the portal answers %i in place of its receipts',
  async (status) => {
    portal.gateway.override(/receipts\/recent/, { status, body: '' });
    for (const internal_id of ['A-1', 'A-2']) {
      const sale = { id: 'odoo:x:5', internal_id, source: 'odoo', recallable: true };
      await first.queue.put({ ...sale, document: shopDocument(internal_id) });
    }
    await first.queue.approve('odoo:x:5');
    await first.run();
    expect([entered(), first.statuses()]).toEqual([['A-2 Mona'], ['valid']]);
  },
);

test('a sale whose former number another one had, which this device sent and has forgotten since, goes unasked', async () => {
  const { records } = first.world.platform.storage.local;
  records[KEY_LOCAL_SETTINGS] = { pos: { device_serial: 'POS-1' } };
  const give = (id: string, internal_id: string) =>
    first.queue.put({
      id,
      internal_id,
      source: 'odoo',
      doc_kind: 'receipt',
      document: shopDocument(internal_id),
    });
  await give('odoo:x:4', '1');
  await first.queue.approve('odoo:x:4');
  await first.run();
  delete records[KEY_LOCAL_QUEUE];
  first = await startOwnDevice(first.world);
  for (const number of ['1', '2']) await give('odoo:x:5', number);
  await first.queue.approve('odoo:x:5');
  await first.run();
  expect([receipts(), first.statuses()]).toEqual([['1', '2'], ['submitted']]);
});

test('what its system renumbered on its way, and another device has entered since, waits for its owner once it was refused', async () => {
  const give = ({ queue }: OwnDevice, internal_id: string) =>
    queue.put({
      ...{ id: 'odoo:x:5', internal_id, source: 'odoo', recallable: true },
      document: shopDocument(internal_id),
    });
  const enter = async (device: OwnDevice) => {
    expect(await device.queue.approve('odoo:x:5')).toMatchObject({ ok: true });
    await device.run();
  };
  await give(first, 'A-1');
  await give(second, 'A-1');
  portal.sent.verdict = 'Submitted';
  await enter(second);
  for (const device of [first, second]) await give(device, 'A-3');
  portal.sent.all[0]!.status = 'Invalid';
  portal.sent.verdict = 'Valid';
  await enter(first);
  await second.run();
  await enter(second);
  expect(portal.sent.all.map(({ internalId, status }) => `${internalId} ${status}`)).toEqual([
    'A-1 Invalid',
    'A-3 Valid',
  ]);
  expect(second.queue.items()).toMatchObject([{ status: 'rejected', error_text: 'SENT_RENUMBERED: A-3' }]);
});

test.each([
  ['is found on the portal', 'Tea', false, 0, 'valid'],
  ['is found there after the other device has asked about it', 'Tea', true, 0, 'valid'],
  ['is asked about here, too, while the portal lists none', 'Tea', true, 24 * 60, 'attention'],
  ['needs another number where it sells something else', 'Coffee', false, 0, 'rejected'],
])(
  'a row of a sheet whose number another device read, too, and sent without an answer, %s',
  async (_what, sold, isAsked, lag, status) => {
    for (const [index, description] of ['Tea', sold].entries()) {
      const { lines, ...rest } = shopDocument('5');
      const document = { ...rest, lines: lines.map((line) => ({ ...line, description })) };
      const sale = { id: `excel:${index}:5`, internal_id: '5', source: 'excel', document };
      await [first, second][index]!.queue.put(sale);
    }
    const restore = portal.gateway.override(/documentsubmissions/, (_request, own) => {
      own();
      return { status: 502 };
    });
    await first.queue.approve('excel:0:5');
    await first.run();
    restore();
    if (isAsked) {
      first.world.page += '+';
      portal.sent.lagMs = 24 * 60 * MINUTE;
      waitForList();
      await first.run();
      expect(first.lost()).toHaveLength(1);
    }
    await second.restore(first.world.platform.storage.local.records);
    await second.queue.approve('excel:1:5');
    portal.sent.lagMs = lag * MINUTE;
    waitForList();
    await second.run();
    await second.run();
    expect([entered().length, second.statuses()]).toEqual([1, [status]]);
    expect(second.lost()).toHaveLength(status === 'attention' ? 1 : 0);
  },
);

test("an invoice that can't be told from another device's lost one is asked about, and keeps no other back", async () => {
  for (const [index, { queue }] of [first, second].entries()) {
    const sale = { internal_id: '5', source: 'excel', document: shopDocument('5') };
    await queue.put({ ...sale, id: `excel:${index}:5` });
    await queue.approve(`excel:${index}:5`);
  }
  await approve(second, 'A-1');
  const restore = portal.gateway.override(/documentsubmissions/, (_request, own) => {
    own();
    return { status: 502 };
  });
  await first.run();
  restore();
  await second.restore(first.world.platform.storage.local.records);
  portal.gateway.override(/\/raw$/, { status: 500 });
  waitForList();
  await second.run();
  expect([entered(), second.statuses()]).toEqual([
    ['5 Mona', 'A-1 Mona'],
    ['attention', 'valid'],
  ]);
});
