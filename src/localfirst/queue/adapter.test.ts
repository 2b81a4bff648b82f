import 'fake-indexeddb/auto';
import { createDecipheriv, hkdfSync } from 'node:crypto';
import { IDBFactory } from 'fake-indexeddb';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeCompanyState } from '../../../tests/fakes/company-state';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { shopDocument } from '../../../tests/fakes/shop-document';
import type { Company } from '../../company/company';
import { KEY_TOKEN } from '../../core/account/account-record';
import { equationProblems } from '../../documents/checks/equation-problems';
import { useDeviceQueue } from '../../queue/chosen-queue';
import type { ClaimedInvoice } from '../../queue/invoice-queue';
import { tableOf } from '../../queue/records';
import { usePlatform } from '../../shared/platform';
import { ensureLocalCompanyCdk } from '../company-key/company-key';
import { corrected } from '../invoice/edit-invoice';
import { buildLocalQueueAdapter, type LocalQueueAdapter } from './adapter';
import { claimedInvoice } from './claims';
import { deviceQueue } from './device-queue';
import { fencesOf } from './fences';
import { takeIn } from './intake';
import { LOCAL_QUEUE_KEYS, type LocalQueueItem, storedItem } from './records';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

const DELTA: Company = { id: '12', formerId: 'owner@delta.example' };
const NILE: Company = { id: '13', formerId: 'owner@nile.example' };

let platform: FakePlatform;
let state: ReturnType<typeof fakeCompanyState>;
let queue: LocalQueueAdapter;

beforeEach(() => {
  globalThis.indexedDB = new IDBFactory();
  platform = fakePlatform();
  usePlatform(platform);
  platform.storage.local.records = { [KEY_TOKEN]: 'token' };
  state = fakeCompanyState();
  queue = installed(DELTA);
});
afterEach(() => void vi.useRealTimers());

/** A new adapter, as the worker's next start makes it. */
function installed(company: Company): LocalQueueAdapter {
  const adapter = buildLocalQueueAdapter(company);
  useDeviceQueue(deviceQueue(adapter));
  return adapter;
}

/** The records of a long queue together. */
const stored = (): Record<string, LocalQueueItem | undefined> =>
  Object.assign({}, ...LOCAL_QUEUE_KEYS.map((key) => platform.storage.local.records[key]));
const rows = () => tableOf(platform.storage.local.records);

/** An order as a shop's connector hands it over. */
function order(number: string, changes: object = {}) {
  return {
    id: `woo:shop:${number}`,
    internal_id: number,
    source: 'woo',
    doc_kind: 'invoice',
    document: shopDocument(number),
    ...changes,
  };
}

const orders = (count: number) => Array.from({ length: count }, (_, index) => order(`INV-${index}`));

async function approved(...numbers: string[]) {
  for (const number of numbers) {
    await queue.put(order(number));
    expect(await queue.approve(`woo:shop:${number}`)).toMatchObject({ ok: true });
  }
}

const NONE = { claimed: [], skipped: [] };

test('the invoices of a long file are not compared each with all others', async () => {
  const here = new Map<string, LocalQueueItem>();
  const passes = vi.spyOn(here, 'values');
  expect(await takeIn(here, orders(50), DELTA)).toHaveLength(50);
  expect(passes.mock.calls.length).toBeLessThan(5);
});

async function claimed(number: string): Promise<ClaimedInvoice> {
  await approved(number);
  return (await queue.claimBatch()).claimed[0]!;
}

