import 'fake-indexeddb/auto';
import '../../../tests/fakes/locks';
import { beforeEach, expect, test, vi } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { ArchivedDocuments, pastDocuments } from '../../../tests/world/tax-portal/gateway/archived-documents';
import { TaxGateway } from '../../../tests/world/tax-portal/gateway/gateway';
import { newLogin } from '../../../tests/world/tax-portal/login';
import type { PortalResult } from '../../portal/calls/answers';
import { usePlatform } from '../../shared/platform';
import { loadArchive } from '../archive';
import type { ArchiveSyncOptions } from './options';
import { syncRange } from './sync-range';

const OWNER = '123456789';
const RANGE = { fromDate: '2024-01', toDate: '2024-03' };
let fake: FakePlatform;
let past: ArchivedDocuments;
let calls: string[];
/** Answers a call in the portal's place. */
let override: (path: string) => PortalResult | undefined;

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  fake = fakePlatform();
  usePlatform(fake);
  past = new ArchivedDocuments();
  past.all = pastDocuments(300, 3, '2024-01');
  calls = [];
  override = () => undefined;
});

const login = newLogin();
const NOW = { pageDelayMs: 0, monthDelayMs: 0, jitterMs: 1, backoffUnitMs: 1 };

/** A sync that meets a portal without waiting for it. */
function sync(options: Partial<ArchiveSyncOptions> = {}) {
  const gateway = new TaxGateway(() => login, past.routes);
  return syncRange({
    ...NOW,
    ...RANGE,
    taxRin: OWNER,
    async fetchPortal(_method, path) {
      calls.push(path);
      const url = new URL(path, 'https://portal.example');
      const answer = await gateway.answer({
        ...{ host: '', method: 'GET', path: url.pathname, query: Object.fromEntries(url.searchParams) },
        ...{
          headers: { authorization: `Bearer ${login.token}` },
          bytes: Buffer.alloc(0),
          text: '',
          json: null,
          at: 0,
        },
      });
      return override(path) ?? { status: answer.status ?? 200, body: answer.body };
    },
    ...options,
  });
}

const stored = async () => (await loadArchive(OWNER)).docs;
const isSearch = (path: string) => path.includes('/documents/search');

async function expectWholeArchive() {
  const docs = new Map((await stored()).map((doc) => [doc.uuid, doc]));
  expect(docs.size).toBe(past.all.length);
  for (const { uuid, net, vat, isSent } of past.all)
    expect(docs.get(uuid)).toMatchObject({
      direction: isSent ? 'sale' : 'purchase',
      netAmount: net / 100,
      vatAmount: vat / 100,
      totalAmount: (net + vat) / 100,
    });
}

test('reads everything, bare rows from their documents, and nothing new the second time', async () => {
  const first = await sync();
  expect(first).toMatchObject({ ok: true, addedCount: 300, missingMonths: [], unhydratedRemainingCount: 0 });
  await expectWholeArchive();
  expect(await sync()).toMatchObject({ addedCount: 0, updatedCount: 0, duplicateSkippedCount: 300 });
  await expectWholeArchive();
});

test('reads a list that is longer than the portal may be asked for in shorter ones', async () => {
  past.all = pastDocuments(600, 3, '2024-01');
  expect(await sync({ maxPagesPerMonth: 1 })).toMatchObject({ missingMonths: [], fetchedCount: 600 });
  await expectWholeArchive();
});

test('reads a busy day to its end, its receipts too', async () => {
  for (const document of past.all) document.issuedAt = '2024-02-29T08:00:00Z';
  override = (path) => {
    const query = new URL(path, 'https://portal.example').searchParams;
    if (!path.includes('/receipts/')) return undefined;
    const [from, to] = ['From', 'To'].map((end) => query.get(`DateTimeIssued${end}`)!);
    const isThatDay = from! <= '2024-02-29T09' && to! >= '2024-02-29T09';
    const first = (Number(query.get('PageNo')) - 1) * 100;
    const rows = Array.from({ length: isThatDay ? 250 : 0 }, (_, index) => ({
      ...{ uuid: `R${index}`, dateTimeIssued: '2024-02-29T09:00:00Z', totalAmount: 10 },
    }));
    return { status: 200, body: { receipts: rows.slice(first, first + 100) } };
  };
  expect(await sync({ maxPagesPerMonth: 1 })).toMatchObject({ missingMonths: [], totalStored: 550 });
});

