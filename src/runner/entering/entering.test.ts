import { beforeEach, expect, test, vi } from 'vitest';
import { fakeRunWorld, type RunWorld } from '../../../tests/fakes/run';
import type { QueuedInvoice } from '../../../tests/world/account-server/invoice-queue';
import type { Answer } from '../../../tests/world/system';
import { type SentDocument, sentDocument } from '../../../tests/world/tax-portal/gateway/sent-documents';
import { newLogin } from '../../../tests/world/tax-portal/login';
import { KEY_TOKEN } from '../../core/account/account-record';
import { qDecide } from '../../queue/decide';
import { linkWithEmptyQueue } from '../../queue/new-account';
import { KEY_Q_ITEMS } from '../../queue/records';
import { qSync } from '../../queue/sync';
import { queueTable } from '../../queue/table';
import { usePlatform } from '../../shared/platform';
import { KEY_RUN, KEY_SUBMITTED, type SubmittedRecord } from '../../submissions/records';
import { getRun } from '../../submissions/run-record';
import { runCycle } from '../cycle/cycle';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

let world: RunWorld;

beforeEach(() => {
  world = fakeRunWorld();
  world.portal.sent.verdict = 'Valid';
  usePlatform(world.platform);
  for (let count = 0; count < 3; count++) world.queue.add({ status: 'approved' });
});

const statuses = () => world.queue.items.map(({ status }) => status);
const reasons = () => world.queue.items.map(({ error_text }) => error_text ?? '');
const records = () =>
  Object.values(
    (world.platform.storage.local.records[KEY_SUBMITTED] ?? {}) as Record<string, SubmittedRecord>,
  );
/** The numbers that the extension put on the portal. */
const entered = () =>
  world.portal.sent.all.filter(({ signature }) => signature).map(({ internalId }) => internalId);

const SIGNABLE = /getsignabledata$/;
const SUBMIT = /documentsubmissions\/ui$/;

/** The portal's own answer with its body changed. */
function changed<Body>({ body, ...answer }: Answer, change: (body: Body) => void): Answer {
  const copy = structuredClone(body) as Body;
  change(copy);
  return { ...answer, body: copy };
}

test('a run stays with its account when another one is linked meanwhile', async () => {
  for (let count = 0; count < 9; count++) world.queue.add({ status: 'approved' });
  world.portal.gateway.override(SUBMIT, async (_request, own) => {
    await linkWithEmptyQueue({ [KEY_TOKEN]: 'another account' });
    return own();
  });
  await runCycle('manual');
  expect(statuses()).toEqual([...Array(10).fill('submitted'), 'approved', 'approved']);
  expect(records().every(({ reported }) => reported)).toBe(true);
  for (const shown of [KEY_Q_ITEMS, KEY_RUN])
    expect(world.platform.storage.local.records).not.toHaveProperty(shown);
});

test('an invoice of which the portal changed an amount is refused, and the others go', async () => {
  world.portal.gateway.override(SIGNABLE, (request, own) => {
    const { documents } = request.json as { documents: string[] };
    documents[1] = documents[1]!.replace(/"totalAmount":[\d.]+/, '"totalAmount":1');
    return own();
  });
  await runCycle('manual');
  expect(entered()).toEqual(['INV-0001', 'INV-0003']);
  expect(statuses()).toEqual(['valid', 'failed', 'valid']);
  expect(reasons()[1]).toBe('VERIFY_FAILED: SIGNED_DOC_MISMATCH');
});

test('an invoice that was queued with its buyer’s country alone is signed with a whole address', async () => {
  const receiver = { type: 'P', id: '00201012345678', name: 'منى', address: { country: 'EG' } };
  Object.assign(world.queue.items[0]!.document!, { receiver });
  const signed: string[] = [];
  world.portal.gateway.override(SIGNABLE, (request, own) => {
    signed.push(...(request.json as { documents: string[] }).documents);
    return own();
  });
  await runCycle('manual');
  expect(JSON.parse(signed[0]!).receiver).toEqual({
    ...{ type: 'P', id: '', name: 'منى' },
    address: {
      ...{ country: 'EG', governate: 'القاهرة', regionCity: 'القاهرة - مصر', street: 'القاهرة - مصر' },
      buildingNumber: '1',
    },
  });
  expect(statuses()).toEqual(['valid', 'valid', 'valid']);
});

test('signing data of an invoice that nobody approved stops the run before anything is signed', async () => {
  world.portal.gateway.override(SIGNABLE, (request, own) => {
    const { documents } = request.json as { documents: string[] };
    documents[1] = documents[1]!.replace('INV-0002', 'INV-9999');
    return own();
  });
  await runCycle('manual');
  expect(await getRun()).toMatchObject({ phase: 'blocked', code: 'VERIFY_FAILED' });
  expect(statuses()).toEqual(['failed', 'failed', 'failed']);
  expect(world.platform.native.requests.filter((request) => 'digests' in (request as object))).toEqual([]);
});

