import { beforeEach, expect, test, vi } from 'vitest';
import { ACCOUNT, fakeBackupDevice } from '../../tests/fakes/backup-device';
import { ledgerDocument } from '../../tests/fakes/ledger-document';
import { loseLocks } from '../../tests/fakes/locks';
import { Vault } from '../../tests/world/account-server/vault';
import { loadArchive, saveArchive } from '../archive/archive';
import { companyOf } from '../company/company';
import { changeOwnRecord, ownRecord } from '../company/own-records';
import { KEY_UPLOAD_MAPPINGS, savedMapping, saveMapping } from '../connect/upload/saved-mappings';
import { ensureLocalCompanyCdk } from '../localfirst/company-key/company-key';
import { openConnSecret, sealConnSecret } from '../localfirst/connector-secrets';
import { KEY_CONNECTOR_RULES } from '../queue/records';
import { localArea, storageGet } from '../shared/storage';
import { autoRestoreFromCloudIfEmpty } from './auto-restore';
import { autoBackup } from './back-up';
import { CARD_KEYS, lacksCard } from './card';
import { changeVaultKey } from './change-vault-key';
import { cloudSnapshots, pullSnapshot } from './cloud';
import { backupEngine } from './engine';
import { encryptSnapshot } from './envelope/encrypt';
import type { VaultSnapshot } from './envelope/snapshot';
import { hideLockedBackup, LOCKED_BACKUP_KEYS, lockedBackup } from './locked-backup';
import { restoreWithSafetyBackups, resumeRestore } from './restore';
import { runScheduledCheck } from './schedule';
import { localSnapshot, snapshotHeads } from './timeline';
import { ensureAutoVaultKey, noteCard, saveAutoVaultKey } from './vault-key';

const COMPANY = companyOf(ACCOUNT);
const LOGIN = { email: 'mona@nile.example', password: 'secret', enabled: true };

let device: ReturnType<typeof fakeBackupDevice>;
beforeEach(() => {
  device = fakeBackupDevice();
});

const local = () => device.local();
const store = (records: object) => device.store(records);

/** As few as the format allows: what they protect is made up. */
const quickly = { iterations: 1000 };
const restore = (envelope: VaultSnapshot) =>
  restoreWithSafetyBackups(envelope, { ...quickly, origin: 'device' });

async function snapshot(): Promise<VaultSnapshot> {
  const made = await autoBackup('', 'manual', quickly);
  if (!made.ok || made.skipped) throw new Error(JSON.stringify(made));
  return (await localSnapshot(made.envelope.snapshotId))!;
}

const invoice = (internal_id: string, status: string, more: object = {}) => ({
  ...{ id: `id-${internal_id}`, internal_id, status, company_id: '12', doc_kind: 'invoice', source: 'odoo' },
  ...{
    doc_key: '',
    content_hash: 'h',
    document: null,
    problems: [],
    warnings: [],
    attempt: 1,
    seq: 1,
    ...more,
  },
});
const queueOf = (...items: ReturnType<typeof invoice>[]) =>
  Object.fromEntries(items.map((item) => [item.id, item]));
const statuses = () =>
  Object.fromEntries(
    Object.values(local().quorvalen_local_queue!).map((item) => {
      const { internal_id, status } = item as ReturnType<typeof invoice>;
      return [internal_id, status];
    }),
  );