test('a credit note waits for its invoice, and names it to the portal by the id that it got there', async () => {
  await approved('INV-1');
  const document = { ...shopDocument('R-1'), documentType: 'c', references: ['INV-1'] };
  await queue.put(order('R-1', { document }));
  await queue.approve('woo:shop:R-1');
  const [claim, ...others] = (await queue.claimBatch()).claimed;
  expect([claim?.internal_id, others]).toEqual(['INV-1', []]);
  const submitted = { internal_id: 'INV-1', uuid: 'U'.repeat(26) };
  await queue.posting({ id: claim!.id });
  await queue.reportSubmitted({ ...submitted, item_id: claim!.id } as never, 'INV-1');
  expect((await queue.claimBatch()).claimed).toEqual([]);
  await queue.setPortalStatus(claim!.id, 'valid', submitted);
  const [note] = (await queue.claimBatch()).claimed;
  expect(note).toMatchObject({ internal_id: 'R-1', document: { references: [submitted.uuid] } });
  // Also after a wait for the PIN.
  expect(await deviceQueue(queue).renew(note!)).toEqual(note);
});

test.each([
  ['his name', { buyer_name: 'Mona Ali' }],
  ["his company's number", { buyer_type: 'B', buyer_id: '987654321', buyer_name: 'Delta' }],
])(
  'a credit note names the buyer as its invoice does, once the owner has corrected %s there',
  async (_what, patch) => {
    const refund = { ...shopDocument('R'), documentType: 'c', references: ['A'] };
    await queue.put(order('A'));
    await queue.put(order('R', { document: refund }));
    await queue.updateItem('woo:shop:A', (item) => corrected(item, patch));
    // Another system's invoice of the same number is none of its.
    await queue.put({ ...order('A'), id: 'woo:other shop:A' });
    const buyerOf = (id: string) => queue.item(id)!.document!.receiver;
    expect(buyerOf('woo:shop:R')).toEqual(buyerOf('woo:shop:A'));
    expect(buyerOf('woo:shop:R')).toMatchObject({ name: patch.buyer_name });
    expect(queue.item('woo:shop:R')!.problems).toEqual([]);
  },
);

test('a refund is never declared as a sale, whoever delivers or wants it as a receipt', async () => {
  const refund = { ...shopDocument('R'), documentType: 'c', references: ['A'] };
  await queue.put(order('R', { doc_kind: 'receipt', document: refund }));
  expect(queue.items()).toMatchObject([{ problems: ['NOTE_AS_RECEIPT'] }]);
  const edit = (doc_kind: string) =>
    queue.updateItem('woo:shop:R', (item) => corrected(item, { doc_kind, buyer_name: doc_kind }));
  await edit('receipt');
  expect(queue.items()).toMatchObject([{ doc_kind: 'invoice', problems: [] }]);
  expect(await queue.approve('woo:shop:R')).toMatchObject({ ok: true });
});

test('a credit note on a sale that is a receipt is held', async () => {
  await queue.put(order('A', { doc_kind: 'receipt' }));
  const refund = { ...shopDocument('R'), documentType: 'c', references: ['A'] };
  await queue.put(order('R', { document: refund }));
  expect(queue.item('woo:shop:R')).toMatchObject({ problems: ['REFERENCE_IS_RECEIPT'] });
});

test('an order is kept as a complete document of the tax authority, and shows in the table', async () => {
  expect(await queue.put(order('INV-1'))).toMatchObject({ ok: true, problems: [] });
  const { document } = stored()['woo:shop:INV-1']!;
  expect(equationProblems(document)).toEqual([]);
  expect(document).toMatchObject({
    internalID: 'INV-1',
    dateTimeIssued: '2026-03-01T10:20:30Z',
    taxTotals: [{ taxType: 'T1', amount: 14 }],
    totalAmount: 113.99999,
  });
  expect(document).not.toHaveProperty('issuer');
  expect(document).not.toHaveProperty('taxpayerActivityCode');
  expect(rows()['woo:shop:INV-1']).toMatchObject({
    status: 'queued_review',
    total: 113.99999,
    buyer_name: 'Mona',
    detail: { vat: 14, lines: [{ quantity: 3, vat_rate: 14 }] },
  });
});

