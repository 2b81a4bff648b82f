import 'fake-indexeddb/auto';
import '../../../tests/fakes/locks';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { portalOf } from '../../../tests/fakes/past-documents';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import {
  type ArchivedDocument,
  ArchivedDocuments,
  pastDocuments,
} from '../../../tests/world/tax-portal/gateway/archived-documents';
import type { PortalResult } from '../../portal/calls/answers';
import { usePlatform } from '../../shared/platform';
import { loadArchive, openArchive, saveArchive } from '../archive';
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

afterEach(() => vi.useRealTimers());

const NOW = { pageDelayMs: 0, monthDelayMs: 0, jitterMs: 1, backoffUnitMs: 1 };

/** A sync that meets a portal without waiting for it. */
function sync(options: Partial<ArchiveSyncOptions> = {}) {
  const portal = portalOf(past);
  return syncRange({
    ...NOW,
    ...RANGE,
    taxRin: OWNER,
    async fetchPortal(_method, path) {
      calls.push(path);
      const answer = await portal(path);
      return override(path) ?? answer;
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
  expect((await openArchive(OWNER)).head.companyName).toBe('شركة الدلتا للتجارة والتوريدات');
  await expectWholeArchive();
  expect(await sync()).toMatchObject({ addedCount: 0, updatedCount: 0, duplicateSkippedCount: 300 });
  await expectWholeArchive();
});

test.each([
  ['all of a range, in pages of 100', 'whole', 100, true],
  ['nothing of its last day, in pages of 10 without a count', 'midnight', 10, false],
  ['nothing of its last two hours, in counted pages of 10', 'midnight in Egypt', 10, true],
] as const)(
  'has all of a month from a portal that gives %s',
  async (_name, lastDay, mostRows, isCounting) => {
    Object.assign(past, { lastDay, mostRows, isCounting });
    const at = (issuedAt: string) => (one: ArchivedDocument, index: number) =>
      Object.assign(one, { issuedAt, uuid: `${issuedAt}/${index}` });
    const january = pastDocuments(75, 1, '2024-01');
    const late = pastDocuments(75, 1, '2024-01').map(at('2024-01-31T23:59:59Z'));
    const others = ['2023-12-31T23:59:59Z', '2024-02-01T00:00:00Z'].flatMap((issuedAt) =>
      pastDocuments(2, 1, '2024-01').map(at(issuedAt)),
    );
    past.all = [...january, ...late, ...others];
    past.receipts = past.all.map(({ uuid, issuedAt }) => ({ uuid: `R${uuid}`, issuedAt, total: 10 }));
    const month = { fromDate: '2024-01', toDate: '2024-01' };
    expect(await sync(month)).toMatchObject({ missingMonths: [], fetchedCount: 300, addedCount: 300 });
    expect(Object.keys((await openArchive(OWNER)).contents().months)).toEqual(['2024-01']);
  },
);

test('reads a list that is longer than the portal may be asked for in shorter ones', async () => {
  past.all = pastDocuments(600, 3, '2024-01');
  expect(await sync({ maxPagesPerMonth: 1 })).toMatchObject({ missingMonths: [], fetchedCount: 600 });
  await expectWholeArchive();
});

test('reads a busy day to its end, its receipts too', async () => {
  for (const document of past.all) document.issuedAt = '2024-02-29T08:00:00Z';
  past.receipts = past.all.slice(50).map(({ uuid, issuedAt }) => ({ uuid: `R${uuid}`, issuedAt, total: 10 }));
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

const asText = (receipt: object) => ({ document: JSON.stringify(receipt) });
const SHOP = Array.from({ length: 40 }, (_, index) => ({
  ...{ uuid: `R${index}`, issuedAt: `2024-0${1 + (index % 3)}-09T08:00:00Z`, total: 114, vat: 14 },
}));
const receipts = async () => (await stored()).filter(({ source }) => source === 'eta_receipt');
const detailsAsked = () => calls.filter((path) => /receipts\/R/.test(path)).length;

test.each<[string, ArchivedDocuments['receiptPages']]>([
  ['in their details', { details: (receipt) => receipt }],
  ['in a record within them', { details: (receipt) => ({ receipt }) }],
  ['in the submitted text alone', { raw: asText }],
  ['there, while their details leave it out', { details: () => ({ totalAmount: 114 }), raw: asText }],
])(
  'a shop owes the VAT that the portal tells %s, and each receipt is asked for once',
  async (_name, pages) => {
    Object.assign(past, { receipts: SHOP, receiptPages: pages });
    let left: number = 20;
    await sync({ isCancelled: () => detailsAsked() > 0 && left-- < 0 });
    const asked = detailsAsked();
    expect(asked).toBeLessThan(SHOP.length);
    expect(await sync()).toMatchObject({ unfinishedCount: 0, unhydratedRemainingCount: 0 });
    const known = { netAmount: 100, vatAmount: 14, totalAmount: 114, hydrated: true };
    expect(await receipts()).toEqual(SHOP.map(() => expect.objectContaining(known)));
    // The first of each sync looks for the page that tells.
    expect(detailsAsked()).toBeLessThanOrEqual(SHOP.length + 2);
    calls = [];
    await sync();
    expect(detailsAsked()).toBe(0);
  },
);

test('receipts of other shops that are closed to their buyer keep back none of his own', async () => {
  const received = SHOP.map((one) => ({ ...one, uuid: `X${one.uuid}`, isReceived: true as const }));
  past.receipts = [...received, ...SHOP];
  override = (path) => (path.includes('/receipts/XR') ? { status: 403 } : undefined);
  expect(await sync()).toMatchObject({ unfinishedCount: 0, closedReceiptsCount: SHOP.length });
  const open = (await receipts()).filter(({ hydrated }) => !hydrated);
  expect(new Set(open.map(({ direction }) => direction))).toEqual(new Set(['purchase']));
});

test('closed pages of receipts keep no invoice from being completed, and are tried again', async () => {
  Object.assign(past, { receipts: SHOP, receiptPages: {} });
  const told = { unfinishedCount: 0, closedReceiptsCount: SHOP.length };
  expect(await sync()).toMatchObject({ ...told, unhydratedRemainingCount: SHOP.length });
  expect((await stored()).filter(({ source, hydrated }) => source === 'eta_portal' && !hydrated)).toEqual([]);
  expect(detailsAsked()).toBeLessThan(20);
  past.receiptPages = { details: (receipt) => receipt };
  expect(await sync({ hydrateOnly: true })).toMatchObject({ hydratedCount: SHOP.length, unfinishedCount: 0 });
});

test('the latest receipts are all of those months alone that they go back beyond, with those read before', async () => {
  const sold = (count: number, day: string) =>
    Array.from({ length: count }, (_, index) => ({
      ...{ uuid: `R${day}-${index}`, issuedAt: `${day}T08:00:00Z`, total: 114 },
    }));
  past.receipts = [...sold(800, '2024-03-09'), ...sold(700, '2024-02-09')];
  override = (path) => (path.includes('/receipts/search') ? { status: 403 } : undefined);
  const lists = { hydrateRaw: false };
  expect(await sync(lists)).toMatchObject({ missingMonths: [], outOfReachMonths: ['2024-02', '2024-01'] });
  expect(await receipts()).toHaveLength(1000);
  const { head } = await openArchive(OWNER);
  expect(head.readings).toEqual({ '2024-01': 0, '2024-02': 0, '2024-03': expect.any(Number) });

  past.receipts.unshift(...sold(600, '2024-04-09'));
  const later = { ...lists, fromDate: '2024-03', toDate: '2024-04' };
  expect(await sync(later)).toMatchObject({ outOfReachMonths: [] });
  past.receipts.unshift(...sold(1200, '2024-05-09'));
  expect(await sync({ ...later, toDate: '2024-05' })).toMatchObject({
    outOfReachMonths: ['2024-05', '2024-04', '2024-03'],
  });
  // What was read whole once stays so, unless an earlier version has noted it.
  const { readings } = (await openArchive(OWNER)).head;
  expect(readings!['2024-04']).toBeGreaterThan(0);
});

test('what an earlier version took for all receipts of a month is known to be a part', async () => {
  await saveArchive(OWNER, { statusSchemaVersion: 2, readings: { '2024-01': Date.now() } });
  past.receipts = Array.from({ length: 1001 }, (_, index) => ({
    ...{ uuid: `R${index}`, issuedAt: '2024-03-09T08:00:00Z', total: 114 },
  }));
  override = (path) => (path.includes('/receipts/search') ? { status: 403 } : undefined);
  await sync({ hydrateRaw: false, stampStatusSchema: true });
  const { head } = await openArchive(OWNER);
  expect(head).toMatchObject({ statusSchemaVersion: 3, readings: { '2024-01': 0 } });
});

test('days without receipts, of which the portal finds nothing, close those of no other month', async () => {
  past.receipts = Array.from({ length: 1500 }, (_, index) => ({
    ...{ uuid: `R${index}`, issuedAt: index < 1200 ? '2024-03-09T08:00:00Z' : '2024-01-09T08:00:00Z' },
    total: 114,
  }));
  const portal = portalOf(past);
  const fetchPortal: ArchiveSyncOptions['fetchPortal'] = async (_method, path) => {
    const answer = await portal(path);
    const isEmpty = path.includes('/receipts/search') && JSON.stringify(answer.body).includes('"result":[]');
    return isEmpty ? { status: 404 } : answer;
  };
  const february = { fromDate: '2024-02', toDate: '2024-02' };
  for (const range of [february, RANGE])
    expect(await sync({ ...range, hydrateRaw: false, fetchPortal })).toMatchObject({
      ...{ missingMonths: [], outOfReachMonths: [] },
    });
  expect(await receipts()).toHaveLength(1500);
});

test('pages of receipts that never answer keep back no other, and a lost network is still one', async () => {
  past.receipts = SHOP;
  const silent = ['R0', 'R10', 'R38', 'R39'];
  override = (path) =>
    silent.some((uuid) => path.includes(`/receipts/${uuid}/`)) ? { network: true } : undefined;
  for (const hydrateOnly of [false, true])
    expect(await sync({ hydrateOnly })).toMatchObject({ ok: true, unfinishedCount: silent.length });
  let isLost: boolean = false;
  override = (path) => {
    isLost ||= path.includes('/receipts/R');
    return isLost ? { network: true } : undefined;
  };
  expect(await sync()).toMatchObject({ ok: false, pausedNetwork: true });
});

test('a page that stands still until its call is given up is waited for once', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { uuid } = past.all.find(({ isBare }) => isBare)!;
  override = (path) => {
    if (!path.includes(uuid)) return undefined;
    vi.setSystemTime(Date.now() + 45_000);
    return { network: true };
  };
  expect(await sync()).toMatchObject({ ok: true, unfinishedCount: 1 });
  expect(calls.filter((path) => path.includes(uuid))).toHaveLength(1);
});

test('notes which months it read whole, empty ones too', async () => {
  past.all = [];
  override = (path) => (path.includes('issueDateFrom=2024-02') ? { status: 503 } : undefined);
  const before = Date.now();
  await sync();
  const { readings } = await loadArchive(OWNER);
  expect(readings).toEqual({ '2024-01': expect.any(Number), '2024-02': 0, '2024-03': expect.any(Number) });
  expect(readings!['2024-01']).toBeGreaterThanOrEqual(before);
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
  [
    'the same page again and again',
    { status: 200, body: { result: [{ uuid: 'ARCHIVED0000000101' }] } },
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

test('is as old as before when nothing was read', async () => {
  const { syncedAt } = await sync();
  vi.useFakeTimers({ toFake: ['Date'], now: syncedAt + 3_600_000 });
  let answers = 1;
  override = (path) => (isSearch(path) && answers-- > 0 ? undefined : { status: 401 });
  await sync();
  expect((await loadArchive(OWNER)).syncedAt).toBe(syncedAt);
  override = () => undefined;
  await sync();
  expect((await loadArchive(OWNER)).syncedAt).toBeGreaterThan(syncedAt);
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

test('a cancel keeps what was read, which nobody misread, and completes nothing more', async () => {
  let months = 0;
  const result = await sync({ onMonthDone: () => months++, isCancelled: () => months === 1 });
  expect(result).toMatchObject({ ok: true, cancelled: true, completedMonths: ['2024-03'] });
  expect(await stored()).toHaveLength(100);
  expect((await loadArchive(OWNER)).statusSchemaVersion).toBe(3);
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