test('an invoice with the number of another stops only itself, now and later', async () => {
  const [first, second, third] = world.queue.items;
  const rename = (item: typeof first, number: string) => {
    item!.internal_id = number;
    (item!.document as { internalID: string }).internalID = number;
  };
  for (const item of [first, third]) rename(item, 'A"1\\');
  second!.internal_id = 'not the one in its document';
  const later = world.queue.add({ status: 'queued_review' });
  rename(later, 'A"1\\');
  await runCycle('manual');
  later.status = 'approved';
  await runCycle('manual');
  expect(entered()).toEqual(['A"1\\']);
  expect(statuses()).toEqual(['valid', 'failed', 'failed', 'failed']);
  expect(reasons().map((reason) => String(reason).split(':')[0])).toEqual([
    '',
    'VERIFY_FAILED',
    'NUMBER_TAKEN',
    'NUMBER_TAKEN',
  ]);
});

test.each([
  "a run's record",
  "an older version's record",
  'the record of a listed copy',
  "the portal's list alone",
])("January's rent is not taken for December's of the same number, known from %s", async (known) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { queue, platform, portal } = world;
  const [{ document }] = queue.items.splice(0) as [QueuedInvoice];
  const issue = async (dateTimeIssued: string) => {
    vi.setSystemTime(Date.parse(dateTimeIssued));
    portal.login = newLogin();
    const rent = { ...document, internalID: '1', dateTimeIssued };
    // Server and device remember an account's newest invoices alone.
    queue.items = [queue.add({ status: 'approved', internal_id: '1', document: rent })];
    delete platform.storage.local.records[KEY_Q_ITEMS];
    await runCycle('manual');
  };
  await issue('2026-12-10T10:00:00Z');
  const { records } = platform.storage.local;
  if (known.startsWith('the')) delete records[KEY_SUBMITTED];
  if (known.startsWith('an older'))
    delete (records[KEY_SUBMITTED] as Record<string, SubmittedRecord>)['1']!.likeness!.issuedAt;
  if (known.includes('copy')) {
    Object.assign(queue.items[0]!, { status: 'approved', eta_uuid: '' });
    await runCycle('manual');
  }
  await issue('2027-01-02T10:00:00Z');
  vi.useRealTimers();
  expect([entered(), statuses()]).toEqual([['1'], ['failed']]);
  expect(reasons()[0]).toMatch(/^NUMBER_TAKEN/);
});

test('an invoice goes once its date has come, and opens no portal before', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const soon = new Date(Date.now() + 90 * 60_000).toISOString();
  for (const item of world.queue.items) Object.assign(item, { issued_at: soon });
  await runCycle('manual');
  expect([entered(), world.queue.calls.some(({ operation }) => operation === 'claim')]).toEqual([[], false]);
  vi.setSystemTime(Date.now() + 91 * 60_000);
  world.portal.login = newLogin();
  await runCycle('manual');
  vi.useRealTimers();
  expect(statuses()).toEqual(['valid', 'valid', 'valid']);
});

test('one faulty document does not hold up its batch', async () => {
  world.portal.gateway.override(SIGNABLE, ({ text }) =>
    text.includes('INV-0002') ? { status: 422, body: { error: 'BUYER' } } : undefined,
  );
  await runCycle('manual');
  expect(entered()).toEqual(['INV-0001', 'INV-0003']);
  expect(reasons()[1]).toBe('PORTAL_VALIDATION: {"error":"BUYER"}');
});

test.each([
  ['an error', { status: 500 }],
  ['a page', { body: '<html>Request Rejected</html>' }],
])(
  'while the portal answers %s for one invoice, the others go, and it is tried again',
  async (_how, answer) => {
    vi.useFakeTimers({ toFake: ['Date'] });
    const { gateway } = world.portal;
    const restore = gateway.override(SIGNABLE, ({ text }) =>
      text.includes('INV-0001') ? answer : undefined,
    );
    const others = world.queue.items.splice(1);
    await runCycle('manual');
    // Alone it looks like an outage, and its claim is kept for the next run.
    expect(await getRun()).toMatchObject({ phase: 'error', code: 'PORTAL_ERROR' });
    world.queue.items.push(...others);
    await runCycle('manual');
    expect([entered(), statuses()]).toEqual([
      ['INV-0002', 'INV-0003'],
      ['signing', 'valid', 'valid'],
    ]);
    const { records: stored } = world.platform.storage.local;
    const row = queueTable(stored, 'all').rows.at(-1)!;
    expect([row.label.key, row.reasons[0]!.text]).toEqual([
      'approved',
      expect.stringContaining('هنجرّبها تاني'),
    ]);
    restore();
    vi.setSystemTime(Date.now() + 61 * 60_000);
    world.portal.login = newLogin();
    await runCycle('manual');
    vi.useRealTimers();
    expect(statuses()).toEqual(['valid', 'valid', 'valid']);
  },
);