test('lists and settings go back and forth; what was entered, rejected or archived meanwhile stays', async () => {
  const entered = { state: 'submitted', at: 1, uuid: 'U-1', rin: '100', final: 'valid' };
  await store({
    quorvalen_expenses_100: [{ id: 'rent', amount: 5000 }],
    quorvalen_mode: 'review',
    quorvalen_local_queue: queueOf(
      invoice('A', 'approved'),
      invoice('B', 'approved'),
      invoice('C', 'approved'),
    ),
    quorvalen_submitted: { old: entered, dead: { ...entered, uuid: 'U-dead', state: 'posting' } },
    quorvalen_pos_chains: { pos: { nextNumber: 4, previousUUID: 'r3', updatedAt: 10 } },
  });
  await saveArchive('100', { docs: [ledgerDocument({ uuid: 'D-1', internalId: '1' })] });
  const before = await snapshot();
  expect(before.counts).toMatchObject({ docs: 1, queued: 3 });

  await store({
    quorvalen_expenses_100: [
      { id: 'rent', amount: 7000 },
      { id: 'taxi', amount: 90 },
    ],
    quorvalen_mode: 'auto',
    quorvalen_local_queue: queueOf(
      invoice('A', 'submitted'),
      invoice('B', 'rejected'),
      invoice('C', 'review'),
      invoice('D', 'review'),
    ),
    quorvalen_submitted: { old: entered, A: { ...entered, uuid: 'U-A' } },
    quorvalen_submitted_history: [{ internal_id: 'dead', uuid: 'U-dead', dropped_at: 5 }],
    quorvalen_pos_chains: { pos: { nextNumber: 6, previousUUID: 'r5', updatedAt: 20 } },
  });
  await saveArchive('100', {
    docs: [
      ledgerDocument({ uuid: 'D-1', internalId: '1', status: 'cancelled', hasExplicitStatus: true }),
      ledgerDocument({ uuid: 'D-2', internalId: '2' }),
    ],
  });

  const stays = async () => {
    expect(new Set(Object.keys(local().quorvalen_submitted!))).toEqual(new Set(['A', 'old']));
    expect(local().quorvalen_pos_chains).toMatchObject({ pos: { nextNumber: 6, previousUUID: 'r5' } });
    const { docs } = await loadArchive('100');
    const stored = docs.map(({ uuid, status }) => `${uuid} ${status}`);
    expect(new Set(stored)).toEqual(new Set(['D-1 cancelled', 'D-2 valid']));
  };
  const { preBackupId } = await restore(before);
  expect(local().quorvalen_expenses_100).toEqual([{ id: 'rent', amount: 5000 }]);
  expect(local().quorvalen_mode).toBe('review');
  expect(statuses()).toEqual({ A: 'submitted', B: 'rejected', C: 'approved', D: 'review' });
  await stays();

  await restore((await localSnapshot(preBackupId))!);
  expect(local().quorvalen_expenses_100).toHaveLength(2);
  expect(local().quorvalen_mode).toBe('auto');
  expect(statuses()).toEqual({ A: 'submitted', B: 'rejected', C: 'review', D: 'review' });
  await stays();
  const heads = await snapshotHeads();
  expect(heads[0]?.reason).toMatch(/\(استعيدت من: نسخة احتياطية قبل الاسترجاع\)$/);
  const categories = heads.map(({ category }) => category);
  expect(categories).toEqual(['post_restore', 'pre_restore', 'post_restore', 'pre_restore', 'manual']);
});

/** The restore's page is closed while the worker puts the queue back. */
async function cutOff(made: VaultSnapshot): Promise<void> {
  const { answer } = device;
  const isReached = new Promise<void>((reached) => {
    device.answer = async (message) => {
      if (!message.records || !('quorvalen_local_queue' in message.records)) return answer(message);
      reached();
      return new Promise(() => undefined);
    };
  });
  void restore(made);
  await isReached;
  loseLocks();
  device.answer = answer;
}

test('a restore that ended with its page is finished at the next start, without any key typed again', async () => {
  await saveAutoVaultKey('QVN-FIRST-KEY2-ABCD-EFGH');
  await store({ quorvalen_mode: 'review', quorvalen_local_queue: queueOf(invoice('A', 'approved')) });
  const made = await snapshot();
  await store({ quorvalen_mode: 'auto', quorvalen_local_queue: {} });

  await cutOff(made);
  await resumeRestore();
  expect(local().quorvalen_mode).toBe('review');
  expect(statuses()).toEqual({ A: 'approved' });
  await store({ quorvalen_mode: 'auto' });
  await resumeRestore();
  expect(local().quorvalen_mode).toBe('auto');
});

