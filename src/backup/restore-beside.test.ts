import { beforeEach, expect, test, vi } from 'vitest';
import { ACCOUNT, fakeBackupDevice } from '../../tests/fakes/backup-device';
import { companyOf } from '../company/company';
import { openConnSecret, sealConnSecret } from '../localfirst/connector-secrets';
import { toUiQueueItem } from '../localfirst/queue/row';
import { loadItems } from '../localfirst/queue/store';
import { qAutoApprove } from '../queue/approval/auto-approve';
import type { Fields } from '../shared/records';
import { localArea, storageGet } from '../shared/storage';
import { autoBackup } from './back-up';
import { cloudSnapshots, pullSnapshot } from './cloud';
import { backupEngine } from './engine';
import { hideLockedBackup, LOCKED_BACKUP_KEYS, lockedBackup } from './locked-backup';
import { snapshotHeads } from './timeline';

const COMPANY = companyOf(ACCOUNT);
const quickly = { iterations: 1000 };
const KEYS = { apiKey: '', consumerKey: '', consumerSecret: '', token: '', origin: '' };

let device: ReturnType<typeof fakeBackupDevice>;
beforeEach(() => {
  device = fakeBackupDevice();
});
const local = () => device.local();

async function snapshot(): Promise<string> {
  const made = await autoBackup('', 'manual', quickly);
  if (!made.ok || made.skipped) throw new Error(JSON.stringify(made));
  return made.envelope.snapshotId;
}

/** The owner's browser brings him the key, so that his data opens; he puts off the offer, and works on. */
async function workOn(records: Fields): Promise<void> {
  device.replace(device.platform.storage.sync.records);
  await device.store(records);
  await snapshot();
  await hideLockedBackup();
}
const restore = (id: string) => backupEngine.restoreSnapshot(id, quickly);

const FILED = { filed: true, receiptNo: '7', filedAt: '2026-10-01' };
const OPEN = { filed: false, receiptNo: '', filedAt: '' };
const odoo = (url: string, more = {}) => ({ id: 'loc-odoo', kind: 'odoo', url, summary: {}, ...more });
const shop = { id: 'loc-woocommerce', kind: 'woocommerce', url: 'https://shop.example', summary: {} };

/** What the lost computer had, what its owner has by now, and what he finds after his restore. */
const LIVES: Record<string, [former: unknown, here: unknown, both: unknown]> = {
  quorvalen_filings_100: [
    { 'vat10:2026-09': FILED, 'vat10:2026-10': OPEN, 'vat10:2026-11': { ...FILED, receiptNo: '8' } },
    { 'vat10:2026-09': OPEN, 'vat10:2026-10': FILED, 'vat10:2026-11': FILED },
    { 'vat10:2026-09': FILED, 'vat10:2026-10': FILED, 'vat10:2026-11': FILED },
  ],
  quorvalen_acc_prefs_100: [
    {
      vatFrequency: 'monthly',
      entityType: 'natural_101',
      priorLoss: 9,
      carriedLosses: { 2024: 1, 2025: 2 },
      userLockedFields: { entityType: true },
      hasEmployees: true,
    },
    {
      vatFrequency: 'quarterly',
      hasEmployees: false,
      entityType: 'corp_106',
      sapCalibratedAt: 5,
      fxRates: { USD: 50 },
      carriedLosses: { 2025: 3 },
    },
    {
      ...{ vatFrequency: 'quarterly', entityType: 'natural_101', priorLoss: 9, sapCalibratedAt: 5 },
      ...{
        fxRates: { USD: 50 },
        carriedLosses: { 2024: 1, 2025: 3 },
        userLockedFields: { entityType: true },
        hasEmployees: true,
      },
    },
  ],
  quorvalen_acc_prefs_200: [
    { hasEmployees: false, userLockedFields: { hasEmployees: true } },
    { hasEmployees: true },
    { hasEmployees: true },
  ],
  ...Object.fromEntries(
    ['wht41_ov_100', 'sap_ov_100', 'addr_overrides_100', 'local_item_map', 'connector_rules'].map((name) => [
      `quorvalen_${name}`,
      [
        { a: { old: 1 }, b: { old: 1 } },
        { b: { here: 1 }, c: { here: 1 } },
        { a: { old: 1 }, b: { here: 1 }, c: { here: 1 } },
      ],
    ]),
  ),
  quorvalen_local_settings: [
    { tax_type: 'T1', doc_kind: 'receipt', pos: { branch_code: '1', device_serial: 'OLD' } },
    { tax_type: 'T1', doc_kind: 'invoice', pos: { branch_code: '', device_serial: '' } },
    { tax_type: 'T1', doc_kind: 'invoice', pos: { branch_code: '1', device_serial: 'OLD' } },
  ],
  quorvalen_connect_conns: [
    [odoo('https://old.example'), shop, { ...shop, company_id: '13' }],
    [odoo('https://new.example', { company_id: '12' })],
    [odoo('https://new.example', { company_id: '12' }), shop, { ...shop, company_id: '13' }],
  ],
  quorvalen_company_profile: [{ activities: ['1'] }, { activities: ['2'] }, { activities: ['2'] }],
  quorvalen_connect_mappings: [
    [{ shape: 'a', old: 1 }, { shape: 'b' }],
    [{ shape: 'a' }],
    [{ shape: 'b' }, { shape: 'a' }],
  ],
  quorvalen_mode: ['auto', 'review', 'review'],
  quorvalen_sap_sync_100: [{ syncedAt: 5 }, { syncedAt: 9 }, { syncedAt: 9 }],
  quorvalen_sap_sync_200: [{ syncedAt: 9 }, { syncedAt: 5 }, { syncedAt: 9 }],
  quorvalen_expenses_100: [
    [{ id: 'rent', amount: 5 }],
    [{ id: 'taxi', amount: 9 }],
    [
      { id: 'taxi', amount: 9 },
      { id: 'rent', amount: 5 },
    ],
  ],
  quorvalen_active_acc_rin: ['100', '200', '200'],
};
const life = (which: 0 | 1 | 2) =>
  Object.fromEntries(Object.entries(LIVES).map(([record, lives]) => [record, lives[which]]));

