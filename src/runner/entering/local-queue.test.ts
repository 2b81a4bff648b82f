import 'fake-indexeddb/auto';
import { randomUUID } from 'node:crypto';
import { IDBFactory } from 'fake-indexeddb';
import { beforeEach, expect, test, vi } from 'vitest';
import { leaveQueue } from '../../../tests/fakes/leave-queue';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import { fakeRunWorld, type RunWorld } from '../../../tests/fakes/run';
import { shopDocument } from '../../../tests/fakes/shop-document';
import { sentDocument } from '../../../tests/world/tax-portal/gateway/sent-documents';
import { newLogin } from '../../../tests/world/tax-portal/login';
import { tellWithdrawn } from '../../archive/job/withdrawn';
import { KEY_LOCAL_SETTINGS } from '../../company/settings-record';
import { KEY_ACCOUNT } from '../../core/account/account-record';
import { type DigestTable, KEY_DIGESTS } from '../../core/sign-gate/digest-table';
import { corrected } from '../../localfirst/invoice/edit-invoice';
import type { LocalQueueAdapter } from '../../localfirst/queue/adapter';
import type { LocalQueueItem } from '../../localfirst/queue/records';
import { ensureLocalAdapterForAccount } from '../../localfirst/queue/runtime';
import { useDeviceQueue } from '../../queue/chosen-queue';
import { usePlatform } from '../../shared/platform';
import { getRun } from '../../submissions/run-record';
import { settleAttention } from '../attention';
import { isRunBusy, runCycle } from '../cycle/cycle';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

let world: RunWorld;
let queue: LocalQueueAdapter;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  globalThis.indexedDB = new IDBFactory();
  world = fakeRunWorld();
  world.portal.sent.verdict = 'Valid';
  usePlatform(world.platform);
  queue = ensureLocalAdapterForAccount({ linked: true, email: '', checked_at: 1, company_id: randomUUID() });
  for (const id of ['A-1', 'A-2']) {
    await queue.put({ id, internal_id: id, doc_kind: 'invoice', source: 'woo', document: shopDocument(id) });
    await queue.approve(id);
  }
  return () => {
    vi.useRealTimers();
    useDeviceQueue(null);
  };
});

const statuses = () => queue.items().map(({ status }) => status);
const entered = () => world.portal.sent.all.map(({ internalId }) => internalId);
const SUBMIT = /documentsubmissions\/ui$/;

test("invoices of the device's own queue go the same way, and the portal's verdict comes back", async () => {
  await runCycle('manual');
  expect(entered()).toEqual(['A-1', 'A-2']);
  expect(statuses()).toEqual(['valid', 'valid']);
  expect(world.queue.calls).toEqual([]);
});

const SIGNABLE = /getsignabledata$/;

test.each<[string, signError: string, answer?: object]>([
  ['the token is taken out while it signs', 'No USB Token reader found'],
  ['the PIN is missing', 'PIN_REQUIRED'],
  ['the portal fails at it alone', '', { status: 500 }],
  ['the portal answers in a new form', '', { body: { news: true } }],
])(
  'an invoice can be corrected once %s, and the next press sends it so',
  async (_what, signError, answer) => {
    world.signError = signError;
    const restore = world.portal.gateway.override(SIGNABLE, ({ text }) =>
      text.includes('A-1') ? answer : undefined,
    );
    await runCycle('manual');
    expect(queue.item('A-1')).toMatchObject({ status: 'approved' });
    const toOmar = (item: LocalQueueItem) => corrected(item, { buyer_name: 'Omar' });
    expect(await queue.updateItem('A-1', toOmar)).toMatchObject({ ok: true });
    world.signError = '';
    restore();
    await runCycle('manual');
    const sent = world.portal.sent.all.map(({ internalId, buyer }) => `${internalId} ${buyer}`);
    expect(sent).toHaveLength(2);
    expect(new Set(sent)).toEqual(new Set(['A-1 Omar', 'A-2 Mona']));
  },
);