test('a worker that ends in the middle is asked again', async () => {
  await store({ quorvalen_local_queue: queueOf(invoice('A', 'review')) });
  const made = await snapshot();
  await store({ quorvalen_local_queue: {} });
  const { answer } = device;
  let ends = 2;
  device.answer = async (message) =>
    message.type === 'vault-put-back' && ends-- > 0 ? undefined : answer(message);
  await restore(made);
  expect(statuses()).toEqual({ A: 'review' });
});

test('the owner can restore while another restore is still under way', async () => {
  await store({ quorvalen_mode: 'review' });
  const made = await snapshot();
  await store({ quorvalen_mode: 'auto' });
  const under = [resumeRestore(), autoRestoreFromCloudIfEmpty()];
  expect(await restore(made)).toMatchObject({ ok: true });
  await Promise.all(under);
  expect(local().quorvalen_mode).toBe('review');
});

test('an automatic restore that failed in its midst is finished at the next start', async () => {
  await store({ quorvalen_mode: 'review', quorvalen_expenses_100: [{ id: 'e1', amount: 5 }] });
  await snapshot();
  device.replace(device.platform.storage.sync.records);
  const { set } = device.platform.storage.local;
  device.platform.storage.local.set = async (records: object) => {
    if ('quorvalen_expenses_100' in records) throw new Error('QUOTA_BYTES');
    await set(records);
  };
  await expect(autoRestoreFromCloudIfEmpty()).rejects.toThrow('QUOTA_BYTES');
  device.platform.storage.local.set = set;
  await resumeRestore();
  expect(local().quorvalen_expenses_100).toEqual([{ id: 'e1', amount: 5 }]);
});

test("another account's snapshot brings its rules and systems back for that account alone", async () => {
  const rules = { odoo: { auto_approve: true } };
  // An older version named no company.
  const feed = { id: 'loc-json_local', kind: 'json_local', url: 'https://feed.example' };
  const shop = { id: 'loc-woocommerce', kind: 'woocommerce', company_id: '13' };
  await store({ quorvalen_mode: 'auto', quorvalen_connect_conns: [feed] });
  await changeOwnRecord(KEY_CONNECTOR_RULES, () => rules);
  await device.answer({ type: 'vault-cred-import', portalCred: LOGIN, sapCred: null });
  const made = await snapshot();
  await store({
    quorvalen_account: { ...ACCOUNT, email: 'other@delta.example', company_id: '13' },
    quorvalen_mode: 'review',
    quorvalen_connect_conns: [{ ...feed, kind: 'odoo', company_id: '12' }, shop],
  });
  expect(await restore(made)).toMatchObject({ credRestored: false });
  expect(local().quorvalen_mode).toBe('review');
  expect(await ownRecord(KEY_CONNECTOR_RULES)).toBeUndefined();
  const systems = [{ ...feed, company_id: '12' }, shop];
  expect(local().quorvalen_connect_conns).toEqual(systems);
  await store({ quorvalen_account: ACCOUNT });
  await restore(made);
  expect(local().quorvalen_connect_conns).toEqual(systems);
  expect(await ownRecord(KEY_CONNECTOR_RULES)).toEqual(rules);
});

test("how the owner matched a file's columns comes back", async () => {
  const mapping = { fields: { unit_price: 'ثمن' }, vat_default: true };
  await saveMapping(['ثمن'], mapping);
  const made = await snapshot();
  await changeOwnRecord(KEY_UPLOAD_MAPPINGS, () => []);
  await restore(made);
  expect(await savedMapping(['ثمن'])).toMatchObject(mapping);
});