test('what its source delivers again changes nothing; new content replaces what still waits', async () => {
  await queue.put(order('INV-1'));
  await queue.updateItem('woo:shop:INV-1', (item) => ({
    ok: true,
    item: { ...item, problems: ['ITEM_CODE_PENDING_APPROVAL'] },
  }));
  expect(await queue.put(order('INV-1'))).toMatchObject({ duplicate: true, same_content: true });
  expect(stored()['woo:shop:INV-1']).toMatchObject({ problems: ['ITEM_CODE_PENDING_APPROVAL'], ver: 1 });

  const changed = order('INV-1', { document: { ...order('INV-1').document, dateTimeIssued: '2026-03-02' } });
  expect(await queue.put(changed)).not.toHaveProperty('duplicate');
  expect(stored()['woo:shop:INV-1']).toMatchObject({ problems: [], ver: 2, seq: 1 });
  await queue.approve('woo:shop:INV-1');
  expect(await queue.put(order('INV-1'))).toMatchObject({ duplicate: true, status: 'approved' });
});

test.each([
  ['another id with the same number', { id: 'excel:1' }, { duplicate: true, same_content: true }],
  ['a receipt with the same number', { id: 'excel:1', doc_kind: 'receipt' }, { id: 'excel:1' }],
  ['no number', { internal_id: '' }, { ok: false, error: 'BAD_ITEM' }],
])('%s', async (_what, changes, reply) => {
  await queue.put(order('INV-1'));
  const answer = await queue.put(order('INV-1', changes));
  expect(answer).toMatchObject(reply);
  expect('duplicate' in answer).toBe('duplicate' in reply);
});

test('an invoice whose amounts cannot be read waits alone, with its problem', async () => {
  const document = { ...order('BAD').document, lines: [{ quantity: '1,5', unitPriceEgp: '10' }] };
  const replies = await queue.putAll([order('BAD', { document }), order('GOOD')]);
  expect(replies).toMatchObject([{ problems: ['INVOICE_UNREADABLE'] }, { problems: [] }]);
  expect(await queue.approve('woo:shop:BAD')).toEqual({ ok: false, error: 'ITEM_HAS_PROBLEMS' });
  expect(await queue.approve('woo:shop:GOOD')).toMatchObject({ ok: true });
});

test('an invoice goes its way from approval to the portal’s verdict, also across restarts', async () => {
  const claim = await claimed('INV-1');
  expect(claim.claim_token).toMatch(/^[0-9a-f]{32}$/);
  queue = installed(DELTA);
  expect(await queue.posting(claim)).toEqual({ ok: true });
  expect(stored()['woo:shop:INV-1']).toMatchObject({ status: 'posting' });
  queue = installed(DELTA);
  expect(await queue.claimBatch()).toEqual(NONE);
  const record = { state: 'submitted' as const, at: 1, uuid: 'UUID1' };
  expect(await queue.reportSubmitted(record, 'INV-1')).toBe(true);
  // The answer was lost and the run tells it again; another document under the number is a second one.
  expect(await queue.reportSubmitted(record, 'INV-1')).toBe(true);
  expect(await queue.setPortalStatus('INV-1', 'valid', {})).toMatchObject({ status: 'valid' });
  expect(await queue.approve('woo:shop:INV-1')).toEqual({ ok: false, error: 'INVALID_STATE' });
  expect(await queue.reject('woo:shop:INV-1')).toEqual({ ok: false, error: 'INVALID_STATE' });
  expect(await queue.reportSubmitted({ ...record, uuid: 'UUID2' }, 'INV-1')).toMatchObject({
    error: 'PORTAL_DUPLICATE',
    duplicate: { existing_uuid: 'UUID1', duplicate_uuid: 'UUID2' },
  });
});

test('a claim that no run came back to is taken again once its lease has ended', async () => {
  const { claim_token } = await claimed('INV-1');
  expect(await queue.claimBatch()).toEqual(NONE);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 11 * 60_000 });
  expect((await queue.claimBatch()).claimed).toMatchObject([{ internal_id: 'INV-1' }]);
  expect(stored()['woo:shop:INV-1']?.claim_token).not.toBe(claim_token);
});

