import 'fake-indexeddb/auto';
import { randomUUID } from 'node:crypto';
import { IDBFactory } from 'fake-indexeddb';
import { beforeEach, expect, test, vi } from 'vitest';
import { leaveQueue } from '../../../tests/fakes/leave-queue';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import { fakeRunWorld, type RunWorld } from '../../../tests/fakes/run';
import { shopDocument } from '../../../tests/fakes/shop-document';
import { type SentDocument, sentDocument } from '../../../tests/world/tax-portal/gateway/sent-documents';
import { newLogin } from '../../../tests/world/tax-portal/login';
import { saveArchive } from '../../archive/archive';
import { editInvoice } from '../../localfirst/invoice/edit-invoice';
import type { LocalQueueAdapter } from '../../localfirst/queue/adapter';
import { ensureLocalAdapterForAccount } from '../../localfirst/queue/runtime';
import { useDeviceQueue } from '../../queue/chosen-queue';
import { usePlatform } from '../../shared/platform';
import { KEY_SUBMITTED } from '../../submissions/records';
import { runCycle } from '../cycle/cycle';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

const DAY = 24 * 60 * 60_000;
const NOW = Date.parse('2026-03-01T12:00:00Z');

let world: RunWorld;
let queue: LocalQueueAdapter;
let account: Parameters<typeof ensureLocalAdapterForAccount>[0] & object;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
  globalThis.indexedDB = new IDBFactory();
  world = fakeRunWorld();
  world.portal.sent.verdict = 'Valid';
  usePlatform(world.platform);
  account = { linked: true, email: '', checked_at: 1, company_id: randomUUID() };
  queue = ensureLocalAdapterForAccount(account);
  return () => {
    vi.useRealTimers();
    useDeviceQueue(null);
  };
});

const order = (id: string, changes: object = {}) => ({
  id,
  internal_id: id,
  doc_kind: 'invoice',
  source: 'woo',
  document: { ...shopDocument(id), ...changes },
});
/** The refund of INV-1, approved. */
async function refund() {
  await queue.put(order('R-1', { documentType: 'c', references: ['INV-1'] }));
  expect(await queue.approve('R-1')).toMatchObject({ ok: true });
}
const note = () => queue.item('R-1')!;
/** The invoice on the portal, as somebody entered it so many days ago. */
function onPortal(days: number, changes: Partial<SentDocument> = {}): SentDocument {
  const at = Date.now() - days * DAY;
  const entered = sentDocument('INV-1', {
    ...{ status: 'Valid', submittedAt: at, dateTimeIssued: new Date(at).toISOString() },
    ...{ buyer: 'Mona', total: 114, signature: 'by hand', ...changes },
  });
  world.portal.sent.all.push(entered);
  return entered;
}
const troubled = () => world.platform.native.requests.length;

test.each<[string, () => unknown]>([
  ['in the list of recent documents', () => onPortal(20)],
  ['three months ago', () => onPortal(90)],
  ['beside an attempt that was refused', () => [onPortal(60), onPortal(1, { status: 'Invalid' })]],
  [
    'on record here',
    () => {
      const { uuid } = onPortal(300);
      const record = { state: 'submitted', at: 1, uuid, rin: '123456789', final: 'valid' };
      world.platform.storage.local.records[KEY_SUBMITTED] = { 'INV-1': record };
    },
  ],
  [
    'in the archive, its number in other digits',
    () => {
      const internalId = 'INV-١';
      const { uuid } = onPortal(300, { internalId });
      const doc = ledgerDocument({ uuid, internalId, direction: 'sale', source: 'eta_portal' });
      return saveArchive('123456789', { docs: [doc] });
    },
  ],
  [
    'through the queue long ago',
    async () => {
      const { uuid } = onPortal(300);
      await queue.put(order('INV-1'));
      await queue.updateAll((item) => ({ ...item, uuid }));
      await leaveQueue(queue);
      expect(queue.item('INV-1')).toBeUndefined();
    },
  ],
])('a refund names its invoice by the id that the portal gave it: %s', async (_where, place) => {
  await place();
  await refund();
  await runCycle('manual');
  const [{ uuid }] = world.portal.sent.all as [SentDocument];
  const entered = world.portal.sent.all.at(-1)!;
  expect([entered.internalId, note().status]).toEqual(['R-1', 'valid']);
  expect(entered.signedText).toContain(`"REFERENCES""${uuid}"`);
});

test('a refund waits for its invoice without troubling portal or token, and then goes by itself', async () => {
  await queue.put(order('INV-1'));
  await refund();
  await runCycle('manual');
  expect([troubled(), note().problems]).toEqual([0, []]);
  await queue.approve('INV-1');
  await runCycle('manual');
  await runCycle('feed');
  expect(queue.items().map(({ status }) => status)).toEqual(['valid', 'valid']);
});

test.each<[string, () => unknown]>([
  ['REFERENCE_NOT_FOUND', () => undefined],
  ['REFERENCE_PARTY_MISMATCH', () => onPortal(3, { buyer: 'Omar' })],
  ['REFERENCE_CANCELLED', () => onPortal(3, { status: 'Cancelled' })],
  ['REFERENCE_REFUSED', () => onPortal(3, { status: 'Invalid' })],
  ['REFERENCE_AMBIGUOUS', () => [onPortal(3), onPortal(2)]],
])('%s holds a refund until its owner gives the id of the invoice', async (code, place) => {
  place();
  await refund();
  await runCycle('manual');
  expect([note().status, note().problems]).toEqual(['approved', [code]]);
  const before = troubled();
  await runCycle('feed');
  expect(troubled()).toBe(before);
  const { uuid } = onPortal(1, { internalId: 'INV-1 bis' });
  expect(await editInvoice(account, 'R-1', { references: [uuid] })).toMatchObject({ ok: true });
  await runCycle('feed');
  expect([note().status, note().problems]).toEqual(['valid', []]);
});

