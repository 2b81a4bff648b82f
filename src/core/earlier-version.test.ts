import { readFileSync } from 'node:fs';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeBackupDevice } from '../../tests/fakes/backup-device';
import { booksThread } from '../../tests/fakes/books-thread';
import { fakeRunWorld } from '../../tests/fakes/run';
import { layOut, type StoredDevice } from '../../tests/fakes/stored-device';
import type { SentReceipt } from '../../tests/world/tax-portal/gateway/receipts';
import type { SentDocument } from '../../tests/world/tax-portal/gateway/sent-documents';
import { booksLoader } from '../accounting/books';
import { THIS_YEAR } from '../accounting/period/periods';
import type { VaultSnapshot } from '../backup/envelope/snapshot';
import { restoreWithSafetyBackups } from '../backup/restore';
import { ownRecord } from '../company/own-records';
import { connectionMessages } from '../connect/connections/operations';
import { savedMapping } from '../connect/upload/saved-mappings';
import { isWithholding } from '../documents/line-taxes';
import { KEY_LOCAL_ITEM_MAP } from '../item-codes/item-map';
import { openConnSecret } from '../localfirst/connector-secrets';
import type { LocalQueueItem } from '../localfirst/queue/records';
import { localAdapterOf, syncCustomerLocalRuntime } from '../localfirst/queue/runtime';
import { loadItems } from '../localfirst/queue/store';
import { localSettings } from '../localfirst/settings';
import { useDeviceQueue } from '../queue/chosen-queue';
import { isReadyForReview } from '../queue/item';
import { KEY_CONNECTOR_RULES, type QueueItem, tableOf } from '../queue/records';
import { type QueueRecords, type QueueRow, queueTable } from '../queue/table';
import { runCycle } from '../runner/cycle/cycle';
import { groupBy } from '../shared/group-by';
import { usePlatform } from '../shared/platform';
import { type Fields, fieldsOf } from '../shared/records';
import type { AccountRecord } from './account/account-record';
import { clearHalt } from './sign-gate/clear-halt';

vi.mock('../shared/pause', () => ({ pause: async () => undefined }));

/**
 * Written by version 0.1.12 in Chromium, with what stood on the portal and at the account server's fence by then.
 * It can't be written anew: later versions have to read what that one left on its owners' computers.
 */
interface EarlierDevice extends StoredDevice {
  at: number;
  portal: SentDocument[];
  receipts: SentReceipt[][];
  fences: [string, never][];
}
const earlier: EarlierDevice = JSON.parse(readFileSync('tests/fixtures/device-0.1.12.json', 'utf8'));
/** Its account was linked here for a while. */
const OTHER_COMPANY = { id: '13', formerId: '' };
/** The columns of the file that the owner took in. */
const UPLOADED = ['Invoice No', 'Date', 'Customer', 'Customer tax ID', 'Item', 'Item code', 'Qty', 'Price'];

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: earlier.at });
  useDeviceQueue(null);
  return () => {
    vi.useRealTimers();
    useDeviceQueue(null);
  };
});

async function afterUpdate() {
  const device = fakeBackupDevice();
  await layOut(earlier, device.platform);
  // An update paints the table anew.
  await device.platform.storage.local.remove(['quorvalen_q_items', 'quorvalen_q_items_painter']);
  return device;
}

async function onNewComputer() {
  const device = fakeBackupDevice();
  const { quorvalen_account, quorvalen_sync_token } = earlier.local;
  await device.store({ quorvalen_account, quorvalen_sync_token });
  const [[, backup] = []] = earlier.databases.quorvalen_vault_backups_db!.stores.snapshots!.records;
  const card = { recoveryKey: String(earlier.sync.quorvalen_vault_auto_key) };
  expect(await restoreWithSafetyBackups(backup as VaultSnapshot, card)).toMatchObject({ ok: true });
  return device;
}

const WAYS = [
  ['after an update', afterUpdate],
  ['on a new computer, from the backup', onNewComputer],
] as const;

type AnyDevice = Pick<Awaited<ReturnType<typeof afterUpdate>>, 'local'>;

/** The queue of the linked account, as the worker's start brings it up. */
async function queueOf(device: AnyDevice) {
  const account = device.local().quorvalen_account as unknown as AccountRecord;
  await syncCustomerLocalRuntime(account);
  const queue = (await localAdapterOf(account))!;
  await queue.ready();
  return queue;
}