test('no snapshot holds half of what a restore brings back', async () => {
  await store({ quorvalen_mode: 'review', quorvalen_local_queue: queueOf(invoice('A', 'review')) });
  await snapshot();
  device.replace(device.platform.storage.sync.records);
  const { answer } = device;
  let goOn = () => {};
  const isUnderWay = new Promise<void>((resolve) => {
    device.answer = async (message) => {
      if (message.type === 'vault-put-back') {
        resolve();
        await new Promise<void>((release) => {
          goOn = release;
        });
      }
      return answer(message);
    };
  });
  const restored = autoRestoreFromCloudIfEmpty();
  await isUnderWay;
  await store({ quorvalen_expenses_100: [{ id: 'e1', amount: 5 }] });
  expect(await runScheduledCheck(quickly)).toMatchObject({ skipped: true, reason: 'BUSY' });
  const saved = autoBackup('', 'manual', quickly);
  device.answer = answer;
  goOn();
  await restored;
  const made = await saved;
  if (!made.ok || made.skipped) throw new Error(JSON.stringify(made));
  device.replace(device.platform.storage.sync.records);
  expect(await autoRestoreFromCloudIfEmpty()).toMatchObject({ snapshotId: made.envelope.snapshotId });
  expect(statuses()).toEqual({ A: 'review' });
});

test("what another account's server has doesn't count as kept on this one's", async () => {
  await store({ quorvalen_mode: 'review' });
  await snapshot();
  device.vault.snapshots = [];
  expect(await cloudSnapshots()).toEqual([]);
  expect(await autoBackup('', 'action')).toMatchObject({ ok: true, syncedCloud: true });
  expect(device.vault.snapshots).toHaveLength(1);
});

test('after a new key the snapshots of the old one still open, and a new computer needs the new one alone', async () => {
  await store({ quorvalen_mode: 'review' });
  const made = await snapshot();
  const key = 'QVN-NEXT-KEY2-ABCD-EFGH';
  await changeVaultKey(key, quickly);
  const { snapshots } = device.vault;
  await store({ quorvalen_mode: 'auto' });
  await restore(made);
  expect(local().quorvalen_mode).toBe('review');

  device.vault.snapshots = snapshots;
  device.replace({ quorvalen_vault_auto_key: key });
  expect(await autoRestoreFromCloudIfEmpty()).toMatchObject({ restored: true });
});

const onServer = () => pullSnapshot(device.vault.snapshots[0]!.snapshot_id);

test('the card that opened the backup opens what each next computer saves, also after a restore that was cut off', async () => {
  const card = await ensureAutoVaultKey();
  await store({ quorvalen_expenses_100: [{ id: 'e1', amount: 5 }] });
  await snapshot();
  device.replace();
  await ensureAutoVaultKey();
  const options = {
    ...quickly,
    origin: 'server',
    recoveryKey: card.toLowerCase().replaceAll('-', ' '),
  } as const;
  expect(await restoreWithSafetyBackups(await onServer(), options)).toMatchObject({ newCard: 'typed' });
  await store({ quorvalen_mode: 'review' });
  await snapshot();

  device.replace();
  const { set } = device.platform.storage.local;
  device.platform.storage.local.set = async (records: object) => {
    if ('quorvalen_expenses_100' in records) throw new Error('QUOTA_BYTES');
    await set(records);
  };
  await expect(autoRestoreFromCloudIfEmpty({ recoveryKey: card })).rejects.toThrow('QUOTA_BYTES');
  expect(await ensureAutoVaultKey()).toBe(card);
});

test('a card that was replaced stays replaced, and that of a file is taken only where nothing was saved', async () => {
  const first = await ensureAutoVaultKey();
  await store({ quorvalen_mode: 'review' });
  const made = await snapshot();
  const next = 'QVN-NEXT-KEY2-ABCD-EFGH';
  await changeVaultKey(next, quickly);
  const typed = { ...quickly, recoveryKey: first };
  expect(await restoreWithSafetyBackups(made, { ...typed, origin: 'server' })).toMatchObject({
    newCard: 'own',
  });
  expect(await ensureAutoVaultKey()).toBe(next);

  const newest = await onServer();
  device.replace();
  const nextTyped = { ...quickly, recoveryKey: next, origin: 'server' } as const;
  expect(await restoreWithSafetyBackups(newest, nextTyped)).toMatchObject({ newCard: 'typed' });
  const fromServer = { ...typed, origin: 'server' } as const;
  expect(await restoreWithSafetyBackups(made, fromServer)).toMatchObject({ newCard: 'own' });
  device.replace();
  expect(await restoreWithSafetyBackups(made, fromServer)).toMatchObject({ newCard: 'typed' });
  expect(await restoreWithSafetyBackups(newest, nextTyped)).toMatchObject({ newCard: 'typed' });

  device.replace();
  expect(await restoreWithSafetyBackups(made, typed)).toMatchObject({ newCard: 'typed' });
  device.replace();
  await store({ quorvalen_mode: 'auto' });
  await snapshot();
  expect(await restoreWithSafetyBackups(made, typed)).toMatchObject({ newCard: 'own' });
  expect(await ensureAutoVaultKey()).not.toBe(first);
});