test('two devices with one invoice: the fence lets one enter it, and the other goes on with its own', async () => {
  await approved('INV-1', 'INV-2');
  const key = await ensureLocalCompanyCdk(DELTA);
  expect(key.cdk).toHaveLength(32);
  const other = structuredClone(platform.storage.local.records);
  expect((await queue.claimBatch(['woo:shop:INV-1'])).claimed).toHaveLength(1);

  // The second device: the same queue and key, another id.
  platform.storage.local.records = other;
  for (const fence of state.fences.values()) fence.device = 'first device';
  queue = installed(DELTA);
  expect(await queue.claimBatch()).toMatchObject({
    claimed: [{ internal_id: 'INV-2' }],
    skipped: [{ id: 'woo:shop:INV-1', error: 'LEASED' }],
  });
});

test.each([
  ['٢٠١', '201'],
  ['201', '٢٠١'],
  ['٢٠١', '٢٠١'],
])(
  'a sale that is %s here and %s on another device is entered by one of them at a time',
  async (here, there) => {
    await ensureLocalCompanyCdk(DELTA);
    const other = structuredClone(platform.storage.local.records);
    await approved(here);
    const [claim] = (await queue.claimBatch()).claimed;
    await queue.posting(claim!);
    const first = platform.storage.local.records;

    platform.storage.local.records = other;
    queue = installed(DELTA);
    await approved(there);
    expect(await queue.claimBatch()).toMatchObject({ claimed: [], skipped: [{ error: 'LEASED' }] });

    // The portal has refused it there, and its owner sends it again.
    platform.storage.local.records = first;
    queue = installed(DELTA);
    await queue.reportRejected(claim!, claim!.claim_token, 'PORTAL_REJECTED');
    expect(await queue.approve(claim!.id)).toMatchObject({ ok: true });
    expect((await queue.claimBatch()).claimed).toHaveLength(1);
  },
);

test('an invoice rejected while a run holds it is not submitted, and can be approved anew', async () => {
  const claim = await claimed('INV-1');
  await queue.reject(claim.id);
  expect(await queue.posting(claim)).toEqual({ ok: false, error: 'NOT_CLAIMED' });
  expect(await queue.approve(claim.id)).toMatchObject({ status: 'approved' });
  expect((await queue.claimBatch()).claimed).toMatchObject([{ internal_id: 'INV-1' }]);
});

test('a sheet that was corrected after its invoice was cancelled offers a copy until there is one', async () => {
  const sheet = { id: 'excel:1:7', source: 'excel', source_total: { total: 114, currency: 'EGP' } };
  await queue.put(order('7', sheet));
  await queue.approve(sheet.id);
  await queue.setPortalStatus(sheet.id, 'valid', { uuid: 'U-7' });
  await queue.reportCancelled(sheet.id, 'wrong goods');
  await queue.put(order('7', { ...sheet, document: { ...shopDocument('7'), purchaseOrderReference: 'P' } }));
  const offered = () => rows()[sheet.id]!.source_change?.document;
  expect(offered()).toBeDefined();
  await queue.put(order('8', { id: 'copy', source: 'manual', copy_of: sheet.id }));
  expect(offered()).toBeUndefined();
});

test('a submission without an outcome is settled as the run says', async () => {
  const claim = await claimed('INV-1');
  await queue.posting(claim);
  expect(await queue.resolve(claim, false, '')).toMatchObject({ status: 'attention' });
  expect(await queue.approve(claim.id)).toMatchObject({ status: 'approved' });
});

test('a refused document keeps the portal’s words, whether or not the fence could be told', async () => {
  const claim = await claimed('INV-1');
  vi.stubGlobal('fetch', async () => {
    throw new TypeError('Failed to fetch');
  });
  expect(await queue.reportRejected(claim, claim.claim_token, 'PORTAL_VALIDATION')).toBe(false);
  expect(stored()[claim.id]).toMatchObject({ status: 'rejected', error_text: 'PORTAL_VALIDATION' });
  expect(await queue.claimBatch()).toEqual(NONE);

  state = fakeCompanyState();
  expect(await queue.reportRejected(claim, claim.claim_token, 'PORTAL_VALIDATION')).toBe(true);
  expect(rows()[claim.id]).toMatchObject({ status: 'failed', error_text: 'PORTAL_VALIDATION' });
  await queue.reject(claim.id);
  expect(rows()[claim.id]).toMatchObject({ status: 'rejected', error_text: '' });
});