test('an order that its shop cancels while the token is out never leaves', async () => {
  world.signError = 'No USB Token reader found';
  await runCycle('manual');
  await queue.withdraw(['A-1']);
  world.signError = '';
  await runCycle('manual');
  expect([entered(), queue.item('A-1')!.status]).toEqual([['A-2'], 'review']);
});

test.each([
  ['some seconds', [['A-2', 'A-1']]],
  ['longer', [['A-2'], ['A-2'], ['A-2', 'A-1']]],
])(
  'an invoice at which the portal alone fails for %s holds up no run, and goes by itself',
  async (how, then) => {
    const restore = world.portal.gateway.override(SIGNABLE, ({ text }) =>
      text.includes('A-1') ? { status: 500 } : undefined,
    );
    await runCycle('feed');
    if (how === 'some seconds') restore();
    for (const [index, expected] of then.entries()) {
      vi.setSystemTime(Date.now() + [5, 5, 55][index]! * 60_000);
      world.portal.login = newLogin();
      await runCycle('feed');
      expect([entered(), (await getRun()).phase]).toEqual([expected, expect.not.stringMatching('error')]);
      restore();
    }
  },
);

test.each([
  ['is known there', 'Mona', 'valid'],
  // He may have sold the same to somebody else.
  ['is asked about where its buyer has no name', 'مستهلك نهائي', 'rejected'],
])('one that its owner has typed on the portal himself meanwhile %s', async (_what, name, status) => {
  const document = { ...queue.item('A-1')!.document, internalID: 'W-1', receiver: { type: 'P', name } };
  await queue.put({ id: 'W-1', internal_id: 'W-1', source: 'manual', document });
  await queue.approve('W-1');
  const dateTimeIssued = '2026-03-01T11:40:00Z';
  const typed = { dateTimeIssued, document: JSON.stringify({ ...document, dateTimeIssued }) };
  world.portal.sent.all.push(sentDocument('W-1', { ...typed, status: 'Valid', buyer: name }));
  await runCycle('manual');
  expect([entered(), queue.item('W-1')!.status]).toEqual([['W-1', 'A-1', 'A-2'], status]);
});

test('one that was cancelled on the portal itself is told as cancelled', async () => {
  await runCycle('manual');
  const uuid = queue.item('A-1')!.uuid;
  await tellWithdrawn([ledgerDocument({ uuid, status: 'cancelled' })]);
  expect(statuses()).toEqual(['cancelled', 'valid']);
});

test('one that was cancelled there after it had left the queue is back in it', async () => {
  await runCycle('manual');
  const { uuid } = queue.item('A-1')!;
  await leaveQueue(queue);
  expect(queue.item('A-1')).toBeUndefined();
  const number = { internalId: 'A-1', status: 'cancelled' };
  await tellWithdrawn([ledgerDocument({ ...number, uuid: 'ANOTHER' })]);
  expect(queue.item('A-1')).toBeUndefined();
  await tellWithdrawn([ledgerDocument({ ...number, uuid })]);
  expect(queue.item('A-1')).toMatchObject({ status: 'cancelled' });
});

test('a login that ends at the submission gives the invoices back, and they go once', async () => {
  const restore = world.portal.gateway.override(SUBMIT, { status: 403 });
  await runCycle('manual');
  expect(await getRun()).toMatchObject({ phase: 'waiting_login', held: [] });
  expect(statuses()).toEqual(['approved', 'approved']);
  restore();
  await runCycle('tick');
  expect(entered()).toEqual(['A-1', 'A-2']);
  expect(statuses()).toEqual(['valid', 'valid']);
});

test('an invoice whose signature could not be kept is signed anew', async () => {
  const restore = world.portal.gateway.override(SUBMIT, { status: 403 });
  await runCycle('manual');
  restore();
  const table = world.platform.storage.local.records[KEY_DIGESTS] as DigestTable;
  for (const entry of Object.values(table)) delete entry.cms;
  await runCycle('manual');
  expect([await getRun(), entered()]).toMatchObject([{ phase: 'error', code: 'DUPLICATE' }, []]);
  await runCycle('manual');
  expect(entered()).toEqual(['A-1', 'A-2']);
});

