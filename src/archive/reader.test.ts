import 'fake-indexeddb/auto';
import '../../tests/fakes/locks';
import { beforeEach, expect, test, vi } from 'vitest';
import { ledgerDocument } from '../../tests/fakes/ledger-document';
import { fakePlatform } from '../../tests/fakes/platform';
import { inDatabase } from '../shared/database';
import { usePlatform } from '../shared/platform';
import type { LedgerDocument } from '../tax-engine/ledger-document';
import { loadArchive, openArchive, saveArchive } from './archive';
import { archiveKey } from './archive-records';
import { archivePart } from './backup-part';
import { archiveReader } from './reader';

const OWNER = '123456789';

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  usePlatform(fakePlatform());
});

const lines = (desc: string) => [{ desc, net: 100 }] as LedgerDocument['lines'];

/** A document whose name tells its month and its day. */
const doc = (day: string, fields: Partial<LedgerDocument> = {}) =>
  ledgerDocument({
    uuid: `U${day}`,
    dateIssued: `2024-${day}`,
    netAmount: 100,
    lines: lines(day),
    ...fields,
  });

const uuids = (docs: readonly LedgerDocument[]) => docs.map(({ uuid }) => uuid);

test('gives the documents newest first, and reads again only the months that changed', async () => {
  const reader = archiveReader(OWNER);
  expect(await reader.documents()).toEqual([]);
  await saveArchive(OWNER, { docs: [doc('03-05'), doc('04-01'), doc('03-20'), doc('05-09')] });
  const first = await reader.documents();
  expect(uuids(first)).toEqual(['U05-09', 'U04-01', 'U03-20', 'U03-05']);
  expect(await reader.documents()).toBe(first);

  await saveArchive(OWNER, { docs: [doc('04-02'), doc('04-01', { status: 'cancelled' })] });
  const second = await reader.documents();
  expect(uuids(second)).toEqual(['U05-09', 'U04-02', 'U04-01', 'U03-20', 'U03-05']);
  expect(second[2]).toMatchObject({ status: 'cancelled' });
  expect([second[0], second[3], second[4]].every((held, index) => held === first[[0, 2, 3][index]!])).toBe(
    true,
  );
});

test('gives lines to those who ask for them', async () => {
  const own = doc('03-06', { uuid: 'own', lines: lines('typed') });
  await saveArchive(OWNER, { docs: [doc('03-05'), doc('04-01', { uuid: '', internalId: '7' })] });
  const reader = archiveReader(OWNER);
  const docs = await reader.documents();
  expect(docs.some((held) => 'lines' in held)).toBe(false);
  const whole = await reader.withLines([own, ...docs]);
  expect(whole.map((held) => held.lines)).toEqual(['typed', '04-01', '03-05'].map(lines));
});

test('a document that moves into a month which was not read leaves the others there', async () => {
  await saveArchive(OWNER, { docs: [doc('03-31'), doc('04-01')] });
  const archive = await openArchive(OWNER);
  await archive.read(['2024-03']);
  expect(uuids(archive.documents.docs)).toEqual(['U03-31']);
  archive.documents.replace(0, doc('04-02', { uuid: 'U03-31' }));
  await archive.save();
  expect(uuids((await loadArchive(OWNER)).docs)).toEqual(['U03-31', 'U04-01']);
});

test('an archive of the first version keeps its documents and their lines', async () => {
  const tableTax = doc('03-06', { lines: undefined, vatAmount: 5, vatDeductible: true });
  const docs = [doc('03-05'), tableTax];
  const earlier = { name: 'quorvalen_archive', version: 1, stores: { months: {}, revisions: {} } };
  await inDatabase(earlier, 'readwrite', (stores) => {
    stores('months').put(docs, [OWNER, '2024-03']);
    stores('months').put([doc('04-01')], ['987654321', '2024-04']);
    stores('revisions').put(4, OWNER);
  });
  expect((await loadArchive(OWNER)).docs).toEqual([
    { ...tableTax, hydrated: false, needsHydrate: true, vatDeductible: false },
    docs[0],
  ]);
  expect((await openArchive(OWNER)).contents().months).toMatchObject({
    '2024-03': { count: 2, unhydrated: 1 },
  });
  expect(await archiveReader('987654321').documents()).toHaveLength(1);
});

test('receipts that an earlier version took for exempt are asked for, after an update and from a backup', async () => {
  const exempt = { source: 'eta_receipt', kind: 'receipt', netAmount: 114, lines: undefined } as const;
  const docs = [doc('03-05', exempt), doc('03-06', { ...exempt, netAmount: 100, vatAmount: 14 })];
  const stores = { contents: {}, months: {}, lines: {}, keys: {} };
  await inDatabase({ name: 'quorvalen_archive', version: 2, stores }, 'readwrite', (store) => {
    const month = { count: 2, receipts: 2, unhydrated: 0, revision: 1 };
    store('contents').put({ revision: 1, months: { '2024-03': month } }, OWNER);
    store('months').put(docs, [OWNER, '2024-03']);
  });
  const key = archiveKey(987654321);
  await archivePart.putBack({ [key]: { docs } }, false);
  for (const owner of [OWNER, '987654321']) {
    const read = await archiveReader(owner).documents();
    expect(read.map(({ uuid, hydrated }) => [uuid, hydrated])).toEqual(
      expect.arrayContaining([
        ['U03-05', false],
        ['U03-06', true],
      ]),
    );
    expect((await openArchive(owner)).contents().months).toMatchObject({ '2024-03': { unhydrated: 1 } });
  }
});
