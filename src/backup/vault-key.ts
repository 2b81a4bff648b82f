import { inDatabase, requested } from '../shared/database';
import { platform } from '../shared/platform';
import { textOf } from '../shared/records';
import { VAULT_DATABASE } from './database';
import { generateRecoveryKey, isRecoveryKey, normalizeRecoveryKey } from './envelope/keys';
import { snapshotHeads } from './timeline';

/**
 * The automatic key: snapshots are made with it while the owner has typed nothing. The browser brings it to
 * the other installs of his profile, and so they open what this one left on the account server.
 */
interface KeyRecord {
  /** "primary", or one of its own for a key that another took the place of. */
  id: string;
  recoveryKey: string;
  createdAt?: string;
  updatedAt?: string;
}

const KEY_SYNCED = 'quorvalen_vault_auto_key';
const PRIMARY = 'primary';

/** Stands in while the database fails. */
let memoryKey = '';

export async function readSyncVaultKey(): Promise<string> {
  const stored = await platform.storage.sync?.get(KEY_SYNCED).catch(() => undefined);
  const key = textOf(stored?.[KEY_SYNCED]).trim();
  return isRecoveryKey(key) ? key : '';
}

/** The key works on this device whether or not the browser takes its copy. */
async function writeSyncVaultKey(key: string): Promise<void> {
  if (isRecoveryKey(key))
    await platform.storage.sync?.set({ [KEY_SYNCED]: key.trim() }).catch(() => undefined);
}

/** The key, made on first need. Pages that ask at once all get the same one. */
export function ensureAutoVaultKey(): Promise<string> {
  return inKeyTurn(async () => {
    const synced = await readSyncVaultKey();
    try {
      const own = (await storedKeyRecords()).find(({ id }) => id === PRIMARY)?.recoveryKey;
      if (!own) return await keep({ recoveryKey: synced || generateRecoveryKey(), createdAt: now() });
      if (!synced) await writeSyncVaultKey(own);
      else if (!isSame(own, synced) && (await snapshotHeads()).length === 0) return await replaceKey(synced);
      return own;
    } catch {
      memoryKey = synced || memoryKey || generateRecoveryKey();
      await writeSyncVaultKey(memoryKey);
      return memoryKey;
    }
  });
}

/** Makes this the automatic key; the one before it goes on opening its snapshots. */
export function saveAutoVaultKey(given: string): Promise<string> {
  const key = given.trim();
  return isRecoveryKey(key) ? inKeyTurn(() => replaceKey(key)) : Promise.resolve(key);
}

/** Keeps a key that the owner typed and that a snapshot is made with: a slip in it would lock that one for good. */
export async function rememberVaultKey(key: string): Promise<void> {
  const isKnown = (await knownVaultKeys()).some((known) => isSame(known, key));
  if (!isKnown)
    await put({ id: `typed ${now()}`, recoveryKey: key, createdAt: now() }).catch(() => undefined);
}

/** Every key that snapshots were made with on this device, the present one first. */
export async function knownVaultKeys(): Promise<string[]> {
  const present = await ensureAutoVaultKey();
  const records = await storedKeyRecords().catch(() => []);
  return [...new Set([present, ...records.map(({ recoveryKey }) => recoveryKey)])];
}

async function replaceKey(key: string): Promise<string> {
  memoryKey = key;
  const former = (await storedKeyRecords().catch(() => [])).find(({ id }) => id === PRIMARY);
  if (former && !isSame(former.recoveryKey, key)) await put({ ...former, id: `former ${now()}` });
  return keep({ recoveryKey: key, updatedAt: now() }).catch(() => key);
}

async function keep(record: Omit<KeyRecord, 'id'>): Promise<string> {
  await put({ id: PRIMARY, ...record });
  await writeSyncVaultKey(record.recoveryKey);
  return record.recoveryKey;
}

function storedKeyRecords(): Promise<KeyRecord[]> {
  return inDatabase(VAULT_DATABASE, 'readonly', (stores) => requested(stores('vault_keys').getAll()));
}

async function put(record: KeyRecord): Promise<void> {
  await inDatabase(VAULT_DATABASE, 'readwrite', (stores) => requested(stores('vault_keys').put(record)));
}

function inKeyTurn<T>(task: () => Promise<T>): Promise<T> {
  return navigator.locks.request('quorvalen-vault-key', task) as Promise<T>;
}

const isSame = (a: string, b: string) => normalizeRecoveryKey(a) === normalizeRecoveryKey(b);
const now = () => new Date().toISOString();