test('the owner is told to save his card once there is something to lose, until he has that of the present key', async () => {
  const isTold = async () => lacksCard(await storageGet(localArea(), CARD_KEYS));
  const card = await ensureAutoVaultKey();
  expect(await isTold()).toBe(false);
  await store({ quorvalen_mode: 'review' });
  await snapshot();
  expect(await isTold()).toBe(true);
  await noteCard(card);
  expect(await isTold()).toBe(false);

  // His browser brings the key, and from this version on that he has its card.
  const { records } = device.platform.storage.sync;
  for (const [synced, expected] of [
    [records, false],
    [{ quorvalen_vault_auto_key: card }, true],
  ] as const) {
    device.replace({ ...synced });
    expect(await autoRestoreFromCloudIfEmpty()).toMatchObject({ restored: true });
    await store({ quorvalen_mode: 'auto' });
    await snapshot();
    expect(await isTold()).toBe(expected);
  }

  device.replace();
  await autoRestoreFromCloudIfEmpty({ recoveryKey: card });
  await snapshot();
  expect(await isTold()).toBe(false);
  await changeVaultKey('QVN-NEXT-KEY2-ABCD-EFGH', quickly);
  expect(await isTold()).toBe(true);
});

const asksFor = async () => lockedBackup(await storageGet(localArea(), LOCKED_BACKUP_KEYS))?.snapshot_id;

test('a backup that waits for the key is asked for until it is back, also once work has begun; not in another account', async () => {
  const card = await ensureAutoVaultKey();
  await store({ quorvalen_mode: 'review' });
  await snapshot();
  device.replace();
  const { snapshot_id } = device.vault.snapshots[0]!;
  const answer = vi.spyOn(device.vault, 'answer');
  for (const _ of [1, 2]) {
    const error = 'KEY_REQUIRED_FOR_CLOUD_RESTORE';
    expect(await autoRestoreFromCloudIfEmpty()).toMatchObject({ error });
    // Nothing would stand on the server as the newest state, and open without the owner's key.
    expect(await autoBackup('', 'manual', quickly)).toMatchObject({ reason: 'EMPTY_FRESH_INSTALL' });
  }
  expect(answer.mock.calls.filter(([{ op }]) => op === 'pull')).toHaveLength(1);
  await store({ quorvalen_expenses_100: [{ id: 'e1', amount: 5 }] });
  expect(await autoRestoreFromCloudIfEmpty()).toMatchObject({ reason: 'LOCAL_HAS_DATA' });
  expect(await asksFor()).toBe(snapshot_id);
  await store({ quorvalen_account: { ...ACCOUNT, email: 'other@delta.example', company_id: '13' } });
  expect(await asksFor()).toBeUndefined();
  await store({ quorvalen_account: ACCOUNT });
  await restore(await snapshot());
  expect(await asksFor()).toBe(snapshot_id);
  await restoreWithSafetyBackups(await pullSnapshot(snapshot_id), {
    ...quickly,
    origin: 'server',
    recoveryKey: card,
  });
  expect(await asksFor()).toBeUndefined();
});

