import type { ActiveCredentials } from './credentials';
import { unlockSnapshot } from './envelope/decrypt';
import { knownVaultKeys } from './vault-key';

/** Opens a snapshot with what the owner gave, else with any key that snapshots were made with on this device. */
export async function unlockWithAnyKey(
  envelope: unknown,
  { passphrase, recoveryKey }: ActiveCredentials,
): Promise<CryptoKey> {
  try {
    return await unlockSnapshot(envelope, { passphrase, recoveryKey });
  } catch (failure) {
    for (const known of await knownVaultKeys())
      for (const besides of new Set([passphrase, ''])) {
        const credentials = { passphrase: besides, recoveryKey: known };
        const dataKey = await unlockSnapshot(envelope, credentials).catch(() => null);
        if (dataKey) return dataKey;
      }
    throw failure;
  }
}
