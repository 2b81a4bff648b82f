import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeRunWorld, type RunWorld } from '../../../tests/fakes/run';
import { newLogin } from '../../../tests/world/tax-portal/login';
import { KEY_ACCOUNT } from '../../core/account/account-record';
import { KEY_LOCAL_ITEM_MAP } from '../../item-codes/item-map';
import { corrected } from '../../localfirst/invoice/edit-invoice';
import { createQuickInvoice } from '../../localfirst/invoice/quick-invoice';
import type { LocalQueueItem } from '../../localfirst/queue/records';
import { ensureLocalAdapterForAccount } from '../../localfirst/queue/runtime';
import { settledRecords } from '../../localfirst/queue/settled';
import { useDeviceQueue } from '../../queue/chosen-queue';
import { queueTable } from '../../queue/table';
import { usePlatform } from '../../shared/platform';
import { getRun } from '../../submissions/run-record';
import { runCycle } from '../cycle/cycle';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

/** An accountant, whose own invoices name no seller, and the companies whose books he keeps. */
const OWN = '123456789';
const CLIENTS = ['310000002', '410000003', '510000004'] as const;
const account = { linked: true as const, email: '', checked_at: 1, company_id: 'office', is_seller: false };

let world: RunWorld;

beforeEach(() => {
  globalThis.indexedDB = new IDBFactory();
  world = fakeRunWorld();
  world.portal.sent.verdict = 'Valid';
  const { byRin } = world.portal.taxpayers;
  for (const rin of CLIENTS) byRin[rin] = { ...byRin[OWN], registrationNumber: rin };
  world.platform.storage.local.records[KEY_ACCOUNT] = account;
  usePlatform(world.platform);
  return () => useDeviceQueue(null);
});

const write = async (internal_id: string, seller = '', itemCode = 'EG-1-1', note = {}) => {
  const line = { description: 'استشارات', itemCode, quantity: 1, unitPrice: 100 };
  const invoice = {
    internal_id,
    buyer_type: 'P',
    buyer_name: 'Mona',
    lines: [line],
    ...(seller && { seller }),
    ...note,
  };
  const answer = await createQuickInvoice(account, invoice, { approval: true, run: false });
  return answer.ok ? answer.id : answer.error;
};
const plugIn = (tax_id: string) => {
  world.token = { ...world.token, stdout: JSON.stringify({ certificate: 'present', tax_id }) };
};
const logIn = (taxRin: string) => {
  world.portal.login = newLogin({ taxRin });
};
const sold = () => world.portal.sent.all.map(({ internalId, issuerId }) => `${internalId} ${issuerId}`);

test("sales of three clients' books stand on the portal under each one's own number, as the login and token come", async () => {
  const [nile, delta, oasis] = CLIENTS;
  await write('1');
  await runCycle('approve');
  expect(sold()).toEqual([`1 ${OWN}`]);

  // The accountant's links of his products to codes are none of his clients'.
  const consulting = { external_code: 'استشارات', egs_code: `EG-${OWN}-5` };
  world.platform.storage.local.records[KEY_LOCAL_ITEM_MAP] = { استشارات: consulting };
  const uncoded = await write('1', nile, '');
  for (const rin of [delta, oasis]) await write('1', rin);
  await write('2');
  // The portal is open as one of them, and the token is still the accountant's.
  logIn(delta);
  await runCycle('feed');
  expect(await getRun()).toMatchObject({ code: 'TAX_MISMATCH' });
  plugIn(delta);
  await runCycle('feed');
  expect(sold().slice(1)).toEqual([`1 ${delta}`]);
  await runCycle('feed');
  expect(await getRun()).toMatchObject({ code: 'OTHER_COMPANY', text: expect.stringContaining(OWN) });

  logIn(OWN);
  plugIn(OWN);
  await runCycle('tick');
  expect(sold().slice(2)).toEqual([`2 ${OWN}`]);

  logIn(nile);
  plugIn(nile);
  await runCycle('feed');
  const queue = ensureLocalAdapterForAccount(account);
  expect(queue.item(uncoded)).toMatchObject({ status: 'review', problems: ['ITEM_CODE_UNMAPPED'] });
  const coded = (item: LocalQueueItem) => corrected(item, { lines: [{ itemCode: `EG-${nile}-1` }] });
  expect(await queue.updateItem(uncoded, coded)).toMatchObject({ ok: true });
  await queue.approve(uncoded);
  await runCycle('approve');
  logIn(oasis);
  plugIn(oasis);
  await runCycle('feed');
  expect(sold().slice(3)).toEqual([`1 ${nile}`, `1 ${oasis}`]);
  expect(queue.items().map(({ status }) => status)).toEqual(Array(5).fill('valid'));
});

test("a client's credit note gives nothing back of the accountant's own invoice that has the same number", async () => {
  const [nile] = CLIENTS;
  await write('5');
  await runCycle('approve');
  const queue = ensureLocalAdapterForAccount(account);
  // As once it has left the queue.
  Object.assign(world.platform.storage.local.records, settledRecords(queue.items(), queue.company));
  const note = await write('6', nile, 'EG-1-1', { doc_type: 'c', references: ['5'] });
  logIn(nile);
  plugIn(nile);
  await runCycle('approve');
  expect(sold()).toEqual([`5 ${OWN}`]);
  expect(queue.item(note)!.problems).toEqual(['REFERENCE_NOT_FOUND']);
});

test("a client's copy takes another client's sale along to no other number", async () => {
  const [nile, delta] = CLIENTS;
  const queue = ensureLocalAdapterForAccount(account);
  const copies = [
    [nile, '5', '6'],
    [delta, '6', '7'],
  ] as const;
  for (const [seller, number, next] of copies) {
    const taken = await write(number, seller);
    const refused = { status: 'rejected', error_text: 'NUMBER_TAKEN' } as const;
    await queue.updateItem(taken, (item) => ({ ok: true, item: { ...item, ...refused } }));
    await write(next, seller, 'EG-1-1', { copy_of: taken });
  }
  expect(queue.items().map(({ internal_id, copied_as }) => [internal_id, copied_as])).toEqual([
    ['5', '6'],
    ['6', undefined],
    ['6', '7'],
    ['7', undefined],
  ]);
});

test('what an older version sent from the books to the queue goes out under their number, too', async () => {
  const [nile] = CLIENTS;
  const [own, client, sent] = [await write('1'), await write('2'), await write('3')];
  const { records } = world.platform.storage.local;
  const items = records.quorvalen_local_queue as Record<string, LocalQueueItem>;
  for (const item of Object.values(items)) delete item.from_books;
  items[sent]!.status = 'posting';
  records[`quorvalen_manual_docs_${nile}`] = [{ queueItem: client }, { queueItem: sent }];
  useDeviceQueue(null);
  const queue = ensureLocalAdapterForAccount(account);
  delete records.quorvalen_q_items_painter;
  await queue.show();
  const sellers = [own, client, sent].map((id) => queue.item(id)!.document);
  expect(sellers).toMatchObject([{}, { issuer: { id: nile } }, {}]);
  expect([sellers[0], sellers[2]].map((document) => Object.hasOwn(document!, 'issuer'))).toEqual([
    false,
    false,
  ]);
  const { rows } = queueTable(records, 'all');
  expect(rows.find(({ item }) => item.id === client)!.reasons).toMatchObject([
    { text: expect.stringContaining(nile) },
  ]);
  await runCycle('approve');
  expect(sold()).toEqual([`1 ${OWN}`]);
});