test.each([
  ['leaves', () => past.all.shift()],
  ['joins', () => past.all.unshift({ ...past.all[0]!, uuid: 'LATE' })],
])('misses no document that moves to another page when one %s the list', async (_name, change) => {
  past.all = pastDocuments(450, 1, '2024-01');
  let isMoved: boolean = false;
  override = (path) => {
    if (!isMoved && path.includes('direction=Sent') && path.includes('pageNo=1')) {
      isMoved = true;
      change();
    }
    return undefined;
  };
  expect(await sync({ toDate: '2024-01' })).toMatchObject({ missingMonths: [] });
  const uuids = (await stored()).map(({ uuid }) => uuid);
  expect(past.all.filter(({ uuid }) => !uuids.includes(uuid))).toEqual([]);
});

test('says how many documents the portal did not give in full', async () => {
  const bare = past.all.filter(({ isBare }) => isBare);
  override = (path) => (path.includes(bare[0]!.uuid) ? { status: 404 } : undefined);
  expect(await sync()).toMatchObject({ ok: true, missingMonths: [], unfinishedCount: 1 });
});

test.each<[string, PortalResult, object]>([
  ['a page that stays busy', { status: 503 }, { ok: true, missingMonths: ['2024-02'] }],
  [
    'a page of a shape that nobody knows',
    { status: 200, body: { rows: [] } },
    { ok: true, missingMonths: ['2024-02'] },
  ],
  ['a lost network', { network: true }, { ok: false, pausedNetwork: true, completedMonths: ['2024-03'] }],
  ['a lost login', { status: 401 }, { ok: false, loginLost: true, completedMonths: ['2024-03'] }],
])('%s is never a complete month', async (_name, answer, expected) => {
  override = (path) => (isSearch(path) && path.includes('2024-02-01') ? answer : undefined);
  expect(await sync()).toMatchObject(expected);
  const { completedMonths } = await sync();
  calls = [];
  override = () => undefined;
  await sync({ completedMonths });
  expect(calls.some((path) => path.includes('2024-03-01'))).toBe(false);
  await expectWholeArchive();
});

test('a login is renewed once, and not again when the portal refuses the new one, too', async () => {
  const onSessionExpired = vi.fn(async () => true);
  let refusals = 1;
  override = () => (refusals-- > 0 ? { state: 'expired' } : undefined);
  expect(await sync({ onSessionExpired })).toMatchObject({ ok: true, missingMonths: [] });
  refusals = 100;
  expect(await sync({ onSessionExpired })).toMatchObject({ ok: false, loginLost: true });
  expect(onSessionExpired).toHaveBeenCalledTimes(2);
});

test('a cancel keeps what was read and completes nothing more', async () => {
  let months = 0;
  const result = await sync({ onMonthDone: () => months++, isCancelled: () => months === 1 });
  expect(result).toMatchObject({ ok: true, cancelled: true, completedMonths: ['2024-03'] });
  expect(await stored()).toHaveLength(100);
});

test('a month that could not be stored is not done, and the run says so', async () => {
  const done = vi.fn();
  fake.storage.local.writeError = 'disk full';
  await expect(sync({ onMonthDone: done })).rejects.toThrow('disk full');
  expect(done).not.toHaveBeenCalled();
});

test('finds the form of dates, the version and the place of full documents that this portal knows', async () => {
  override = (path) => {
    if (path.includes('issueDateFrom=2024-01-01&')) return { status: 400 };
    if (path.startsWith('/api/v1/documents/search')) return { status: 404 };
    if (path.startsWith('/api/v1/') && /\/(raw|details)$/.test(path)) return { status: 404 };
    return undefined;
  };
  expect(await sync()).toMatchObject({ missingMonths: [], unhydratedRemainingCount: 0 });
  await expectWholeArchive();
  expect(calls.filter((path) => path.includes('/receipts/'))).toHaveLength(2);
});