test.each<[string, Partial<SentDocument>, boolean]>([
  ["a supplier's invoice", { issuerId: '204815733', status: 'Valid' }, true],
  ['an invalid copy', { status: 'Invalid' }, true],
  ['a live copy', { status: 'Valid' }, false],
])('%s of the same number on the portal: entered anew %s', async (_name, copy, isEntered) => {
  world.portal.sent.all = [sentDocument('INV-0002', copy), sentDocument('INV-00025')];
  await runCycle('manual');
  expect(entered().includes('INV-0002')).toBe(isEntered);
  expect(statuses()).toEqual(['valid', 'valid', 'valid']);
});

test("a draft's number is refused, and another company's record is none of ours", async () => {
  world.portal.sent.drafts = [{ internalId: 'INV-0002' }];
  const other: SubmittedRecord = { state: 'submitted', at: 1, uuid: 'U', rin: '204815733', final: 'valid' };
  world.platform.storage.local.records[KEY_SUBMITTED] = { 'INV-0001': other };
  await runCycle('manual');
  expect(entered()).toEqual(['INV-0001', 'INV-0003']);
  expect(reasons()[1]).toContain('DRAFT_EXISTS_IN_PORTAL');
  expect(records()).toContainEqual(other);
});

test('a login that ends at the submission costs nothing: after the next one the same invoices go, once', async () => {
  const restore = world.portal.gateway.override(SUBMIT, { status: 401 });
  await runCycle('manual');
  expect(await getRun()).toMatchObject({ phase: 'waiting_login', held: [{}, {}, {}] });
  expect(records()).toEqual([]);
  restore();
  world.portal.login = newLogin();
  await runCycle('tick');
  expect(entered()).toEqual(['INV-0001', 'INV-0002', 'INV-0003']);
  expect(world.queue.calls.filter(({ operation }) => operation === 'claim')).toHaveLength(4);
});

test('each document of a submission takes the way that the portal names for it', async () => {
  world.portal.gateway.override(SUBMIT, (_request, own) =>
    changed<{ acceptedDocuments: object[]; rejectedDocuments: object[] }>(own(), (body) => {
      body.acceptedDocuments.length = 1;
      body.rejectedDocuments = [{ internalId: 'INV-0002', error: { message: 'No' } }];
    }),
  );
  world.portal.sent.lagMs = 60_000;
  await runCycle('manual');
  expect(statuses()).toEqual(['submitted', 'failed', 'signing']);
  expect(reasons()[1]).toBe('PORTAL_REJECTED: {"message":"No"}');
  expect(records().map(({ state }) => state)).toEqual(['submitted', 'unknown']);
});

test.each([
  [{ error: { details: ['Total is wrong'] } }, ['failed', 'failed', 'failed'], 0],
  // It may speak of the very documents that it has just taken.
  [{ errors: ['Document already exists'] }, ['signing', 'signing', 'signing'], 3],
])('a refused submission %j leaves %j', async (body, left, kept) => {
  world.portal.gateway.override(SUBMIT, { status: 422, body });
  await runCycle('manual');
  expect(statuses()).toEqual(left);
  expect(records()).toHaveLength(kept);
});

test('an invoice that the portal found invalid is signed anew once the owner approves it again', async () => {
  world.portal.sent.verdict = 'Invalid';
  await runCycle('manual');
  expect(statuses()).toEqual(['invalid', 'invalid', 'invalid']);
  world.portal.sent.verdict = 'Valid';
  world.queue.items[0]!.status = 'approved';
  await runCycle('manual');
  expect(statuses()).toEqual(['valid', 'invalid', 'invalid']);
  const signed = world.platform.native.requests.flatMap(
    (request) => (request as { digests?: [] }).digests ?? [],
  );
  expect([signed.length, new Set(signed).size]).toEqual([4, 3]);
});

test.each([
  ['listed at the start', true, ''],
  ['listed later', false, ''],
  ['listed after a wait for the token', false, 'TOKEN_NOT_READY'],
])(
  'an older invalid copy, %s, says nothing of an attempt whose answer is lost',
  async (_name, isListed, signError) => {
    const { sent, gateway } = world.portal;
    world.queue.items.length = 1;
    const [item] = world.queue.items;
    sent.verdict = 'Invalid';
    await runCycle('manual');
    const [older] = sent.all;
    sent.verdict = 'Valid';
    sent.lagMs = 60_000;
    if (isListed) older!.submittedAt = 0;
    item!.status = 'approved';
    if (signError) {
      world.signError = signError;
      await runCycle('manual');
      expect(await getRun()).toMatchObject({ phase: 'waiting_token' });
      world.signError = '';
    }
    const restore = gateway.override(SUBMIT, (_request, own) => {
      own();
      return { status: 504 };
    });
    await runCycle('manual');
    restore();
    older!.submittedAt = 0;
    await runCycle('manual');
    expect(records()).toMatchObject([{ state: 'unknown' }]);
    sent.lagMs = 0;
    await runCycle('manual');
    expect([item!.status, sent.all.length]).toEqual(['valid', 2]);
  },
);

