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
import { registerArchiveSchedule } from './schedule';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

const OWNER = '123456789';
let fake: FakePlatform;
let portal: TaxPortal;
let openReturns: string[];

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2024-08-05T09:00:00Z') });
  fake = fakePlatform();
  portal = openPortalTab(fake);
  usePlatform(fake);
  openReturns = ['2024-07', '2024-06'];
  registerArchiveSchedule(async (owner) => (owner === OWNER ? openReturns : []));
});
afterEach(() => vi.useRealTimers());

/** What the portal was asked for at the next tick: the months of its lists, and single documents. */
async function tick(hours: number, lastAutoStatus = 'ok') {
  const now = Date.now() + hours * 3_600_000;
  vi.setSystemTime(now);
  portal.login = newLogin();
  const asked = { months: new Set<string>(), documents: [] as string[] };
  const stopListening = portal.gateway.override(/./, ({ path, query }) => {
    if (query.issueDateFrom) asked.months.add(query.issueDateFrom.slice(0, 7));
    if (query.submissionDateFrom) asked.months.add(`since ${query.submissionDateFrom.slice(0, 10)}`);
    if (path.endsWith('/raw')) asked.documents.push(path.split('/').at(-2)!);
    return undefined;
  });
  fake.alarms.onAlarm.emit({ name: 'quorvalen-archive-auto-sync' });
  const config = () => fake.storage.local.records.quorvalen_archive_auto_sync as ArchiveAutoSyncConfig;
  await expect.poll(() => config().lastAutoSyncAt).toBeGreaterThanOrEqual(now);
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
  expect(await tick(1)).toEqual({ months: ['2024-08', '2024-07', '2024-06'], documents: [] });

  late!.status = 'Valid';
  cancelled!.status = 'Cancelled';
  past.all.push({ ...july[3]!, uuid: 'NEW', internalId: 'NEW', isBare: true });
  const issuedAt = '2024-08-01T08:00:00Z';
  past.all.push({ ...july[4]!, uuid: 'TODAY', isBare: true, issuedAt, submittedAt: '2024-08-05T09:30:00Z' });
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
  expect((await tick(24)).months).toEqual(['2024-08', '2024-07']);
  unsettled!.status = 'Valid';
  await tick(24);
  expect((await tick(24)).months).toEqual(['2024-08']);

  // The browser was closed for two months.
  openReturns = ['2024-09'];
  vi.setSystemTime(Date.parse('2024-10-20T09:00:00Z'));
  expect((await tick(1)).months).toEqual(['2024-10', '2024-09', '2024-08']);
  expect((await tick(24)).months).toEqual(['2024-10', '2024-09']);
});

test("asks seldom for a month that the portal doesn't give whole, and for all where it knows no news", async () => {
  portal.past.all = pastDocuments(40, 2, '2024-07');
  const isRefused = ({ query }: Pick<WorldRequest, 'query'>) =>
    query.submissionDateFrom || query.issueDateFrom?.startsWith('2024-07');
  portal.gateway.override(/search/, (request) => (isRefused(request) ? { status: 400 } : undefined));
  openReturns = ['2024-07'];
  expect((await tick(1, 'ARCHIVE_INCOMPLETE')).months).toEqual(['2024-08', '2024-07']);
  expect((await tick(1)).months).toEqual(['since 2024-08-04', '2024-08']);
  expect((await tick(6, 'ARCHIVE_INCOMPLETE')).months).toContain('2024-07');
});