test('an owner who put his backup off and worked on finds both lives whole, whichever snapshots he takes', async () => {
  await device.store(life(0));
  for (const kind of ['odoo', 'woocommerce']) await sealConnSecret(COMPANY, kind, { ...KEYS, apiKey: 'old' });
  const login = { email: 'mona@nile.example', enabled: true };
  const save = (password: string) =>
    device.answer({ type: 'vault-cred-import', portalCred: { ...login, password }, sapCred: null });
  await save('old');
  const older = await snapshot();
  const newer = await snapshot();

  await workOn(life(1));
  await sealConnSecret(COMPANY, 'odoo', { ...KEYS, apiKey: 'new' });
  await save('new');
  // He tries an older one first, and an exported file.
  await restore(older);
  expect(local()).toMatchObject(life(2));
  expect(lockedBackup(await storageGet(localArea(), LOCKED_BACKUP_KEYS))).toBeNull();
  await backupEngine.restoreWithSafetyBackups(await pullSnapshot(older), quickly);
  await restore(newer);
  expect(local()).toMatchObject(life(2));
  const keys = await Promise.all(['odoo', 'woocommerce'].map((kind) => openConnSecret(COMPANY, kind)));
  expect(keys.map(({ apiKey }) => apiKey)).toEqual(['new', 'old']);
  expect(await device.answer({ type: 'vault-cred-export' })).toMatchObject({
    portalCred: { password: 'new' },
  });

  // With nothing more to wait for, he goes back to what he chooses.
  await restore(older);
  expect(local()).toMatchObject(life(0));
});

test.each([
  ['with nothing here', {}, 'auto', true],
  [
    'with invoices that wait here',
    { a: { id: 'a', source: 'odoo', status: 'queued_review' } },
    undefined,
    true,
  ],
])('automatic entering that nobody chose here comes back %s', async (_what, table, mode, mayApprove) => {
  const rules = { odoo: { auto_approve: true } };
  await device.store({ quorvalen_mode: 'auto', quorvalen_connector_rules: rules });
  const id = await snapshot();
  await workOn({ quorvalen_expenses_100: [{ id: 'taxi', amount: 9 }], quorvalen_q_items: table });
  await restore(id);
  expect(local().quorvalen_mode).toBe(mode);
  expect(local().quorvalen_connector_rules).toEqual({ odoo: { auto_approve: mayApprove } });
});