test("a new computer that was worked on first is offered the account's earlier backup, until it is there, too", async () => {
  await store({ quorvalen_expenses_100: [{ id: 'e1', amount: 5 }] });
  const { snapshotId } = await snapshot();
  device.replace(device.platform.storage.sync.records);
  await store({ quorvalen_expenses_100: [{ id: 'e2', amount: 7 }] });
  const { snapshotId: ownId } = await snapshot();
  await backupEngine.restoreSnapshot(ownId, quickly);
  expect(await asksFor()).toBe(snapshotId);
  // What was entered here stays, also where the owner had put the offer off.
  await hideLockedBackup();
  expect(await asksFor()).toBeUndefined();
  await backupEngine.restoreSnapshot(snapshotId, quickly);
  expect(local().quorvalen_expenses_100).toHaveLength(2);
  expect(await asksFor()).toBeUndefined();
  // Who types his card's key again means the other computer's backup, not one from here.
  expect(await backupEngine.offerBackupOfOthers()).toBe(true);
  expect(await asksFor()).toBe(snapshotId);
});

test("each account's backup waits for its owner, whichever is linked meanwhile", async () => {
  const other = { ...ACCOUNT, email: 'other@delta.example', company_id: '13' };
  const accounts = [ACCOUNT, other].map((account) => ({ account, vault: new Vault() }));
  const link = async ({ account, vault }: (typeof accounts)[number]) => {
    device.vault = vault;
    await store({ quorvalen_account: account });
    await cloudSnapshots();
  };
  const before: string[] = [];
  for (const [amount, one] of accounts.entries()) {
    await link(one);
    await store({ quorvalen_expenses_100: [{ id: 'e1', amount }] });
    before.push((await snapshot()).snapshotId);
  }
  device.replace(device.platform.storage.sync.records);
  await store({ quorvalen_expenses_100: [{ id: 'e1', amount: 7 }] });
  for (const [index, one] of accounts.entries()) {
    await link(one);
    await snapshot();
    expect(await asksFor()).toBe(before[index]);
    await hideLockedBackup();
    // As an older version kept it.
    if (index === 0)
      await store({ quorvalen_locked_backup: Object.values(local().quorvalen_locked_backup!)[0] });
  }
  // That of the one is back: the other's still comes beside what is here.
  await backupEngine.restoreSnapshot(before[1]!, quickly);
  await link(accounts[0]!);
  await backupEngine.restoreSnapshot(before[0]!, quickly);
  expect(local().quorvalen_expenses_100).toEqual([{ id: 'e1', amount: 7 }]);
});

test("a new computer that reads the portal first is offered the account's earlier backup, once", async () => {
  await store({ quorvalen_expenses_100: [{ id: 'e1', amount: 5 }] });
  const { snapshotId } = await snapshot();
  device.replace(device.platform.storage.sync.records);
  await saveArchive('100', { docs: [ledgerDocument({ uuid: 'D-1' })] });
  expect(await autoRestoreFromCloudIfEmpty()).toMatchObject({ reason: 'LOCAL_HAS_DATA' });
  await snapshot();
  expect(await asksFor()).toBe(snapshotId);
  // Who hides the offer isn't asked again.
  await hideLockedBackup();
  device.vault.snapshots = device.vault.snapshots.slice(-1);
  await snapshot();
  expect(await asksFor()).toBeUndefined();
});

test('a backup that was brought back from the server is not offered again', async () => {
  await store({ quorvalen_expenses_100: [{ id: 'e1', amount: 5 }] });
  const { snapshotId } = await snapshot();
  device.replace(device.platform.storage.sync.records);
  await restoreWithSafetyBackups(await pullSnapshot(snapshotId), { ...quickly, origin: 'server' });
  await snapshot();
  expect(await asksFor()).toBeUndefined();
});

test('a snapshot that a passphrase alone locks opens with it', async () => {
  await ensureAutoVaultKey();
  const passphrase = 'long enough';
  const made = await encryptSnapshot({ storage: { quorvalen_mode: 'auto' } }, { ...quickly, passphrase });
  await restoreWithSafetyBackups(made, { ...quickly, passphrase });
  expect(local().quorvalen_mode).toBe('auto');
});

test('a wrong key changes nothing, and leaves no snapshot behind', async () => {
  await store({ quorvalen_mode: 'review' });
  const made = await snapshot();
  device.replace();
  await store({ quorvalen_mode: 'auto' });
  await expect(restore(made)).rejects.toThrow('TAMPER_OR_WRONG_KEY');
  expect(local().quorvalen_mode).toBe('auto');
  expect(await snapshotHeads()).toEqual([]);
});

