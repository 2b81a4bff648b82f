import 'fake-indexeddb/auto';
import '../../../tests/fakes/locks';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { openPortalTab } from '../../../tests/fakes/portal-tab';
import { sheetTotals } from '../../../tests/fakes/sheet-totals';
import type { ArchivedDocument } from '../../../tests/world/tax-portal/gateway/archived-documents';
import { newLogin } from '../../../tests/world/tax-portal/login';
import type { TaxPortal } from '../../../tests/world/tax-portal/tax-portal';
import { readStamp } from '../../archive/archive';
import { registerArchiveSchedule } from '../../archive/job/schedule';
import type { ArchiveAutoSyncConfig } from '../../archive/records';
import { usePlatform } from '../../shared/platform';
import { companyRecord } from '../../shared/storage';
import { filedToday } from '../../tax-engine/filings/filing-records';
import { normalizeManualDocument } from '../../tax-engine/manual-document';
import { enumerateMonths, quarterOfDate, shiftYmStr } from '../../tax-engine/periods';
import { openVatMonths, openYearMonths } from '../open-returns';
import { coverageOf } from '../period/coverage';
import { BOOKS, readBooks } from '../records';
import { archiveOf } from '../thread/archived-documents';
import { openBooks } from '../thread/open-books';
import { outlineOf } from '../thread/outline';
import { annualReturn } from './annual-return';
import { vatReturn } from './vat-return';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

const OWNER = '123456789';
let fake: FakePlatform;
let portal: TaxPortal;

/** One company's life: each test goes on where the one before ended. */
beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2024-10-01T09:00:00Z') });
  fake = fakePlatform();
  portal = openPortalTab(fake);
  usePlatform(fake);
  registerArchiveSchedule({ vat: openVatMonths, annual: openYearMonths });

  const rent = { id: 'rent', category: 'rent', amount: 3333.33, startDate: '2024-11-05', whtRate: 5 };
  await companyRecord(BOOKS.expenses, OWNER).change(() => [{ ...rent, frequency: 'monthly' }]);
  const employee = { id: '1', name: 'منى', nationalId: '', insuranceNo: '', grossMonthly: 7777.77 };
  await companyRecord(BOOKS.employees, OWNER).change(() => [{ ...employee, firstMonth: '2024-12' }]);
  await companyRecord(BOOKS.prefs, OWNER).change(() => ({ hasEmployees: true }));
});
afterAll(() => void vi.useRealTimers());

/** The hourly sync, as it first runs on a day. */
async function syncOn(day: string): Promise<void> {
  vi.setSystemTime(Date.parse(`${day}T09:00:00Z`));
  portal.login = newLogin();
  fake.alarms.onAlarm.emit({ name: 'quorvalen-archive-auto-sync' });
  const config = () => fake.storage.local.records.quorvalen_archive_auto_sync as ArchiveAutoSyncConfig;
  while (config().lastAutoSyncAt < Date.now()) await new Promise(setImmediate);
  expect(config()).toMatchObject({ lastAutoStatus: 'ok' });
}

/** Sales and purchases by turns; some in part without VAT, some withheld from, some credit notes. */
function documentsOf(month: string, seed: number): ArchivedDocument[] {
  return Array.from({ length: 14 }, (_, index) => {
    const net = 10_007 + (((seed * 14 + index) * 1_103_515_245) % 4_000_003);
    const exempt = index % 5 === 3 ? Math.floor(net / 3) : 0;
    const number = `${month.replace('-', '')}${100 + index}`;
    return {
      ...{ uuid: `D${number}`, internalId: number, isSent: index % 2 === 0 },
      issuedAt: `${month}-${String(1 + index * 2).padStart(2, '0')}T10:00:00Z`,
      ...{ net, exempt, vat: Math.round((net - exempt) * 0.14) },
      withheld: index % 4 === 1 || index % 6 === 2 ? Math.round(net / 100) : 0,
      ...(index % 7 === 6 && { type: 'C' as const }),
      ...{ status: 'Valid' as const, isBare: index === 5 },
    };
  });
}