test('a rule of another computer approves nothing that waits for its owner here', async () => {
  await device.store({
    quorvalen_connector_rules: { woocommerce: { auto_approve: true }, odoo: { auto_approve: true } },
  });
  const id = await snapshot();
  const table = { a: { id: 'a', source: 'woo', status: 'queued_review' } };
  await workOn({ quorvalen_mode: 'auto', quorvalen_q_items: table });
  await restore(id);
  expect(local().quorvalen_connector_rules).toEqual({
    woocommerce: { auto_approve: false },
    odoo: { auto_approve: true },
  });
});

test.each([
  ['the server', restore],
  ['a file', async (id: string) => backupEngine.restoreWithSafetyBackups(await pullSnapshot(id), quickly)],
])(
  'who restores from %s before anything was backed up from here keeps what he has, too',
  async (_, bringBack) => {
    await device.store({ quorvalen_expenses_100: [{ id: 'rent', amount: 5 }] });
    const id = await snapshot();
    device.replace(device.platform.storage.sync.records);
    await device.store({ quorvalen_expenses_100: [{ id: 'taxi', amount: 9 }] });
    expect(await bringBack(id)).toMatchObject({ isBeside: true });
    expect(local().quorvalen_expenses_100).toHaveLength(2);
  },
);

test('what waited of another Odoo comes back beside the invoices of the one that is connected here', async () => {
  const invoice = (number: string, totalAmount: number, status: string) => ({
    'odoo:loc-odoo:5': {
      ...{ id: 'odoo:loc-odoo:5', internal_id: number, source: 'odoo', status, company_id: '12' },
      document: { dateTimeIssued: '2026-11-02T10:00:00Z', receiver: { id: number }, totalAmount },
    },
  });
  const from = (source: string) => ({ quorvalen_connect_sources: { 'loc-odoo': `odoo@${source}` } });
  await device.store({ ...from('old.example'), quorvalen_local_queue: invoice('INV/5', 114, 'approved') });
  const id = await snapshot();
  await workOn({ ...from('new.example'), quorvalen_local_queue: invoice('F-5', 57, 'approved') });
  const envelope = await pullSnapshot(id);
  // A restore that was cut off runs anew.
  for (const _ of [1, 2])
    await backupEngine.restoreWithSafetyBackups(envelope, { ...quickly, replaceMode: false });
  const items = Object.values(local().quorvalen_local_queue!) as Fields[];
  expect(items.map((item) => [item.id, item.internal_id, item.status])).toEqual([
    ['odoo:loc-odoo:5', 'F-5', 'approved'],
    ['odoo:loc-odoo@old.example:5', 'INV/5', 'approved'],
  ]);
});

test('an invoice that waited for its owner on the lost computer waits here, too, where he lets new ones go by themselves', async () => {
  const invoice = (number: string) => ({
    ...{ id: `odoo:${number}`, internal_id: number, source: 'odoo', status: 'review', company_id: '12' },
    document: { dateTimeIssued: '2026-11-02T10:00:00Z', receiver: { id: number }, totalAmount: 114 },
  });
  await device.store({ quorvalen_local_queue: { 'odoo:1': invoice('1') } });
  const id = await snapshot();
  await workOn({
    quorvalen_mode: 'auto',
    quorvalen_connector_rules: { odoo: { auto_approve: true } },
    quorvalen_local_queue: { 'odoo:2': invoice('2') },
  });
  await restore(id);
  expect(Object.keys(local().quorvalen_local_queue!)).toEqual(['odoo:2', 'odoo:1']);
  const { items } = await loadItems(COMPANY);
  const rows = [...items].map(([of, item]) => [of, toUiQueueItem(item)]);
  // Of what was approved by itself only the last thousands are remembered.
  await device.store({ quorvalen_q_items: Object.fromEntries(rows), quorvalen_q_autoapproved: {} });
  const decide = vi.fn(async () => ({ ok: true, done: 1 }));
  await qAutoApprove({ company: COMPANY, decide } as never, { holds: async () => false } as never);
  expect(decide.mock.calls).toEqual([['approve', ['odoo:2']]]);
});

test('a device with a full timeline takes none of its own snapshots for another computer’s', async () => {
  for (let amount = 0; amount < 27; amount++) {
    await device.store({ quorvalen_expenses_100: [{ id: 'e1', amount }] });
    await snapshot();
  }
  expect([(await cloudSnapshots()).length, (await snapshotHeads()).length]).toEqual([27, 25]);
  expect(await backupEngine.offerBackupOfOthers()).toBe(false);
  expect(lockedBackup(await storageGet(localArea(), LOCKED_BACKUP_KEYS))).toBeNull();
});
