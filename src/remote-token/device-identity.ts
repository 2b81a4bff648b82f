/*
 * Gives this device its identity from storage, or makes one when none can be opened there. The two
 * private JWKs are stored sealed under a key from `KEYS`; the public keys and the fingerprint lie
 * beside them in the open. The usual call ends at the first read; a miss goes on into one change
 * of three records, which also resets pairs tied to lost keys.
 */
import { deviceKeys } from '../shared/device-keys';
import { makeSealingKey, seal, unseal } from '../shared/sealed';
import { changeRecords, storedRecord } from '../shared/storage';
import { type DeviceIdentity, generateDeviceIdentity } from './envelope/identity';
import { KEY_RT_CLIENT_PAIR, KEY_RT_IDENTITY, KEY_RT_PEERS, type StoredIdentity } from './records';

const KEYS = deviceKeys<CryptoKey>('quorvalen_remote_token', 'keys');
const LABEL = 'quorvalen:remote-token:v1';

/** This device's keys, made once. Rejects when they can't be read now: other keys would end every pair. */
export async function ensureStoredIdentity(): Promise<DeviceIdentity> {
  const sealingKey = await KEYS.ensure('identity', makeSealingKey);
  const stored = await opened(await storedRecord(KEY_RT_IDENTITY), sealingKey);
  if (stored) return stored;
  let identity: DeviceIdentity | null = null;
  await changeRecords([KEY_RT_IDENTITY, KEY_RT_PEERS, KEY_RT_CLIENT_PAIR], async (records) => {
    // Read again inside the change: a second caller may have stored an identity since the first
    // read, and new keys would overwrite it.
    identity = await opened(records[KEY_RT_IDENTITY], sealingKey);
    if (identity) return {};
    identity = await generateDeviceIdentity();
    const [ecdhPrivJwk, ecdsaPrivJwk] = await Promise.all([
      seal(identity.ecdhPrivJwk, sealingKey, LABEL),
      seal(identity.ecdsaPrivJwk, sealingKey, LABEL),
    ]);
    // The sealed values must follow the spread: they replace the plain private JWKs that
    // `identity` still holds for the caller.
    return {
      [KEY_RT_IDENTITY]: { ...identity, ecdhPrivJwk, ecdsaPrivJwk },
      // Pairs were made with keys that are gone.
      ...(records[KEY_RT_PEERS] && { [KEY_RT_PEERS]: { known: {}, openCodes: 0 } }),
      ...(records[KEY_RT_CLIENT_PAIR] && { [KEY_RT_CLIENT_PAIR]: null }),
    };
  });
  return identity!;
}

async function opened(stored: StoredIdentity | undefined, key: CryptoKey): Promise<DeviceIdentity | null> {
  if (!stored?.ecdhSpki || !stored.ecdsaPrivJwk) return null;
  const [ecdhPrivJwk, ecdsaPrivJwk] = await Promise.all([
    unseal(stored.ecdhPrivJwk, key, LABEL),
    unseal(stored.ecdsaPrivJwk, key, LABEL),
  ]);
  return ecdhPrivJwk && ecdsaPrivJwk && { ...stored, ecdhPrivJwk, ecdsaPrivJwk };
}
