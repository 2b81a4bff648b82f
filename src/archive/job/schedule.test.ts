/*
 * Drives the scheduled archive sync by firing its alarm under a simulated clock, and checks which
 * months and documents it asks the portal for. Every test works through tick, which moves the
 * clock, listens to the requests and waits for the stored status. The archive and the clock carry
 * over from one tick to the next, so the expectations hold only in the order written.
 */
import 'fake-indexeddb/auto';
import '../../../tests/fakes/locks';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { openPortalTab } from '../../../tests/fakes/portal-tab';
import type { WorldRequest } from '../../../tests/world/system';
import { pastDocuments } from '../../../tests/world/tax-portal/gateway/archived-documents';
import { newLogin } from '../../../tests/world/tax-portal/login';
import type { TaxPortal } from '../../../tests/world/tax-portal/tax-portal';
import { usePlatform } from '../../shared/platform';
import { loadArchive } from '../archive';
import type { ArchiveAutoSyncConfig } from '../records';
import { runPortalArchiveSync } from './run-sync';
import { registerArchiveSchedule } from './schedule';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

const OWNER = '123456789';
let fake: FakePlatform;
let portal: TaxPortal;
let openReturns: string[];
let openYear: string[];

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  // Only Date is simulated and it stands still between ticks; setImmediate stays real, which the
  // waiting in tick needs.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2024-08-05T09:00:00Z') });
  fake = fakePlatform();
  portal = openPortalTab(fake);
  usePlatform(fake);
  openReturns = ['2024-07', '2024-06'];
  openYear = [];
  // Another tax number gets no open months, so a sync that asked for the wrong company would fail
  // the expectations.
  const ofOwner = (months: () => string[]) => async (owner: string) => (owner === OWNER ? months() : []);
  registerArchiveSchedule({ vat: ofOwner(() => openReturns), annual: ofOwner(() => openYear) });
});
afterEach(() => vi.useRealTimers());

/** What the portal was asked for at the next tick: the months of its lists, and single documents. */
async function tick(hours: number, lastAutoStatus = 'ok') {
  const now = Date.now() + hours * 3_600_000;
  vi.setSystemTime(now);
  portal.login = newLogin();
  const asked = { months: new Set<string>(), documents: [] as string[] };
  // Returning undefined leaves the answer to the portal; this handler just notes what was asked.
  const stopListening = portal.gateway.override(/./, ({ path, query }) => {
    if (query.issueDateFrom) asked.months.add(query.issueDateFrom.slice(0, 7));
    if (query.submissionDateFrom) asked.months.add(`since ${query.submissionDateFrom.slice(0, 10)}`);
    if (path.endsWith('/raw')) asked.documents.push(path.split('/').at(-2)!);
    return undefined;
  });
  fake.alarms.onAlarm.emit({ name: 'quorvalen-archive-auto-sync' });
  const config = () => fake.storage.local.records.quorvalen_archive_auto_sync as ArchiveAutoSyncConfig;
  // Firing the alarm gives nothing to await. The sync writes its time and its status together at
  // the end, so a time that has reached now means that the status is there as well.
  while (config().lastAutoSyncAt < now) await new Promise(setImmediate);
  expect(config()).toMatchObject({ lastAutoStatus });
  stopListening();
  return { months: [...asked.months], documents: asked.documents };
}

