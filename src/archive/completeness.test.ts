import 'fake-indexeddb/auto';
import '../../tests/fakes/locks';
import { beforeEach, expect, test, vi } from 'vitest';
import { portalOf } from '../../tests/fakes/past-documents';
import { fakePlatform } from '../../tests/fakes/platform';
import { ArchivedDocuments, pastDocuments } from '../../tests/world/tax-portal/gateway/archived-documents';
import type { PortalResult } from '../portal/calls/answers';
import { usePlatform } from '../shared/platform';
import { loadArchive } from './archive';
import { checkMonthCompleteness } from './completeness';

const OWNER = '123456789';
/** So many rows the portal gives at once, however many it is asked for. */
const PAGE = 10;
let rows: { uuid: string }[];
let failing: RegExp | null;
/** The portal wants its own token back in place of a page's number. */
let givesTokens: boolean;
let fullDocuments: number;

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  usePlatform(fakePlatform());
  failing = null;
  givesTokens = false;
  fullDocuments = 0;
  rows = Array.from({ length: 25 }, (_, index) => row(`U${index}`, '2024-03-15T10:00:00Z'));
});

const taxableItems = [{ taxType: 'T1', subType: 'V009', rate: 14, amount: 14 }];
const LINES = [{ description: 'Tea', netTotal: 100, total: 114, taxableItems }];

function row(uuid: string, dateTimeIssued: string) {
  return {
    uuid,
    issuerId: OWNER,
    receiverId: '987654321',
    dateTimeIssued,
    status: 'Valid',
    total: 114,
    netAmount: 100,
    invoiceLines: LINES,
  };
}

function fullDocument(uuid: string): PortalResult {
  fullDocuments++;
  const document = { invoiceLines: LINES };
  return { status: 200, body: { ...rows.find((one) => one.uuid === uuid), document } };
}

const check = (portal = fewDocuments) =>
  checkMonthCompleteness({
    ...{ taxRin: OWNER, monthKey: '2024-03-15', pageDelayMs: 0, jitterMs: 1, backoffUnitMs: 1 },
    fetchPortal: (_method, path) => portal(path),
  });

async function fewDocuments(path: string): Promise<PortalResult> {
  if (failing?.test(path)) return { status: 503 };
  const { pathname, searchParams: query } = new URL(path, 'https://portal.example');
  const [, uuid] = /(\w+)\/raw$/.exec(pathname) ?? [];
  if (uuid) return fullDocument(uuid);
  if (query.get('direction') !== 'Sent') return { status: 200, body: { result: [] } };
  const first = givesTokens
    ? Number(query.get('continuationToken'))
    : (Number(query.get('pageNo')) - 1) * PAGE;
  const end = first + PAGE;
  const continuationToken = end < rows.length ? String(end) : 'EndofResultSet';
  const metadata = givesTokens ? { continuationToken } : { totalPages: 3 };
  return { status: 200, body: { result: rows.slice(first, end), metadata } };
}

test('a month of three pages is complete only after all of them', async () => {
  expect(await check()).toMatchObject({ complete: true, sentCount: 25, addedCount: 25 });
  failing = /issueDateFrom.*Sent.*pageNo=3/;
  expect(await check()).toMatchObject({ complete: false, gates: { sent: false, submissionDate: true } });
});

test('keeps the lines of the full documents, asks for none twice, and says which it did not get', async () => {
  rows = rows.slice(0, 5).map((full) => ({ ...full, invoiceLines: [] }));
  failing = /U[34]\/(raw|details)/;
  expect(await check()).toMatchObject({ complete: false, unfinishedCount: 2, gates: { sent: true } });
  failing = null;
  expect(await check()).toMatchObject({ complete: true, unfinishedCount: 0 });
  expect(await check()).toMatchObject({ complete: true });
  expect(fullDocuments).toBe(5);
  for (const { taxSubTypes, lines } of (await loadArchive(OWNER)).docs) {
    expect(taxSubTypes).toEqual(['V009']);
    expect(lines).toMatchObject([{ desc: 'Tea', subType: 'V009' }]);
  }
});

test('goes from page to page by the token that the portal gives', async () => {
  givesTokens = true;
  expect(await check()).toMatchObject({ complete: true, sentCount: 25 });
});

test('has all of a month and nothing of others, however the portal counts its days and pages', async () => {
  const past = new ArchivedDocuments();
  Object.assign(past, { lastDay: 'midnight in Egypt', mostRows: 10, isCounting: false });
  past.all = pastDocuments(60, 1, '2024-03');
  const days = ['2024-02-29T23:59:59Z', '2024-03-31T23:59:59Z', '2024-04-01T00:00:00Z'];
  for (const [index, issuedAt] of days.entries()) past.all[index]!.issuedAt = issuedAt;
  const portal = portalOf(past);
  expect(await check(portal)).toMatchObject({ complete: true, totalMonthDocs: 58, addedCount: 58 });
});

test('a month with receipts is complete once the portal has told their VAT', async () => {
  const past = new ArchivedDocuments();
  past.all = pastDocuments(6, 1, '2024-03');
  past.receipts = past.all.map(({ uuid, issuedAt }) => ({ uuid: `R${uuid}`, issuedAt, total: 114, vat: 14 }));
  // What another shop has sold costs its total, whatever it holds of tax.
  past.receipts.push({ uuid: 'OTHER', issuedAt: past.all[0]!.issuedAt, total: 114, isReceived: true });
  const { receiptPages } = past;
  past.receiptPages = {};
  expect(await check(portalOf(past))).toMatchObject({ complete: false, unfinishedCount: 6 });
  past.receiptPages = receiptPages;
  expect(await check(portalOf(past))).toMatchObject({ complete: true, totalMonthDocs: 13 });
});
