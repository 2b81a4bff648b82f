import 'fake-indexeddb/auto';
import '../../tests/fakes/locks';
import { beforeEach, expect, test, vi } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { usePlatform } from '../shared/platform';
import type { LedgerDocument } from '../tax-engine/ledger-document';
import { loadArchive, openArchive, saveArchive } from './archive';
import { mergeDocsWithStats } from './merge/merge-docs';
import { normalizeDocument } from './normalize/document';
import { normalizeReceipt } from './normalize/receipt';
import { archiveReader } from './reader';

const OWNER = '123456789';
let fake: FakePlatform;

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  fake = fakePlatform();
  usePlatform(fake);
});

function doc(number: string, changes: Partial<LedgerDocument> = {}): LedgerDocument {
  const row = { uuid: `U-${number}`, internalId: number, issuerId: OWNER, receiverId: '987654321' };
  const dated = {
    ...row,
    dateTimeIssued: '2024-03-05T10:00:00Z',
    netAmount: 100,
    total: 114,
    status: 'Valid',
  };
  return { ...normalizeDocument(dated, OWNER), ...changes };
}
const full = { hydrated: true };
const thin = { hydrated: false, totalAmount: 0, counterpartyRin: '' };

test.each<[string, Partial<LedgerDocument>, Partial<LedgerDocument>, number, object]>([
  ['its uuid in other letters', {}, { uuid: 'u-1', internalId: 'other' }, 1, {}],
  ['its number, when it had no uuid', { uuid: '' }, { uuid: 'U-9', ...thin }, 1, { uuid: '' }],
  [
    'its number alone, when one of them is thin',
    { uuid: '' },
    { counterpartyRin: '111111111', totalAmount: 0 },
    1,
    {},
  ],
  ['nothing: a number is used again', {}, { uuid: 'U-2' }, 2, {}],
  ['nothing: another buyer', { uuid: '' }, { counterpartyRin: '111111111', totalAmount: 7 }, 2, {}],
  [
    'what was cancelled since, without its amounts',
    full,
    { ...thin, status: 'cancelled', pendingAction: 'cancel_requested' },
    1,
    { status: 'cancelled', totalAmount: 114, pendingAction: '', vatDeductible: false },
  ],
  [
    'the bare row of a list, which keeps the lines of the full document',
    { ...full, status: 'submitted', lines: [{ desc: 'Tea' }] as LedgerDocument['lines'] },
    { ...full, lines: [], vatAmount: 1 },
    1,
    { status: 'valid', vatAmount: 14, lines: [{ desc: 'Tea' }] },
  ],
  [
    'an answer without a status, which changes none',
    { hydrated: false, status: 'invalid' },
    { hasExplicitStatus: false, status: 'valid', netAmount: 5, vatDeductible: true },
    1,
    { status: 'invalid', netAmount: 5, vatDeductible: false },
  ],
  [
    "a return that an earlier version took for a trade's sale",
    { ...full, source: 'eta_receipt', kind: 'receipt' },
    normalizeReceipt({ uuid: 'U-1', typeName: 'RC', totalAmount: 114 }),
    1,
    { kind: 'credit', vatAmount: 14 },
  ],
  [
    'an answer without a type, which changes none',
    { hydrated: false, kind: 'credit' },
    { ...full, hasExplicitKind: false, kind: 'invoice' },
    1,
    { kind: 'credit', hydrated: true },
  ],
])('a document is known again by %s', (_name, stored, incoming, count, expected) => {
  const { docs } = mergeDocsWithStats([doc('1', stored)], [doc('1', incoming)]);
  expect(docs).toHaveLength(count);
  expect(docs[0]).toMatchObject(expected);
});

test('counts what came in, and folds what was stored twice into the fuller one', () => {
  const stored = [doc('1', { ...thin, counterpartyName: 'Buyer' }), doc('1', { ...full, totalAmount: 9 })];
  const incoming = [
    doc('1', { ...full, totalAmount: 9 }),
    doc('2'),
    doc('3', { uuid: '', internalId: '', dateIssued: '' }),
  ];
  const { docs, ...counts } = mergeDocsWithStats(stored, incoming);
  expect(counts).toEqual({ addedCount: 1, updatedCount: 0, duplicateSkippedCount: 1 });
  expect(docs.map(({ totalAmount }) => totalAmount)).toEqual([9, 114]);
});

test('keeps the documents out of the record that every page watches', async () => {
  const april = doc('2', { dateIssued: '2024-04-01', monthKey: '2024-04' });
  await saveArchive('123-456-789', { docs: [doc('1'), april], statusSchemaVersion: 2 });
  await saveArchive(OWNER, { docs: [april], statusSchemaVersion: 1 });
  expect(fake.storage.local.records).toEqual({
    quorvalen_archive_123456789: {
      taxRin: OWNER,
      count: 2,
      statusSchemaVersion: 2,
      syncedAt: expect.any(Number),
      readings: {},
      attempts: {},
    },
  });
  const { docs } = await loadArchive(OWNER);
  expect(docs.map(({ internalId }) => internalId)).toEqual(['2', '1']);
  expect((await loadArchive('')).docs).toEqual([]);
});

test("two who write at once keep each other's documents and changes", async () => {
  await saveArchive(OWNER, { docs: [doc('1'), doc('2')] });
  const [sync, check] = [await openArchive(OWNER), await openArchive(OWNER)];
  await sync.merge([doc('3'), doc('1', { status: 'cancelled' })]);
  await check.merge([doc('4'), doc('2', { status: 'rejected' })]);
  await Promise.all([check.save(), sync.save()]);
  const { docs } = await loadArchive(OWNER);
  const statuses = Object.fromEntries(docs.map(({ internalId, status }) => [internalId, status]));
  expect(statuses).toEqual({ 1: 'cancelled', 2: 'rejected', 3: 'valid', 4: 'valid' });
});

test('takes in the documents of an older record, and leaves a month when the date turns out another', async () => {
  const docs = [doc('1'), doc('2', { dateIssued: '', monthKey: '' })];
  fake.storage.local.records.quorvalen_archive_123456789 = { taxRin: OWNER, syncedAt: 5, docs };
  expect((await loadArchive(OWNER)).docs).toHaveLength(2);
  expect(fake.storage.local.records.quorvalen_archive_123456789).toEqual({
    taxRin: OWNER,
    syncedAt: 5,
    readings: {},
    attempts: {},
    statusSchemaVersion: 0,
    count: 2,
  });
  await saveArchive(OWNER, { docs: [doc('2')] });
  expect((await loadArchive(OWNER)).docs.map(({ monthKey }) => monthKey)).toEqual(['2024-03', '2024-03']);
});

test('tells an address once that an earlier version repeated', async () => {
  const receiverAddr = '15 شارع النصر، المنصورة 1، 15 شارع النصر، المنصورة، 15 شارع النصر، المنصورة';
  await saveArchive(OWNER, { docs: [doc('1', { receiverAddr })] });
  const read = await archiveReader(OWNER).documents();
  expect(read[0]!.receiverAddr).toBe('15 شارع النصر، المنصورة');
});

test('says so when it could not be stored', async () => {
  fake.storage.local.writeError = 'disk full';
  await expect(saveArchive(OWNER, { docs: [doc('1')] })).rejects.toThrow('disk full');
});