test.each([
  ['the number', () => 'INV-1'],
  ["the portal's id", () => world.portal.sent.all[0]!.uuid],
])(
  'a note that names its invoice by %s is held, not sent, once that was cancelled there',
  async (_by, name) => {
    await queue.put(order('INV-1'));
    await queue.approve('INV-1');
    await runCycle('manual');
    await queue.put(order('R-1', { documentType: 'c', references: [name()] }));
    await queue.approve('R-1');
    // On the portal's own page: the invoice's row has yet to hear.
    world.portal.sent.all[0]!.status = 'Cancelled';
    await runCycle('feed');
    expect([note().problems, world.portal.sent.all.length]).toEqual([['REFERENCE_CANCELLED'], 1]);
  },
);

test.each([400, 500])(
  'invoices go while the portal can not be searched for that of a refund: %d',
  async (status) => {
    await queue.put(order('INV-2'));
    await queue.approve('INV-2');
    await refund();
    onPortal(60);
    const restore = world.portal.gateway.override(/documents\/search$/, ({ query }) =>
      Date.parse(query.issueDateFrom!) < NOW - 40 * DAY ? { status } : undefined,
    );
    await runCycle('manual');
    expect([queue.item('INV-2')!.status, note().status, note().problems]).toEqual(['valid', 'approved', []]);
    restore();
    vi.setSystemTime(Date.now() + 61 * 60_000);
    world.portal.login = newLogin();
    await runCycle('feed');
    expect(note().status).toBe('valid');
  },
);

const piecesOf = (quantity: number, line: object = {}) => {
  const [sold] = shopDocument('').lines;
  return { lines: [{ ...sold, quantity: String(quantity), ...line }] };
};
const dollars = (fx: string) => ({ currency: 'USD', sold: '10', fx });

test.each<[string, object, object, string[]]>([
  ['over more than its invoice', {}, piecesOf(9), ['CREDIT_EXCEEDS_REFERENCED']],
  ['over all of it', {}, {}, []],
  ['over all of it, at the rate of another day', piecesOf(3, dollars('48')), piecesOf(3, dollars('51')), []],
  [
    'over more, at a lower rate',
    piecesOf(3, dollars('51')),
    piecesOf(4, dollars('30')),
    ['CREDIT_EXCEEDS_REFERENCED'],
  ],
  ['over all of it, without what was withheld', { lines: withheld() }, {}, []],
])('a credit note %s', async (_what, sold, credited, problems) => {
  await queue.put(order('INV-1', sold));
  await queue.put(order('R-1', { documentType: 'c', references: ['INV-1'], ...credited }));
  expect(note().problems).toEqual(problems);
});

test('a credit note over more than its invoice is held until an amount of it no longer is', async () => {
  await queue.put(order('INV-1'));
  await queue.put(order('R-1', { documentType: 'c', references: ['INV-1'], ...piecesOf(9) }));
  const isHeldWith = async (quantity: number) => {
    await editInvoice(account, 'R-1', { lines: [{ line: 0, quantity }] });
    return note().problems.includes('CREDIT_EXCEEDS_REFERENCED');
  };
  expect([await isHeldWith(8), await isHeldWith(2)]).toEqual([true, false]);
});

function withheld() {
  const [line] = shopDocument('').lines;
  return [{ ...line, taxes: [...line!.taxes, { taxType: 'T4', subType: 'W003', rate: '1' }] }];
}

test('a credit note that its source holds for all refunds together stays held', async () => {
  await queue.put(order('INV-1'));
  const refunded = order('R-1', { documentType: 'c', references: ['INV-1'] });
  await queue.put({ ...refunded, problems: ['CREDIT_EXCEEDS_REFERENCED'] });
  await queue.approve('INV-1');
  expect(note().problems).toEqual(['CREDIT_EXCEEDS_REFERENCED']);
});

test.each([
  ['by its number', 'INV-1', 0],
  ['by its id on the portal, as those written by hand do', '0123456789ABCDEFGHIJKLMNOP', 0],
  ['by that id, though it was through long ago', '0123456789ABCDEFGHIJKLMNOP', 150],
])(
  'credit notes that name their invoice %s give back no more than it, together',
  async (_how, name, others) => {
    const uuid = '0123456789ABCDEFGHIJKLMNOP';
    await queue.put(order('INV-1', piecesOf(6)));
    await queue.updateAll((item) => ({ ...item, status: 'valid', uuid }));
    world.platform.storage.local.records[KEY_SUBMITTED] = { 'INV-1': { state: 'submitted', at: 1, uuid } };
    await queue.putAll(Array.from({ length: others }, (_, index) => order(`N-${index}`)));
    await queue.updateAll((item) => ({ ...item, status: 'valid' }));
    expect(queue.item('INV-1') === undefined).toBe(others > 0);
    const credit = (id: string, pieces: number) =>
      queue.put({
        ...order(id, { documentType: 'c', references: [name], ...piecesOf(pieces) }),
        source: name === 'INV-1' ? 'woo' : 'manual',
      });
    for (const [id, pieces] of [
      ['R-1', 2],
      ['R-2', 7],
      ['R-3', 3],
      ['R-4', 2],
    ] as const)
      await credit(id, pieces);
    const held = () =>
      queue.items().flatMap(({ id, problems }) => (id.startsWith('R-') ? problems.length : []));
    expect(held()).toEqual([0, 1, 0, 1]);
    // One of them comes to nothing.
    await queue.updateAll((item) => (item.id === 'R-1' ? { ...item, status: 'rejected' } : null));
    expect(held()).toEqual([0, 1, 0, 0]);
  },
);