test('a lost answer is settled from the list of the portal alone', async () => {
  world.portal.sent.lagMs = 10 * 60_000;
  const restore = world.portal.gateway.override(SUBMIT, (_request, own) => {
    own();
    return { status: 504 };
  });
  await runCycle('manual');
  restore();
  expect(statuses()).toEqual(['posting', 'posting']);
  vi.setSystemTime(Date.now() + 5 * 60_000);
  await runCycle('manual');
  expect(statuses()).toEqual(['posting', 'posting']);
  vi.setSystemTime(Date.now() + 6 * 60_000);
  await runCycle('manual');
  expect(entered()).toEqual(['A-1', 'A-2']);
  expect(statuses()).toEqual(['valid', 'valid']);
});

test('a second device learns that the first has entered its invoices', async () => {
  const { local } = world.platform.storage;
  const second = structuredClone(local.records);
  await runCycle('manual');
  local.records = second;
  await queue.reload();
  expect(statuses()).toEqual(['approved', 'approved']);
  await runCycle('manual');
  expect(entered()).toEqual(['A-1', 'A-2']);
  expect(statuses()).toEqual(['valid', 'valid']);
});

test.each([
  ['before', 'rejected'],
  ['after', 'invalid'],
])('a second device that looks %s the verdict can approve an invalid invoice anew', async (when, status) => {
  const { local } = world.platform.storage;
  const second = structuredClone(local.records);
  world.portal.sent.verdict = when === 'before' ? 'Submitted' : 'Invalid';
  await runCycle('manual');
  local.records = second;
  await queue.reload();
  if (when === 'before') await runCycle('manual');
  for (const document of world.portal.sent.all) document.status = 'Invalid';
  await runCycle('manual');
  expect(statuses()).toEqual([status, status]);
  world.portal.sent.verdict = 'Valid';
  expect(await queue.approve('A-2')).toMatchObject({ ok: true });
  await runCycle('manual');
  expect(statuses()).toEqual([status, 'valid']);
  expect(entered()).toEqual(['A-1', 'A-2', 'A-2']);
});

test.each(['Rejected', 'Cancelled'] as const)(
  'an invoice that is %s on the portal is cancelled on both devices, and goes no second time',
  async (status) => {
    const { local } = world.platform.storage;
    const second = structuredClone(local.records);
    world.portal.sent.verdict = 'Submitted';
    await runCycle('manual');
    for (const document of world.portal.sent.all) document.status = status;
    await runCycle('manual');
    expect(statuses()).toEqual(['cancelled', 'cancelled']);
    local.records = second;
    await queue.reload();
    await runCycle('manual');
    expect(statuses()).toEqual(['cancelled', 'cancelled']);
    expect(await queue.approve('A-1')).toEqual({ ok: false, error: 'INVALID_STATE' });
    expect(entered()).toEqual(['A-1', 'A-2']);
  },
);

test("another account that is linked during a run hears nothing of this one's invoices", async () => {
  const { records } = world.platform.storage.local;
  const account = { linked: true, email: '', checked_at: 1, company_id: queue.company.id };
  records[KEY_ACCOUNT] = account;
  let asked = 0;
  const restore = world.portal.gateway.override(SUBMIT, (_request, own) => {
    records[KEY_ACCOUNT] = { ...account, company_id: 'other' };
    asked = world.account.state.requests.length;
    return own();
  });
  await runCycle('manual');
  restore();
  expect([entered(), statuses()]).toEqual([
    ['A-1', 'A-2'],
    ['posting', 'posting'],
  ]);
  expect(world.account.state.requests).toHaveLength(asked);
  records[KEY_ACCOUNT] = account;
  await runCycle('manual');
  expect([entered(), statuses()]).toEqual([
    ['A-1', 'A-2'],
    ['valid', 'valid'],
  ]);
});