test.each(WAYS)('%s every invoice stands as it was left', async (_, start) => {
  const device = await start();
  const queue = await queueOf(device);
  const { rows } = queueTable(device.local() as QueueRecords, 'all');
  const numbers = (isMeant: (row: QueueRow) => boolean) =>
    rows.flatMap((row) => (isMeant(row) ? row.item.internal_id : [])).sort();
  const stand = [...groupBy(rows, ({ label }) => label.key)];
  // The run that waits with its claim stays on its device.
  const [waiting, entering] = start === afterUpdate ? [['Q-signing'], []] : [[], ['Q-signing']];
  expect(Object.fromEntries(stand.map(([key, of]) => [key, numbers((row) => of.includes(row))]))).toEqual({
    new: ['12-1201', '13', '14', 'INV/2026/5', 'Q-note', 'Q-review', 'RINV/2026/3', 'X-2'],
    'needs-map': ['INV/2026/2'],
    approved: ['Q-approved', ...waiting, 'R-approved'],
    entering: ['Q-posting', ...entering],
    sent: ['Q-submitted', 'R-submitted'],
    valid: ['Q-valid', 'R-valid'],
    cancelled: ['Q-cancelled'],
    rejected: ['Q-rejected'],
    problem: ['11', 'INV/2026/4', 'Q-duplicate', 'Q-held', 'Q-invalid', 'Q-lost', 'Q-taken', 'R-invalid'],
  });
  expect(numbers(({ item }) => isReadyForReview(item))).toEqual(numbers(({ label }) => label.key === 'new'));
  expect(numbers(({ cancellable }) => cancellable !== '')).toEqual(['Q-valid']);
  expect(numbers(({ isLost }) => isLost)).toEqual(['Q-lost']);
  for (const { detail, ...row } of Object.values(
    earlier.local.quorvalen_q_items as Record<string, QueueItem>,
  )) {
    // That version counted what was withheld as VAT.
    const isWithheld = row.document?.taxTotals?.some(isWithholding);
    expect(tableOf(device.local())[row.id]).toMatchObject(isWithheld ? row : { ...row, detail });
  }

  const before = Object.values(earlier.local.quorvalen_local_queue as Record<string, LocalQueueItem>);
  // A claim is that of the device which made it.
  for (const { claim_token: _, ...item } of before)
    if (item.company_id === '12') expect(queue.item(item.id)).toMatchObject(item);
  const [other] = (await loadItems(OTHER_COMPANY)).items.values();
  expect(other).toMatchObject({ internal_id: 'Q-review', document: { totalAmount: 113.886 } });

  // What had left the queue comes in no second time.
  const settled = Object.values(earlier.local).filter((record) => fieldsOf(record).content_hash);
  expect(settled).toHaveLength(4);
  for (const reply of await queue.putAll(settled)) expect(reply).toMatchObject({ duplicate: true });
});

test.each(WAYS)('%s systems, settings and logins are there', async (_, start) => {
  const device = await start();
  const { company } = await queueOf(device);
  const list = await connectionMessages['local-connect-list'].handle({ params: {} }, {});
  expect(list).toMatchObject({ body: { connections: earlier.local.quorvalen_connect_conns } });
  const keys = ['odoo', 'woocommerce', 'json_local'].map((kind) => openConnSecret(company, kind));
  expect(await Promise.all(keys)).toMatchObject([
    { apiKey: 'odoo-secret-key', origin: 'https://odoo.delta.example' },
    { consumerKey: 'ck_0123456789abcdef', consumerSecret: 'cs_fedcba9876543210' },
    { token: 'feed-secret' },
  ]);
  expect(await localSettings(company)).toMatchObject({
    pos: { device_serial: 'POS-7', activity_code: '4711' },
  });
  expect(await ownRecord(KEY_CONNECTOR_RULES)).toMatchObject({
    odoo: { auto_approve: true, doc_kind: 'auto' },
  });
  expect(await ownRecord(KEY_CONNECTOR_RULES, OTHER_COMPANY)).toMatchObject({ woo: { doc_kind: 'receipt' } });
  expect(await ownRecord(KEY_LOCAL_ITEM_MAP)).toMatchObject({ 'OIL-1': { egs_code: 'EG-123456789-1001' } });
  expect(await savedMapping(UPLOADED)).toMatchObject({ fields: { unit_price: 'Price' }, vat_default: true });
  expect(await device.answer({ type: 'vault-cred-export' })).toMatchObject({
    portalCred: { email: 'mona@delta-trade.example', password: 'كلمة-السر-7', enabled: true },
  });
});

