import 'fake-indexeddb/auto';
import '../../tests/fakes/locks';
import { expect, test, vi } from 'vitest';
import { portalOf } from '../../tests/fakes/past-documents';
import { fakePlatform } from '../../tests/fakes/platform';
import { ArchivedDocuments, pastDocuments } from '../../tests/world/tax-portal/gateway/archived-documents';
import { usePlatform } from '../shared/platform';
import { openArchive, saveArchive } from './archive';
import { lacksQuantities } from './document-gaps';
import { rereadDocument } from './reread-document';
import { syncRange } from './sync/sync-range';

const OWNER = '123456789';

async function stored() {
  const archive = await openArchive(OWNER);
  await archive.read(['2024-03']);
  return archive.documents.docs;
}

test('an invoice that an earlier version read gets its quantities from its own page alone, and keeps them', async () => {
  usePlatform(fakePlatform());
  const past = Object.assign(new ArchivedDocuments(), {
    all: pastDocuments(5, 1, '2024-03').map((one) => ({ ...one, isBare: true })),
  });
  const portal = portalOf(past);
  const fetchPortal = vi.fn((_method: 'GET', path: string) => portal(path));
  const options = { taxRin: OWNER, fetchPortal, pageDelayMs: 0, monthDelayMs: 0, jitterMs: 1 };
  await syncRange({ ...options, fromDate: '2024-03', toDate: '2024-03' });
  const docs = await stored();
  const old = docs.map((doc) => ({ ...doc, lines: doc.lines!.map(({ qty: _, ...line }) => line) }));
  vi.stubGlobal('indexedDB', new IDBFactory());
  await saveArchive(OWNER, { docs: old });
  fetchPortal.mockClear();

  const [asked] = old;
  expect(lacksQuantities(asked!)).toBe(true);
  expect(await rereadDocument(options, { ...asked!, uuid: 'UNKNOWN' })).toBeNull();
  expect(fetchPortal).not.toHaveBeenCalled();
  const found = await rereadDocument(options, asked!);
  expect(found).toMatchObject({ uuid: asked!.uuid, lines: docs[0]!.lines });
  expect(fetchPortal).toHaveBeenCalledTimes(1);
  expect((await stored()).filter(lacksQuantities)).toHaveLength(old.length - 1);
});