/** What the portal's valid documents come to, in pounds. */
function onPortal(isSent: boolean, isIn: (month: string) => boolean) {
  const counted = portal.past.all.filter(
    (doc) => doc.status === 'Valid' && doc.isSent === isSent && isIn(doc.issuedAt.slice(0, 7)),
  );
  const sum = (figure: 'net' | 'vat' | 'withheld') =>
    counted.reduce((total, doc) => total + (doc.type === 'C' ? -1 : 1) * (doc[figure] ?? 0), 0) / 100;
  return { net: sum('net'), vat: sum('vat'), withheld: sum('withheld') };
}

const booksNow = async () => openBooks(OWNER, await archiveOf(OWNER).documents(), await readBooks(OWNER));

const MONTHS = enumerateMonths('2024-10', '2025-12').map(({ key }) => key);
let credit = 0;

test.each(MONTHS)('%s agrees by itself, whatever came, changed or was cancelled late', async (month) => {
  const seed = MONTHS.indexOf(month);
  const [late, cancelled, refused, unsettled, signed, ...others] = documentsOf(month, seed);
  // Written in the books, sent to signing, and back from the portal.
  const { internalId, issuedAt, net } = signed!;
  const written = normalizeManualDocument({ internalId, dateIssued: issuedAt, unitPrice: net / 100 });
  await companyRecord(BOOKS.manualDocs, OWNER).change((stored = []) => [
    { ...written, signingRequestedAt: Date.parse(issuedAt) },
    ...stored,
  ]);
  // A month with one is read again because of it alone.
  if (seed % 2) unsettled!.status = 'Submitted';
  portal.past.all.push(cancelled!, refused!, unsettled!, signed!, ...others);
  await syncOn(`${month}-28`);

  const next = shiftYmStr(month, 1);
  await syncOn(`${next}-01`);
  portal.past.all.push(late!);
  cancelled!.status = 'Cancelled';
  refused!.status = 'Rejected';
  unsettled!.status = 'Valid';
  await syncOn(`${next}-20`);

  const books = await booksNow();
  const [sales, purchases] = [true, false].map((isSent) => onPortal(isSent, (key) => key === month));
  const { form } = vatReturn(books, { period: month, credit: null });
  expect(form).toMatchObject({ salesNet: sales!.net, outputVat: sales!.vat, inputVat: purchases!.vat });
  const balance = Math.round((sales!.vat - purchases!.vat - credit) * 100) / 100;
  credit = Math.max(-balance, 0);
  expect([form.netPayable, form.carryForwardCredit]).toEqual([Math.max(balance, 0), credit]);
  for (const declared of await sheetTotals(books, month))
    expect(declared).toMatchObject({ sales: { vat: sales!.vat }, purchases: { vat: purchases!.vat } });

  const { readings = {}, syncedAt } = (await readStamp(OWNER))!;
  expect(coverageOf('vat10', month, { outline: outlineOf(books), readings, syncedAt })).toBe('whole');
  const filed = { [`vat10:${month}`]: filedToday() };
  await companyRecord(BOOKS.filings, OWNER).change((filings) => ({ ...filings, ...filed }));
});

test.each(['2024', '2025'])('the statement and accounts of %s hold what its months do', async (year) => {
  const books = await booksNow();
  const [sales, purchases] = [true, false].map((isSent) => onPortal(isSent, (key) => key.startsWith(year)));
  const annual = annualReturn(books, year);
  expect([annual.netSales, annual.portalPurchases, annual.salesWhtCredit]).toEqual([
    ...[sales!.net, purchases!.net, sales!.withheld],
  ]);
  const { accounts, balanced } = books.trialBalance({ fromYm: `${year}-01`, toYm: `${year}-12` });
  const sum = (codes: RegExp) =>
    accounts.reduce((total, { code, balance }) => total + (codes.test(code) ? balance : 0), 0);
  expect(balanced).toBe(true);
  expect(sum(/^[45]/)).toBeCloseTo(-annual.booksNetProfit);
  const quarters = new Set(MONTHS.map(quarterOfDate).filter((quarter) => quarter.startsWith(year)));
  const declared = [...quarters].reduce((total, quarter) => total + books.form41(quarter).totalWht, 0);
  expect(sum(/^2202/)).toBeCloseTo(-declared);
  expect(declared).toBeCloseTo(purchases!.withheld + 166.67 * (year === '2024' ? 2 : 12));
});
