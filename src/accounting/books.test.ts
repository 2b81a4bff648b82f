/*
 * Loads books through `booksLoader` with fake storage and a fake books thread, and checks three
 * things: which load counts, how questions are answered, kept and repeated, and which changed
 * records outdate the books. Each test stores its records first and loads afterwards, because
 * books hold what was there at the moment of their load.
 */
import 'fake-indexeddb/auto';
import { beforeEach, expect, test } from 'vitest';
import { booksThread } from '../../tests/fakes/books-thread';
import { ledgerDocument } from '../../tests/fakes/ledger-document';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { saveArchive } from '../archive/archive';
import { Q_ITEM_KEYS } from '../queue/records';
import { usePlatform } from '../shared/platform';
import { booksLoader } from './books';
import { THIS_YEAR } from './period/periods';

const A = '310000001';
const B = '310000002';
const filter = {};
let fake: FakePlatform;

beforeEach(() => {
  fake = fakePlatform();
  usePlatform(fake);
});

test('of two loads at once the later one counts, and each holds one company alone', async () => {
  const year = String(new Date().getFullYear());
  const doc = (uuid: string) => ledgerDocument({ uuid, dateIssued: `${year}-01-05`, netAmount: 100 });
  await saveArchive(A, { docs: [doc('a')] });
  await saveArchive(B, { docs: [doc('b1'), doc('b2')] });
  await fake.storage.local.set({ [`quorvalen_expenses_${A}`]: [{ id: 'rent of A' }] });

  // Both loads must go through one loader, since the counter that tells the later one lives in it.
  // A is load 1 and B load 2; when A is done it finds the counter at 2 and resolves null.
  const load = booksLoader(booksThread());
  const [first, second] = await Promise.all([load(A), load(B)]);
  expect(first).toBeNull();
  expect(second).toMatchObject({ company: { rin: B }, records: { expenses: [] }, outline: { documents: 2 } });

  const books = (await load(A))!;
  const question = { period: THIS_YEAR, filter };
  // A was opened last, yet books of both companies are asked at once. Should the thread answer
  // that B's are closed, `ask` opens them again under B's own load number and repeats the request.
  const [ofB, ofA] = await Promise.all([second!.ask('ledger', question), books.ask('ledger', question)]);
  expect([ofB.rows.map(({ uuid }) => uuid), ofA.rows.map(({ uuid }) => uuid)]).toEqual([['b1', 'b2'], ['a']]);
  // The outcome is already there when the await ends, because `ask` attaches its own handlers
  // before it hands the promise out.
  expect(books.answered('ledger', question)).toEqual({ answer: ofA });
  // A form of the company before is still open.
  const help = await second!.ask('composerHelp', { direction: 'sale', taken: [] });
  expect(help.offered.map(({ uuid }) => uuid)).toEqual(['b1', 'b2']);
});

test('a written sale whose number was taken counts once, also when its copy has come back from the portal', async () => {
  const company = '310000003';
  const year = String(new Date().getFullYear());
  const dateIssued = `${year}-01-05`;
  const signingRequestedAt = Date.parse(dateIssued);
  const own = { ...ledgerDocument({ uuid: 'own', dateIssued, netAmount: 100 }), isManual: true };
  // The written sale wanted number 5, but U5 holds that with another date and 70 instead of 100.
  // Its queue item was rejected and copied as 6, and U6 has come back with that number, the same
  // date and the same 100. A row for `own` would count this sale twice.
  await fake.storage.local.set({
    [`quorvalen_manual_docs_${company}`]: [{ ...own, internalId: '5', queueItem: 'q5', signingRequestedAt }],
    [Q_ITEM_KEYS[0]!]: { q5: { id: 'q5', status: 'rejected', copied_as: '6' } },
  });
  const docs = [
    ledgerDocument({ uuid: 'U5', internalId: '5', dateIssued: `${year}-01-02`, netAmount: 70 }),
    ledgerDocument({ uuid: 'U6', internalId: '6', dateIssued, netAmount: 100 }),
  ];
  await saveArchive(company, { docs });
  const books = (await booksLoader(booksThread())(company))!;
  const { rows } = await books.ask('ledger', { period: THIS_YEAR, filter });
  expect(rows.map(({ uuid }) => uuid).sort()).toEqual(['U5', 'U6']);
});

test('a question that failed is asked anew', async () => {
  const call = booksThread();
  let isBroken = true;
  // Only requests with `ask` fail here; the load sends `open` and gets through.
  const books = (await booksLoader((request) =>
    'ask' in request && isBroken ? Promise.reject(new Error('disk')) : call(request),
  )(A))!;
  await expect(books.ask('payroll', '2026-12')).rejects.toThrow('disk');
  expect(books.answered('payroll', '2026-12')).toEqual({ failed: true });
  isBroken = false;
  // The failed promise is still kept under the same key, but `ask` passes over one whose outcome
  // is a failure and calls the thread again.
  await expect(books.ask('payroll', '2026-12')).resolves.toMatchObject({ rows: [] });
});

test('books that could not be read are none, not empty ones', async () => {
  const load = booksLoader(booksThread());
  const { get } = fake.storage.local;
  Object.assign(fake.storage.local, { get: () => Promise.reject(new Error('disk')) });
  // The error comes through because this is the latest load; an overtaken one would resolve null
  // instead.
  await expect(load(A)).rejects.toThrow('disk');
  Object.assign(fake.storage.local, { get });
  await expect(load(A)).resolves.toMatchObject({ company: { rin: A } });
});

test('only what says something new to the company on show outdates its books', async () => {
  const expenses = [{ id: 'rent', amount: 5 }];
  const settings = { hasEmployees: true };
  await fake.storage.local.set({
    [`quorvalen_expenses_${A}`]: expenses,
    [`quorvalen_acc_prefs_${A}`]: settings,
  });
  await saveArchive(A, { docs: [ledgerDocument({ uuid: 'a' })] });
  const books = (await booksLoader(booksThread())(A))!;
  const stored = await fake.storage.local.get(null);
  const isOutdatedBy = (key: string, record: unknown) => books.isOutdatedBy(`quorvalen_${key}`, record);
  expect(isOutdatedBy(`expenses_${A}`, expenses)).toBe(false);
  expect(isOutdatedBy(`archive_${A}`, stored[`quorvalen_archive_${A}`])).toBe(false);
  // The key ends in B's number, so it matches no field of A's books.
  expect(isOutdatedBy(`expenses_${B}`, [{ id: 'other' }])).toBe(false);
  expect(isOutdatedBy(`acc_prefs_${A}`, settings)).toBe(false);
  expect(isOutdatedBy('archive_sync_progress', { running: true })).toBe(false);
  // A record that was removed arrives as undefined, which differs from the list that was loaded.
  expect(isOutdatedBy(`expenses_${A}`, undefined)).toBe(true);
  expect(isOutdatedBy(`acc_prefs_${A}`, { vatFrequency: 'quarterly' })).toBe(true);
  expect(isOutdatedBy(`sap_ov_${A}`, { 'S|1|0': { excluded: true } })).toBe(true);
  expect(isOutdatedBy(`archive_${A}`, { count: 2, syncedAt: 9 })).toBe(true);
  // B is not in the list these books were loaded with, so an archive of its own means a company to
  // add. Were B listed, its archive would change nothing here.
  expect(isOutdatedBy(`archive_${B}`, { count: 1, syncedAt: 9 })).toBe(true);
});