test('the portal completes a seller who names no branch, and no other', async () => {
  const seller = { type: 'B', id: '123456789' };
  const issuers = [
    seller,
    { ...seller, address: { country: 'EG' } },
    { ...seller, name: 'الدلتا', address: { branchID: '3' } },
  ];
  for (const [index, issuer] of issuers.entries())
    await queue.put(order(`${index}`, { document: { ...shopDocument(`${index}`), issuer } }));
  const marks = queue.items().map((item) => claimedInvoice(item)?.issuer_from_portal);
  expect(marks).toEqual([true, true, undefined]);
});

test('an invoice that is approved anew has no document on the portal yet', async () => {
  const first = await claimed('INV-1');
  await queue.posting(first);
  await queue.reportSubmitted({ state: 'submitted', at: 1, uuid: 'UUID1' }, 'INV-1');
  await queue.reportRejected(first, first.claim_token, 'Invalid');
  expect(rows()[first.id]).toMatchObject({ status: 'invalid', eta_uuid: 'UUID1' });
  await queue.approve(first.id);
  const [second] = (await queue.claimBatch()).claimed;
  await queue.reportRejected(second!, second!.claim_token, 'PORTAL_VALIDATION');
  expect(rows()[first.id]).toMatchObject({ status: 'failed', eta_uuid: '' });
});

test('invoices that are through leave the queue, and are known again', async () => {
  await queue.putAll(orders(152));
  await queue.updateAll((item) => (item.internal_id === 'INV-0' ? null : { ...item, status: 'valid' }));
  expect(queue.items()).toHaveLength(101);
  expect(Object.keys(rows())).toHaveLength(101);
  queue = installed(DELTA);
  const again = [order('INV-1'), order('INV-2', { id: 'excel:2' }), order('INV-200')];
  expect(await queue.putAll(again)).toMatchObject([
    { id: 'woo:shop:INV-1', duplicate: true, same_content: true, status: 'valid' },
    { id: 'woo:shop:INV-2', duplicate: true },
    { id: 'woo:shop:INV-200', problems: [] },
  ]);
  expect(queue.items()).toHaveLength(102);
});

test('a step of a long queue writes a small part of it', async () => {
  await queue.putAll(orders(210));
  const written: string[] = [];
  platform.storage.onChanged.addListener((changes: object) => written.push(...Object.keys(changes)));
  await queue.approve('woo:shop:INV-107');
  expect(written.filter((key) => !key.startsWith('quorvalen_server_copies'))).toHaveLength(2);
  expect(rows()['woo:shop:INV-107']).toMatchObject({ status: 'approved', seq: 108 });
  expect(Object.keys(rows())).toHaveLength(210);
});

test('a worker that ends at any write loses no invoice and doubles none', async () => {
  const { local } = platform.storage;
  const write = local.set;
  local.records = { [KEY_TOKEN]: 'token' };
  /** What the next worker finds when this one ends before a write, or after the last. */
  const found: (typeof local.records)[] = [];
  local.set = async (records: Record<string, unknown>) => {
    found.push({ ...local.records });
    await write(records);
  };
  queue = installed(DELTA);
  // More than one record holds, and enough for some to leave once they are through.
  const all = orders(160);
  await queue.putAll(all);
  await queue.updateAll((item) => ({ ...item, status: 'valid' }));
  local.set = write;
  found.push(local.records);

  const met = new Set<string>();
  for (const records of found) {
    local.records = records;
    queue = installed(DELTA);
    const replies = await queue.putAll([all[0], all.at(-1)]);
    const statuses = new Set(replies.map((reply) => (reply.ok && reply.status) || 'new'));
    // The first became valid after the last was stored.
    expect(statuses.has('valid') && statuses.has('new')).toBe(false);
    const numbers = queue.items().map(({ internal_id }) => internal_id);
    expect(new Set(numbers).size).toBe(numbers.length);
    expect(new Set(Object.keys(rows()))).toEqual(new Set(numbers.map((number) => `woo:shop:${number}`)));
    for (const status of statuses) met.add(status);
  }
  expect(met).toEqual(new Set(['new', 'review', 'valid']));
});