test("an invoice of another company with the same id doesn't take over an unreported entry", async () => {
  world.step = async (name, effect) => {
    const isReport = name.endsWith('/state.php') && entered().length > 0;
    if (isReport) throw new TypeError('Failed to fetch');
    return effect();
  };
  await runCycle('manual');
  expect([entered(), statuses()]).toEqual([
    ['A-1', 'A-2'],
    ['posting', 'posting'],
  ]);
  world.step = (_name, effect) => effect();
  const other = ensureLocalAdapterForAccount({ linked: true, email: '', checked_at: 1, company_id: 'other' });
  await other.put({ id: 'A-1', internal_id: 'A-1', doc_kind: 'invoice', document: shopDocument('A-1') });
  await other.approve('A-1');
  world.portal.login!.taxRin = '204815733';
  world.token = { ...world.token, stdout: JSON.stringify({ certificate: 'present', tax_id: '204815733' }) };
  await runCycle('manual');
  expect(other.items()).toMatchObject([{ status: 'approved', uuid: '' }]);
});

test.each([
  ['Valid', 'valid', 15],
  ['Invalid', 'invalid', 0],
] as const)(
  'what two devices approve anew is entered once, and both learn that it is %s',
  async (verdict, status, lag) => {
    const { local } = world.platform.storage;
    const { sent } = world.portal;
    sent.verdict = 'Invalid';
    await runCycle('manual');
    const second = structuredClone(local.records);
    Object.assign(sent, { verdict, lagMs: lag * 60_000 });
    for (const records of [local.records, second]) {
      local.records = records;
      await queue.reload();
      expect(await queue.approve('A-2')).toMatchObject({ ok: true });
      await runCycle('manual');
    }
    vi.setSystemTime(Date.now() + 31 * 60_000);
    await runCycle('manual');
    expect(entered()).toEqual(['A-1', 'A-2', 'A-2']);
    expect(statuses()).toEqual(['rejected', status]);
  },
);

test('an old invalid copy tells nothing of an invoice while the account server is out of reach', async () => {
  world.portal.sent.all.push(sentDocument('A-1', { status: 'Invalid' }));
  world.step = async (name, effect) => {
    if (name.endsWith('/state.php')) throw new TypeError('Failed to fetch');
    return effect();
  };
  await runCycle('manual');
  expect(statuses()).toEqual(['approved', 'approved']);
  world.step = (_name, effect) => effect();
  await runCycle('manual');
  expect(statuses()).toEqual(['valid', 'valid']);
});

test.each([true, false])('what the owner says of lost invoices counts: on the portal %s', async (arrived) => {
  world.portal.sent.lagMs = Number.POSITIVE_INFINITY;
  const restore = world.portal.gateway.override(SUBMIT, (_request, own) => {
    if (arrived) own();
    return { status: 504 };
  });
  await runCycle('manual');
  restore();
  vi.setSystemTime(Date.now() + 31 * 60_000);
  await runCycle('manual');
  expect(statuses()).toEqual(['attention', 'attention']);
  world.portal.sent.lagMs = 0;
  // By now the list can't lag any more.
  vi.setSystemTime(Date.now() + 120 * 60_000);
  world.portal.login = newLogin();
  for (const { id } of queue.items()) {
    expect(await settleAttention({ id, found: arrived })).toEqual({ ok: true });
    await vi.waitFor(() => expect(isRunBusy()).toBe(false));
  }
  await runCycle('manual');
  expect(statuses()).toEqual(['valid', 'valid']);
  expect(entered()).toEqual(['A-1', 'A-2']);
});

