/*
 * Sends three receipts and an invoice from a simulated device, lets two receipts leave its queue,
 * and then runs the archive sync against a simulated portal. The sync must still end with the
 * amounts and the VAT of all four documents, which it can take from what the device itself sent.
 * So the queue has to be filled, approved and sent before the archive is read.
 */
import 'fake-indexeddb/auto';
import '../../../tests/fakes/locks';
import { expect, test, vi } from 'vitest';
import { startOwnDevice } from '../../../tests/fakes/devices';
import { fakeRunWorld } from '../../../tests/fakes/run';
import { shopDocument } from '../../../tests/fakes/shop-document';
import { KEY_LOCAL_SETTINGS } from '../../company/settings-record';
import { KEY_LOCAL_QUEUE, type LocalQueueItem } from '../../localfirst/queue/records';
import { settledRecords } from '../../localfirst/queue/settled';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

// Here, so that no test waits for the code to be compiled.
await startOwnDevice(fakeRunWorld());
await import('./run-sync');

test('the books know the VAT of what this device sent, though the portal tells none of its receipts', async () => {
  // A new factory gives the test an empty database, so documents of another run can't count as
  // already archived.
  vi.stubGlobal('indexedDB', new IDBFactory());
  const device = await startOwnDevice(fakeRunWorld());
  const { queue, world } = device;
  const { records } = world.platform.storage.local;
  records[KEY_LOCAL_SETTINGS] = { pos: { device_serial: 'POS-1' } };
  const ids = ['R-1', 'R-2', 'R-3', 'A-1'];
  const dateTimeIssued = new Date().toISOString();
  await queue.putAll(
    ids.map((id) => ({
      ...{ id, internal_id: id, doc_kind: id === 'A-1' ? 'invoice' : 'receipt', source: 'manual' },
      document: { ...shopDocument(id), dateTimeIssued },
    })),
  );
  await queue.decideAll('approve', ids);
  world.portal.sent.verdict = 'Valid';
  await device.run();
  // Two receipts have left the queue by now.
  const held = records[KEY_LOCAL_QUEUE] as Record<string, LocalQueueItem>;
  const gone = Object.values(held).filter(({ id }) => id === 'R-1' || id === 'R-2');
  // The settled records are made from the queue items, so this comes before those items are
  // deleted and the queue is read again.
  Object.assign(records, settledRecords(gone, queue.company));
  for (const { id } of gone) delete held[id];
  await queue.reload();

  const { receipts } = world.portal;
  receipts.openPages = ['search'];
  receipts.statusOf = () => 'Valid';
  // Of the same modules as the device's worker.
  const { runPortalArchiveSync } = await import('./run-sync');
  const { loadArchive } = await import('../archive');
  expect(await runPortalArchiveSync({})).toMatchObject({ ok: true, addedCount: 4, unfinishedCount: 0 });
  // The net 100 and the VAT 14 make the total 114. The array below must match in length too, so
  // exactly four documents are in the archive.
  const known = { netAmount: 100, vatAmount: 14, totalAmount: 114, hydrated: true };
  expect((await loadArchive('123456789')).docs).toMatchObject([known, known, known, known]);
});