test.each(WAYS)('%s the books of both companies say the same', async (_, start) => {
  await start();
  const load = booksLoader(booksThread());
  const figuresOf = async (rin: string) => {
    const { ask, company, records } = (await load(rin))!;
    const all = { scope: 'all', side: 'all', balance: 'all', q: '' } as const;
    const month = { period: '2026-11', dateFormat: 'DD.MM.YYYY', includeTechHeader: false } as const;
    const { rows } = await ask('ledger', { period: THIS_YEAR, filter: {} });
    const { customers } = await ask('parties', { period: THIS_YEAR, ...all });
    return {
      company: company.name,
      documents: rows.map(({ internalId, totalAmount }) => [internalId, totalAmount]),
      expenses: (await ask('expenses', THIS_YEAR)).total,
      depreciation: (await ask('assets', THIS_YEAR)).totalYearDepreciation,
      salaries: (await ask('payroll', month.period)).totalNetMonthly,
      withheld: (await ask('form41', '2026-Q4')).entries.map(({ wht, excluded }) => (excluded ? 0 : wht)),
      paid: customers.paid,
      sheet: (await ask('uploadSheets', month)).rows.sales.map(({ docTyp, address }) => [docTyp, address]),
      filed: Object.entries(records.filings).map(([name, { receiptNo }]) => [name, receiptNo]),
      claims: records.sapSnapshot?.summary.openClaimsAmount,
      read: Object.keys(records.sapAlertState),
      rate: records.prefs.fxRates.USD,
    };
  };
  expect(await figuresOf('123456789')).toEqual({
    // On a new computer the portal tells the name with the next run.
    company: expect.stringMatching(/^(شركة الدلتا للتجارة والتوريدات|شركتي \(123456789\))$/),
    documents: [
      ['INV-4', 473.91],
      ['INV-3', 384.83],
      ['INV-2', 294.55],
      ['INV-1', 204.28],
      ['INV-0', 114],
      ['INV-5', 285],
      ['M-1', 3315.75],
    ],
    expenses: 20_000,
    depreciation: 12_000,
    salaries: 9731.5,
    withheld: [500, 500, 0],
    paid: 75.5,
    sheet: [['1', '12 شارع النيل']],
    filed: [
      ['vat10:2026-09', '600000'],
      ['vat10:2026-10', '600001'],
      ['vat10:2026-11', ''],
      ['wht41:2026-Q3', 'Q3-77'],
    ],
    claims: 1960,
    read: ['sap_claims:open'],
    rate: 48.5,
  });
  expect(await figuresOf('310000002')).toMatchObject({
    company: 'Cairo Fresh Markets',
    documents: [['B-1', 570]],
    expenses: 9000,
    salaries: 0,
  });
});

test('the next run enters what was approved, and nothing a second time', async () => {
  const { platform, portal, account } = fakeRunWorld();
  const { records } = platform.storage.local;
  const { quorvalen_sync_token } = records;
  await layOut(earlier, platform);
  Object.assign(records, { quorvalen_sync_token });
  usePlatform(platform);
  portal.sent.all = structuredClone(earlier.portal);
  portal.sent.verdict = 'Valid';
  portal.receipts.batches.push(...earlier.receipts);
  for (const [name, fence] of earlier.fences) account.state.fences.set(name, fence);

  const queue = await queueOf({ local: () => records as Record<string, Fields> });
  vi.setSystemTime(earlier.at + 31 * 60_000);
  await clearHalt();
  await runCycle('manual');
  const added = portal.sent.all.slice(earlier.portal.length).map(({ internalId }) => internalId);
  expect(added).toEqual(['Q-signing', 'Q-approved']);
  const [receipts] = portal.receipts.batches.slice(earlier.receipts.length);
  expect(receipts!.map(({ header }) => header.receiptNumber)).toEqual(['R-approved']);
  const statuses = queue.items().map(({ internal_id, status }) => [internal_id, status]);
  expect(Object.fromEntries(statuses)).toMatchObject({
    'Q-signing': 'valid',
    'Q-approved': 'valid',
    'Q-posting': 'submitted',
    'Q-lost': 'attention',
    'R-approved': 'submitted',
  });
});