test.each([true, false])(
  "what the owner doesn't find goes again only once the portal's list can be believed: on the portal %s",
  async (arrived) => {
    const MINUTE = 60_000;
    const { sent } = world.portal;
    sent.lagMs = 45 * MINUTE;
    const restore = world.portal.gateway.override(SUBMIT, (_request, own) => {
      if (arrived) own();
      return { status: 504 };
    });
    await runCycle('manual');
    restore();
    vi.setSystemTime(Date.now() + 31 * MINUTE);
    await runCycle('manual');
    for (const { id } of queue.items()) {
      expect(await settleAttention({ id, found: false })).toEqual({ ok: true });
      await vi.waitFor(() => expect(isRunBusy()).toBe(false));
    }
    expect([sent.all.length, statuses()]).toEqual([arrived ? 2 : 0, ['attention', 'attention']]);
    // Something newer is listed by now.
    vi.setSystemTime(Date.now() + 15 * MINUTE);
    sent.all.push(sentDocument('B-1', { submittedAt: Date.now() - 45 * MINUTE }));
    await runCycle('manual');
    expect(entered()).toHaveLength(3);
    expect(new Set(entered())).toEqual(new Set(['A-1', 'A-2', 'B-1']));
  },
);

test('an invoice that the portal found invalid goes again after a new approval', async () => {
  world.portal.sent.verdict = 'Invalid';
  await runCycle('manual');
  expect(statuses()).not.toContain('submitted');
  world.portal.sent.verdict = 'Valid';
  expect(await queue.approve('A-2')).toMatchObject({ ok: true });
  await runCycle('manual');
  expect(entered()).toEqual(['A-1', 'A-2', 'A-2']);
  expect(statuses()[1]).toBe('valid');
});

/** The invoices' numbers are hidden from the server: the first that it is asked about is the first invoice. */
const atFence = (op: string, change: (fence: { token: string; device: string }) => void) => {
  const { state } = world.account;
  world.step = async (name, effect) => {
    const { length } = state.requests;
    const answer = await effect();
    const request = state.requests[length];
    if (!name.endsWith('/state.php') || request?.op !== op) return answer;
    world.step = (_name, next) => next();
    change(state.fences.get(String(request.doc_key))!);
    return answer;
  };
};

test('a lost answer to the announcement of an invoice costs nothing', async () => {
  atFence('doc_posting', () => {
    throw new Error('The answer is lost.');
  });
  await runCycle('manual');
  expect([await getRun(), entered()]).toMatchObject([{ phase: 'error', code: 'SERVER_UNREACHABLE' }, []]);
  await runCycle('manual');
  expect(entered()).toHaveLength(2);
  expect(statuses()).toEqual(['valid', 'valid']);
});

test('an invoice that another device has taken over holds up no other', async () => {
  atFence('doc_claim', (fence) => Object.assign(fence, { token: 'theirs', device: 'another' }));
  await runCycle('manual');
  expect([await getRun(), entered()]).toMatchObject([{ phase: 'error', code: 'CLAIM_TOKEN_INVALID' }, []]);
  await runCycle('manual');
  expect(entered()).toEqual(['A-2']);
  expect(statuses()).toEqual(['signing', 'valid']);
});

async function approveReceipt() {
  await queue.put({ id: 'R-1', internal_id: 'R-1', doc_kind: 'receipt', document: shopDocument('R-1') });
  await queue.approve('R-1');
}

test.each(['approve', 'feed'] as const)(
  'a receipt without a point-of-sale device holds up no later invoice: %s',
  async (trigger) => {
    await runCycle('manual');
    await approveReceipt();
    await runCycle('approve');
    expect(await getRun()).toMatchObject({ phase: 'blocked', code: 'POS_NOT_CONFIGURED' });
    await queue.put({ id: 'A-3', internal_id: 'A-3', doc_kind: 'invoice', document: shopDocument('A-3') });
    await queue.approve('A-3');
    await runCycle(trigger);
    expect(entered()).toEqual(['A-1', 'A-2', 'A-3']);
  },
);

test('receipts that the portal refuses hold up no invoice, and the owner learns of them', async () => {
  world.platform.storage.local.records[KEY_LOCAL_SETTINGS] = { pos: { device_serial: 'POS-7' } };
  await approveReceipt();
  world.portal.gateway.override(/receiptbulksubmissions$/, { status: 403 });
  await runCycle('manual');
  expect(statuses()).toEqual(['valid', 'valid', 'approved']);
  expect(await getRun()).toMatchObject({
    phase: 'error',
    code: 'RECEIPT_SUBMIT_FAILED',
    text: expect.stringContaining('403'),
  });
});