test('a sale that an older version made another kind of document has a fence as either, the claimed one its own', () => {
  const item = storedItem({ ...order('7'), given_kind: 'receipt', attempt: 2, claim_token: 'claimed' })!;
  const [other, own] = fencesOf(item);
  expect(other).toEqual({ doc_kind: 'receipt', attempt: 2, claim_token: 'claimed' });
  expect(other).toBe(item.other_fence);
  expect(own).toBe(item);
});

test('what could not be stored has not happened, and can be done again', async () => {
  const claim = await claimed('INV-1');
  platform.storage.local.writeError = 'The disk is full.';
  await expect(queue.posting(claim)).rejects.toThrow('full');
  platform.storage.local.writeError = null;
  await queue.put(order('INV-2'));
  expect(stored()['woo:shop:INV-1']).toMatchObject({ status: 'signing' });
  expect(await queue.posting(claim)).toEqual({ ok: true });
});

test('an adapter that was replaced undoes no step of its successor', async () => {
  await queue.put(order('INV-1'));
  const former = queue;
  queue = installed(DELTA);
  await queue.approve('woo:shop:INV-1');
  await former.put(order('INV-2'));
  expect((await queue.claimBatch()).claimed).toMatchObject([{ internal_id: 'INV-1' }]);
  expect(Object.values(stored()).map((item) => item?.status)).toEqual(['signing', 'review']);
});

test('each company sees its own invoices, and finds them again', async () => {
  await approved('INV-1');
  const nile = installed(NILE);
  await nile.reload();
  expect(nile.items()).toEqual([]);
  expect(rows()).toEqual({});
  expect(await nile.claimBatch()).toEqual(NONE);
  await nile.put(order('INV-1'));
  expect(nile.items()).toMatchObject([{ status: 'review' }]);

  queue = installed(DELTA);
  expect(await queue.reload()).toMatchObject([{ id: 'woo:shop:INV-1', status: 'approved' }]);
  expect(Object.keys(stored())).toHaveLength(2);
});

test('the account server gets nothing readable; the company’s key opens it', async () => {
  const claim = await claimed('INV-1');
  await queue.posting(claim);
  await queue.reportSubmitted({ state: 'submitted', at: 1, uuid: 'PORTALUUID1' }, 'INV-1');
  await vi.waitFor(() => expect([...state.entries.values()]).toMatchObject([{ version: 5 }]));
  expect(JSON.stringify(state.requests)).not.toMatch(/INV-1|"Mona|PORTALUUID1|"Tea/);

  const { cdk } = await ensureLocalCompanyCdk(DELTA);
  const stateKey = Buffer.from(hkdfSync('sha256', cdk, '12', 'quorvalen-state-key-v1', 32));
  const blob = Buffer.from([...state.entries.values()][0]!.blob, 'base64');
  const cipher = createDecipheriv('aes-256-gcm', stateKey, blob.subarray(1, 13));
  cipher.setAAD(Buffer.from('quorvalen-local-queue-v1')).setAuthTag(blob.subarray(-16));
  const plain = Buffer.concat([cipher.update(blob.subarray(13, -16)), cipher.final()]);
  expect(JSON.parse(plain.toString())).toMatchObject({ doc_key: 'INV-1', decision: 'submitted', attempt: 1 });
});

test('a server that hangs holds up no decision', async () => {
  vi.stubGlobal('fetch', () => new Promise(() => undefined));
  await approved('INV-1', 'INV-2');
  expect(queue.items()).toHaveLength(2);
});
