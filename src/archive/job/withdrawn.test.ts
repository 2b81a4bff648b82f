import 'fake-indexeddb/auto';
import '../../../tests/fakes/locks';
import { expect, test, vi } from 'vitest';
import { fakeRunWorld } from '../../../tests/fakes/run';
import { pastDocuments } from '../../../tests/world/tax-portal/gateway/archived-documents';
import { KEY_Q_ITEMS } from '../../queue/records';
import { qSync } from '../../queue/sync';
import { usePlatform } from '../../shared/platform';
import { runPortalArchiveSync } from './run-sync';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

test.each([
  ['valid', 'Cancelled', 'cancelled'],
  ['valid', 'Rejected', 'cancelled'],
  ['submitted', 'Cancelled', 'cancelled'],
  ['valid', 'Invalid', 'valid'],
  ['submitted', 'Rejected', 'cancelled'],
  ['approved', 'Cancelled', 'approved'],
  ['invalid', 'Valid', 'invalid'],
] as const)(
  'an invoice that the queue has as %s and the portal as %s is %s',
  async (known, onPortal, status) => {
    vi.stubGlobal('indexedDB', new IDBFactory());
    const world = fakeRunWorld();
    usePlatform(world.platform);
    const [document, other] = pastDocuments(2, 1, '2024-07').map((one) => ({ ...one, isSent: true }));
    world.portal.past.all = [
      { ...document!, status: onPortal },
      { ...other!, status: 'Cancelled' },
    ];
    const { id } = world.queue.add({ status: known, eta_uuid: document!.uuid });
    const stranger = world.queue.add({
      status: 'valid',
      internal_id: other!.internalId,
      eta_uuid: 'ANOTHER',
    });
    await qSync();

    const month = { fromDate: '2024-07', toDate: '2024-07' };
    expect(await runPortalArchiveSync(month)).toMatchObject({ ok: true, addedCount: 2 });
    const shown = world.platform.storage.local.records[KEY_Q_ITEMS] as Record<string, { status: string }>;
    expect([world.queue.items[0]!.status, shown[id]!.status]).toEqual([status, status]);
    expect(stranger.status).toBe('valid');
    const told = world.queue.calls.filter(({ operation }) => operation === 'cancel');
    await runPortalArchiveSync(month);
    expect(world.queue.calls.filter(({ operation }) => operation === 'cancel')).toEqual(told);
  },
);