test.each([
  [{ status: 504 }, 0],
  [{ status: 504 }, 12],
  // It blocks the run until the owner presses its button.
  [{ body: {} }, 0],
])(
  'invoices that got only %j go to no second device, the first clock %i minutes slow',
  async (unclear, slow) => {
    vi.useFakeTimers({ toFake: ['Date'] });
    const { sent, gateway } = world.portal;
    const { local } = world.platform.storage;
    // No invoice of the future on either clock.
    const start = Date.now() + 30 * 60_000;
    const setClock = (minutes: number, behind: number) => {
      vi.setSystemTime(start + (minutes - behind) * 60_000);
      world.queue.clockAheadMs = behind * 60_000;
    };
    setClock(0, slow);
    let other = structuredClone(local.records);
    sent.lagMs = 60 * 60_000;
    const restore = gateway.override(SUBMIT, (_request, own) => {
      own();
      return unclear;
    });
    await runCycle('manual');
    restore();
    for (let minutes = 5; minutes < 30; minutes += 5)
      for (const behind of [slow, 0]) {
        setClock(minutes, behind);
        await qSync();
        await runCycle('feed');
        [local.records, other] = [other, local.records];
      }
    sent.lagMs = 0;
    await runCycle('manual');
    vi.useRealTimers();
    expect([entered(), statuses()]).toEqual([
      ['INV-0001', 'INV-0002', 'INV-0003'],
      ['valid', 'valid', 'valid'],
    ]);
  },
);

test('a document that the portal holds twice stops the run only once the others are told of', async () => {
  const [first] = world.queue.items;
  world.queue.intercept = (operation, { id, uuid }) => {
    if (operation !== 'result' || id !== first!.id) return undefined;
    const twice = { ok: false, error: 'PORTAL_DUPLICATE', existing_uuid: 'X', duplicate_uuid: uuid };
    return { status: 409, body: twice };
  };
  world.portal.gateway.override(SUBMIT, (_request, own) =>
    changed<{ acceptedDocuments: object[]; rejectedDocuments: object[] }>(own(), (body) => {
      body.acceptedDocuments.length = 2;
      body.rejectedDocuments = [{ internalId: 'INV-0003', error: 'No' }];
    }),
  );
  await runCycle('manual');
  expect(await getRun()).toMatchObject({ phase: 'blocked', code: 'PORTAL_DUPLICATE' });
  expect(statuses()).toEqual(['signing', 'submitted', 'failed']);
});

test('refused claims hold up nobody, and the owner learns of those that he can mend', async () => {
  for (let count = 0; count < 9; count++) world.queue.add({ status: 'approved' });
  const refused = world.queue.items.slice(0, 10).map(({ id }) => id);
  world.queue.intercept = (operation, { ids, claim_token }) => {
    if (operation !== 'claim' || claim_token || !(ids as string[]).includes(refused[0]!)) return undefined;
    const skipped = refused.map((id, index) => ({ id, error: index ? 'LEASED' : 'LEGACY_READY_FOR_SIGN' }));
    return { body: { ok: true, claimed: [], skipped } };
  };
  await runCycle('manual');
  expect(entered()).toEqual(['INV-0011', 'INV-0012']);
  const { text } = await getRun();
  expect(text).toContain('تم تخطي: INV-0001: الفاتورة دي من إصدار قديم');
  expect(Object.keys(world.platform.notifications.shown)).toEqual([`qv-skip-${refused[0]}`]);
});

test('an invoice that the owner had to approve again goes at once', async () => {
  const [first] = world.queue.items;
  world.queue.intercept = (operation, { ids }) => {
    if (operation !== 'claim' || !(ids as string[]).includes(first!.id)) return undefined;
    return { body: { ok: true, claimed: [], skipped: [{ id: first!.id, error: 'LEGACY_READY_FOR_SIGN' }] } };
  };
  await runCycle('manual');
  expect(first!.status).toBe('approved');
  world.queue.intercept = () => undefined;
  await qDecide('approve', [first!.id]);
  await runCycle('approve');
  expect(first!.status).toBe('valid');
});

test('a company that is not linked to the account blocks the run', async () => {
  world.queue.companies = [];
  await runCycle('manual');
  expect(await getRun()).toMatchObject({ phase: 'blocked', code: 'ISSUER_NOT_BOUND' });
});