test('a new device joins the company by its backup: one key for the fences, and credentials that open', async () => {
  const credentials = { apiKey: 'secret', consumerKey: '', consumerSecret: '', token: '', origin: '' };
  await sealConnSecret(COMPANY, 'odoo', credentials);
  await store({ quorvalen_local_queue: queueOf(invoice('A', 'approved')) });
  const { cdk } = await ensureLocalCompanyCdk(COMPANY);
  await snapshot();

  device.replace(device.platform.storage.sync.records);
  // Just linked, it has made a key of its own before the server told whose account it is.
  const { company_id: _, ...fresh } = ACCOUNT;
  await store({ quorvalen_account: fresh });
  expect((await ensureLocalCompanyCdk(companyOf(fresh))).cdk).not.toEqual(cdk);
  expect(await autoRestoreFromCloudIfEmpty()).toMatchObject({ restored: true });
  expect((await ensureLocalCompanyCdk(COMPANY)).cdk).toEqual(cdk);
  expect(await openConnSecret(COMPANY, 'odoo')).toEqual(credentials);
  expect(await autoRestoreFromCloudIfEmpty()).toMatchObject({ reason: 'LOCAL_HAS_DATA' });
});

test('without the synchronised key the owner is asked for his', async () => {
  await store({ quorvalen_mode: 'review' });
  const { snapshotId } = await snapshot();
  device.replace();
  const needed = { ok: false, error: 'KEY_REQUIRED_FOR_CLOUD_RESTORE', snapshotId };
  expect(await autoRestoreFromCloudIfEmpty()).toEqual(needed);
});

test('a snapshot of an older version, or of the phone, is taken in', async () => {
  const docs = [ledgerDocument({ uuid: 'D-1', internalId: '1' })];
  // They gave their entries no ids.
  const ride = { category: 'transport', date: '2026-10-15', amount: 50 };
  const storage = {
    quorvalen_archive_100: { taxRin: '100', syncedAt: 5, docs },
    quorvalen_expenses_100: [ride, ride],
    quorvalen_archive_sync_job: { status: 'running' },
    quorvalen_halted: { code: 'PIN_LOCKED' },
    quorvalen_q_items: { x: { id: 'x' } },
    quorvalen_wht41_ov_100: { e: { rate: 1 } },
    quorvalen_employees_100: [
      { name: 'منى', grossMonthly: 7000 },
      { name: 'منى ', grossMonthly: 9000 },
    ],
  };
  await saveAutoVaultKey('QVN-OLDER-KEY2-ABCD-EFGH');
  const made = await encryptSnapshot(
    { storage },
    { recoveryKey: 'QVN-OLDER-KEY2-ABCD-EFGH', iterations: 1000 },
  );
  for (const replaceMode of [true, false])
    await restoreWithSafetyBackups(made, { ...quickly, origin: 'device', replaceMode });
  expect((await loadArchive('100')).docs).toEqual(docs);
  expect(local()).toMatchObject({ quorvalen_wht41_ov_100: { e: { rate: 1 } } });
  expect(local().quorvalen_expenses_100).toEqual([ride, ride]);
  expect(local().quorvalen_employees_100).toMatchObject([{ grossMonthly: 7000 }, { grossMonthly: 9000 }]);
  for (const key of ['quorvalen_archive_sync_job', 'quorvalen_halted'])
    expect(local()).not.toHaveProperty(key);
});

test('a page that stays open finishes the restore of one that was closed, before it saves anything', async () => {
  await store({ quorvalen_mode: 'review', quorvalen_local_queue: queueOf(invoice('A', 'approved')) });
  const made = await snapshot();
  await store({ quorvalen_mode: 'auto', quorvalen_local_queue: {} });
  await cutOff(made);
  await store({ quorvalen_expenses_100: [{ id: 'e1', amount: 5 }] });
  await runScheduledCheck(quickly);
  expect(local().quorvalen_mode).toBe('review');
  expect(statuses()).toEqual({ A: 'approved' });
});
