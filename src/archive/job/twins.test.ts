import 'fake-indexeddb/auto';
import '../../../tests/fakes/locks';
import { expect, test, vi } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import { fakeRunWorld } from '../../../tests/fakes/run';
import { pastDocuments } from '../../../tests/world/tax-portal/gateway/archived-documents';
import { sentDocument } from '../../../tests/world/tax-portal/gateway/sent-documents';
import { qSync } from '../../queue/sync';
import { queueTable } from '../../queue/table';
import { settleAttention } from '../../runner/attention';
import { cancelQueueItem } from '../../runner/cancel';
import { usePlatform } from '../../shared/platform';
import { putSubmissions } from '../../submissions/submitted';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { runPortalArchiveSync } from './run-sync';
import { tellTwins } from './twins';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

test.each(['cancelled here', 'cancelled on the portal', 'given back'])(
  'an invoice that went again, and whose first copy is listed late, is told until that is %s',
  async (end) => {
    vi.stubGlobal('indexedDB', new IDBFactory());
    const world = fakeRunWorld();
    usePlatform(world.platform);
    const [document] = pastDocuments(2, 1, '2024-07').map((one) => ({ ...one, isSent: true }));
    const twin = { ...document!, uuid: 'LISTEDLATE0000000001' };
    const { past, sent } = world.portal;
    past.all = [document!];
    sent.all = [sentDocument(document!.internalId, { uuid: twin.uuid, status: 'Valid' })];
    const { uuid, internalId } = document!;
    const { id } = world.queue.add({ status: 'valid', internal_id: internalId, eta_uuid: uuid });
    await qSync();
    const record = { state: 'submitted', at: 1, uuid, item_id: id, reported: true, final: 'valid' } as const;
    await putSubmissions([{ internalId, record }], { rin: '123456789' });
    const read = async () => {
      await runPortalArchiveSync({ fromDate: '2024-07', toDate: '2024-07' });
      return queueTable(world.platform.storage.local.records, 'all').rows[0]!;
    };

    expect(await read()).toMatchObject({ isTwice: false, cancellable: uuid });
    past.all.push(twin);
    expect(await read()).toMatchObject({ isTwice: true, cancellable: twin.uuid });
    expect(Object.keys(world.platform.notifications.shown)).toEqual([`qv-twice-${twin.uuid}`]);
    if (end === 'cancelled here')
      expect(await cancelQueueItem({ id, uuid: twin.uuid, confirmed: true })).toMatchObject({ ok: true });
    if (end === 'given back') expect(await settleAttention({ id, found: true })).toEqual({ ok: true });
    else twin.status = 'Cancelled';
    expect(await read()).toMatchObject({ isTwice: false, cancellable: uuid, label: { key: 'valid' } });
  },
);

test('an e-receipt that stands there twice is told until its owner has given one back', async () => {
  const world = fakeRunWorld();
  usePlatform(world.platform);
  const receipt = { internalId: 'R-1', kind: 'receipt', source: 'eta_receipt', netAmount: 50 } as const;
  const [first, second] = ['first', 'second'].map((uuid) =>
    ledgerDocument({ ...receipt, uuid, dateIssued: '2026-12-20T09:05:00Z' }),
  ) as [LedgerDocument, LedgerDocument];
  const docs = [first, second];
  const { id } = world.queue.add({ status: 'valid', internal_id: 'R-1', doc_kind: 'receipt' });
  await qSync();
  const record = {
    state: 'submitted',
    at: 1,
    uuid: 'second',
    item_id: id,
    reported: true,
    final: 'valid',
  } as const;
  await putSubmissions([{ internalId: 'R-1', record }], { rin: '123456789', kind: 'receipt' });
  const row = () => queueTable(world.platform.storage.local.records, 'all').rows[0]!;
  await tellTwins([{ ...first, dateIssued: '2026-12-20T18:40:00Z' }, second]);
  // Another till's.
  expect(row().isTwice).toBe(false);
  await tellTwins(docs);
  expect(row()).toMatchObject({
    isTwice: true,
    cancellable: '',
    reasons: [{ text: expect.stringContaining('مرتجع') }],
  });
  expect(await settleAttention({ id, found: true })).toEqual({ ok: true });
  await tellTwins(docs);
  expect(row()).toMatchObject({ isTwice: false, label: { key: 'valid' } });
});

test('a sale that another device had entered otherwise is told as twice there until its owner has taken one back', async () => {
  const world = fakeRunWorld();
  usePlatform(world.platform);
  const typed = ledgerDocument({ internalId: 'A-1', uuid: 'typed', dateIssued: '2026-12-20T09:05:00Z' });
  const { id } = world.queue.add({ status: 'duplicate', internal_id: 'A-1' });
  await qSync();
  const problem = 'PORTAL_DUPLICATE';
  const record = {
    state: 'submitted',
    at: 1,
    uuid: 'typed',
    item_id: id,
    final: 'duplicate',
    problem,
  } as const;
  await putSubmissions([{ internalId: 'A-1', record }], { rin: '123456789' });
  const label = () => queueTable({ ...world.platform.storage.local.records }, 'all').rows[0]!.label.key;
  await tellTwins([typed]);
  expect(label()).toBe('problem');
  await tellTwins([{ ...typed, status: 'cancelled' }]);
  expect(label()).toBe('valid');
});