test('reads each month whole once a day, and a changed document in its list alone', async () => {
  const { past } = portal;
  past.all = pastDocuments(40, 4, '2024-05').map((one) => ({ ...one, isBare: false, status: 'Valid' }));
  const july = past.all.filter(({ issuedAt }) => issuedAt.startsWith('2024-07'));
  const [late, cancelled, unsettled] = july;
  late!.status = 'Submitted';
  unsettled!.status = 'Submitted';
  // May isn't asked for although the portal has documents of it: the archive is still empty, so
  // the present month counts as its first.
  expect(await tick(1)).toEqual({ months: ['2024-08', '2024-07', '2024-06'], documents: [] });

  late!.status = 'Valid';
  cancelled!.status = 'Cancelled';
  past.all.push({ ...july[3]!, uuid: 'NEW', internalId: 'NEW', isBare: true });
  const issuedAt = '2024-08-01T08:00:00Z';
  past.all.push({ ...july[4]!, uuid: 'TODAY', isBare: true, issuedAt, submittedAt: '2024-08-05T09:30:00Z' });
  // August was read an hour ago, so just the news since the day before are asked for. The new July
  // document has to wait until its month is read again tomorrow.
  expect(await tick(1)).toEqual({ months: ['since 2024-08-04'], documents: ['TODAY'] });
  expect(await tick(24)).toEqual({ months: ['2024-08', '2024-07', '2024-06'], documents: ['NEW'] });
  const { docs } = await loadArchive(OWNER);
  const statusOf = ({ uuid }: { uuid: string }) => docs.find((doc) => doc.uuid === uuid)?.status;
  expect([late!, cancelled!, unsettled!, { uuid: 'NEW' }].map(statusOf)).toEqual([
    'valid',
    'cancelled',
    'submitted',
    'valid',
  ]);

  openReturns = [];
  // June is settled now that no return is open, but July still holds a submitted document.
  expect((await tick(24)).months).toEqual(['2024-08', '2024-07']);
  unsettled!.status = 'Valid';
  // This tick still reads July and learns that the document is valid; from the next day on July is
  // left out.
  await tick(24);
  expect((await tick(24)).months).toEqual(['2024-08']);

  // The browser was closed for two months.
  openReturns = ['2024-09'];
  vi.setSystemTime(Date.parse('2024-10-20T09:00:00Z'));
  // September has an open return, and August was last read before it ended. June is the one
  // settled month of the day: it was read on 6 August, 75 days ago, and July two days later.
  expect((await tick(1)).months).toEqual(['2024-10', '2024-09', '2024-08', '2024-06']);
  expect((await tick(24)).months).toEqual(['2024-10', '2024-09', '2024-07']);
  expect((await tick(24)).months).toEqual(['2024-10', '2024-09']);
});

test('reads one settled month a day again, and marks what changed in it after all', async () => {
  const { past } = portal;
  past.all = pastDocuments(60, 15, '2023-01').map((one) => ({ ...one, isBare: false, status: 'Valid' }));
  vi.setSystemTime(Date.parse('2024-03-01T09:00:00Z'));
  openReturns = [];
  const range = { fromDate: '2023-02', toDate: '2024-02' };
  expect(await runPortalArchiveSync(range)).toMatchObject({ ok: true, missingMonths: [] });
  const settledOn = async (day: string) => {
    vi.setSystemTime(Date.parse(`${day}T08:00:00Z`));
    // The first month is the present one and is dropped. The second tick of the day must ask for
    // news alone, which shows that no further settled month is taken.
    const [, ...earlier] = (await tick(1)).months;
    expect((await tick(1)).months).toEqual([expect.stringContaining('since')]);
    return earlier;
  };
  // All were read on 1 March, 27 days ago, and a reading is believed for 28.
  expect(await settledOn('2024-03-28')).toEqual([]);

  const [cancelled, other] = past.all.filter(({ issuedAt }) => issuedAt.startsWith('2023-04'));
  cancelled!.status = 'Cancelled';
  past.all.push({ ...other!, uuid: 'LATE', internalId: 'LATE' });
  // January was never read; February and March 2023 belong to a return that is still open.
  openYear = ['2023-01', '2023-02', '2023-03', '2023-04'];
  // March 2024 was last read before its end. The settled months were all read at the same moment,
  // so the earliest comes first, which is February 2023.
  expect(await settledOn('2024-04-01')).toEqual(['2024-03', '2023-02']);
  expect(await settledOn('2024-04-02')).toEqual(['2023-03']);
  openYear = [];
  // Without the open year, the last twelve months begin with April 2023.
  expect(await settledOn('2024-04-03')).toEqual(['2023-04']);
  const late = (await loadArchive(OWNER)).docs.filter(({ lateAt }) => lateAt);
  expect(Object.fromEntries(late.map(({ uuid, status }) => [uuid, status]))).toEqual({
    [cancelled!.uuid]: 'cancelled',
    LATE: 'valid',
  });
});

test("asks seldom for a month that the portal doesn't give whole, and for all where it knows no news", async () => {
  portal.past.all = pastDocuments(40, 2, '2024-07');
  const isRefused = ({ query }: Pick<WorldRequest, 'query'>) =>
    query.submissionDateFrom || query.issueDateFrom?.startsWith('2024-07');
  portal.gateway.override(/search/, (request) => (isRefused(request) ? { status: 400 } : undefined));
  openReturns = ['2024-07'];
  expect((await tick(1, 'ARCHIVE_INCOMPLETE')).months).toEqual(['2024-08', '2024-07']);
  // The news are refused, so August is read whole instead. July was tried one hour ago and is left
  // alone; at the next tick seven hours have passed, more than the six it has to wait.
  expect((await tick(1)).months).toEqual(['since 2024-08-04', '2024-08']);
  expect((await tick(6, 'ARCHIVE_INCOMPLETE')).months).toContain('2024-07');
});
