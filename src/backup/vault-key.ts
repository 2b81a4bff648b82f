import { utf8 } from '../localfirst/crypto/ciphers';
import { sha256Hex } from '../shared/bytes';
import { inDatabase, requested } from '../shared/database';
import { platform } from '../shared/platform';
import { textOf } from '../shared/records';
import { localArea, storageRemove, storageSet } from '../shared/storage';
import { VAULT_DATABASE } from './database';
import {
  asOnCard,
  generateRecoveryKey,
  isRecoveryKey,
  isSameKey,
  normalizeRecoveryKey,
} from './envelope/keys';
import { KEY_CARD_SAVED } from './records';
import { snapshotHeads } from './timeline';

/**
 * The automatic key: all snapshots are made with it, and it stands on the owner's recovery card. The browser
 * brings it to the other installs of his profile, and so they open what this one left on the account server.
 */
interface KeyRecord {
  /** "primary", "former …" for a key that another took the place of, or "typed …" (see `adoptVaultKey`). */
  id: string;
  recoveryKey: string;
  createdAt?: string;
  /** Of a key that was chosen, rather than made on first need: since when, at the latest, it is the owner's. */
  updatedAt?: string;
}

const KEY_SYNCED = 'quorvalen_vault_auto_key';
/** Goes along with it: the hash of the key whose card the owner has saved. */
const KEY_SYNCED_CARD = 'quorvalen_vault_card';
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
      const primary = (await storedKeyRecords()).find(({ id }) => id === PRIMARY);
      if (!primary) return await keep({ recoveryKey: synced || generateRecoveryKey(), createdAt: now() });
      const { recoveryKey: own, updatedAt } = primary;
      if (!synced) await writeSyncVaultKey(own);
      else if (!isSameKey(own, synced) && !updatedAt && (await snapshotHeads()).length === 0)
        return await replaceKey({ recoveryKey: synced, createdAt: now() });
      await learnOfCard(own);
      return own;
    } catch {
      memoryKey = synced || memoryKey || generateRecoveryKey();
      await writeSyncVaultKey(memoryKey);
      return memoryKey;
    }
  });
}

/**
 * Makes this the automatic key; the one before it goes on opening its snapshots. Rejects when it can't be
 * stored: nobody may print a card that opens nothing.
 */
export function saveAutoVaultKey(given: string): Promise<string> {
  const key = given.trim();
  return isRecoveryKey(key) ? inKeyTurn(() => replaceKey(chosen(key))) : Promise.resolve(key);
}

/**
 * Takes over the key of the card that the owner has: it opened his backup, and has to open what is saved here
 * from now on. One that was on a card here already changes nothing, since another may have taken its place, and
 * neither does that of a backup from before the present card. Resolves whether it was taken over.
 */
export function adoptVaultKey(key: string, backedUpAt: string): Promise<boolean> {
  return inKeyTurn(async () => {
    // Earlier versions also kept keys that were typed for single snapshots; those were on no card.
    const cards = (await storedKeyRecords()).filter(({ id }) => !id.startsWith('typed'));
    const { updatedAt = '' } = cards.find(({ id }) => id === PRIMARY) ?? {};
    if (cards.some(({ recoveryKey }) => isSameKey(recoveryKey, key)) || backedUpAt < updatedAt) return false;
    await replaceKey(chosen(asOnCard(key), backedUpAt));
    return true;
  });
}

/** The owner has this key's card: he downloaded it here, or typed the key from it. */
export function noteCard(key: string): Promise<void> {
  return inKeyTurn(async () => {
    const primary = (await storedKeyRecords()).find(({ id }) => id === PRIMARY);
    if (!primary || !isSameKey(primary.recoveryKey, key)) return;
    await storageSet(localArea(), { [KEY_CARD_SAVED]: true });
    if (isSameKey(await readSyncVaultKey(), key))
      await platform.storage.sync?.set({ [KEY_SYNCED_CARD]: await hashOf(key) }).catch(() => undefined);
  });
}

/** Every key that snapshots were made with on this device, the present one first. */
export async function knownVaultKeys(): Promise<string[]> {
  const present = await ensureAutoVaultKey();
  const records = await storedKeyRecords().catch(() => []);
  return [...new Set([present, ...records.map(({ recoveryKey }) => recoveryKey)])];
}

const chosen = (recoveryKey: string, updatedAt = now()) => ({ recoveryKey, updatedAt });

async function replaceKey(record: Omit<KeyRecord, 'id'>): Promise<string> {
  const former = (await storedKeyRecords()).find(({ id }) => id === PRIMARY);
  if (former && !isSameKey(former.recoveryKey, record.recoveryKey))
    await put({ ...former, id: `former ${now()}` });
  return keep(record);
}

async function keep(record: Omit<KeyRecord, 'id'>): Promise<string> {
  await storageRemove(localArea(), [KEY_CARD_SAVED]);
  await put({ id: PRIMARY, ...record });
  await writeSyncVaultKey(record.recoveryKey);
  await learnOfCard(record.recoveryKey);
  return record.recoveryKey;
}

/** The owner may have saved the card at another install of his profile. */
async function learnOfCard(key: string): Promise<void> {
  const stored = await platform.storage.sync?.get(KEY_SYNCED_CARD).catch(() => undefined);
  const card = stored?.[KEY_SYNCED_CARD];
  if (card && card === (await hashOf(key)))
    await storageSet(localArea(), { [KEY_CARD_SAVED]: true }).catch(() => undefined);
}

const hashOf = (key: string) => sha256Hex(utf8(normalizeRecoveryKey(key)));

function storedKeyRecords(): Promise<KeyRecord[]> {
  return inDatabase(VAULT_DATABASE, 'readonly', (stores) => requested(stores('vault_keys').getAll()));
}

async function put(record: KeyRecord): Promise<void> {
  await inDatabase(VAULT_DATABASE, 'readwrite', (stores) => requested(stores('vault_keys').put(record)));
}

function inKeyTurn<T>(task: () => Promise<T>): Promise<T> {
  return navigator.locks.request('quorvalen-vault-key', task) as Promise<T>;
}

const now = () => new Date().toISOString();
