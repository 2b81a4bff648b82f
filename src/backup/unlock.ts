import { openingCredentials } from './credentials';
import { unlockSnapshot } from './envelope/decrypt';
import { type Credentials, isSameKey } from './envelope/keys';
import type { VaultSnapshot } from './envelope/snapshot';
import type { NewCard } from './put-back';
import { snapshotHeads } from './timeline';
import { adoptVaultKey, ensureAutoVaultKey, knownVaultKeys, noteCard, readSyncVaultKey } from './vault-key';

/** Where a snapshot comes from: this device's timeline, the account's on the server, or a file, of whoever it is. */
export type Origin = 'device' | 'server' | 'file';

interface Unlocked {
  dataKey: CryptoKey;
  /** The key of the card that opened it; none where it took one of this device's earlier keys. */
  card?: string;
  /** The browser brought the key: whether the owner has the card is open. */
  isSynced?: boolean;
}

/** Opens a snapshot with what the owner gave, else with any key that this device knows. */
export async function unlockWithAnyKey(envelope: unknown, given?: Credentials): Promise<Unlocked> {
  const { passphrase, recoveryKey } = await openingCredentials(given);
  try {
    return { dataKey: await unlockSnapshot(envelope, { passphrase, recoveryKey }), card: recoveryKey };
  } catch (failure) {
    const synced = await readSyncVaultKey();
    // The last one is none at all: a passphrase alone may lock a snapshot, too.
    for (const known of new Set([synced, ...(await knownVaultKeys()), '']))
      for (const besides of new Set([passphrase, ''])) {
        const credentials = { passphrase: besides, recoveryKey: known };
        const dataKey = await unlockSnapshot(envelope, credentials).catch(() => null);
        if (dataKey) return { dataKey, ...(known === synced && { card: synced, isSynced: true }) };
      }
    throw failure;
  }
}

/**
 * Before anything of an opened snapshot is written back, the card that opened it becomes the one of this device:
 * the owner may have no other. Not that of a file where backups were made here: it may be another company's.
 */
export async function settleCard(
  { card, isSynced }: Unlocked,
  { createdAt }: VaultSnapshot,
  origin: Origin,
): Promise<NewCard | undefined> {
  if (!card) return undefined;
  const isAccounts = origin === 'server' || (origin === 'file' && (await snapshotHeads()).length === 0);
  if (isAccounts && (await adoptVaultKey(card, createdAt))) {
    if (!isSynced) await noteCard(card).catch(() => undefined);
    return 'typed';
  }
  return isSameKey(card, await ensureAutoVaultKey()) ? undefined : 'own';
}
