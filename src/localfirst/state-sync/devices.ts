import type { Platform } from '../../shared/platform';

/** Closes what the browser carries to the owner's other devices to content scripts; false where it cannot. */
export async function trustedSyncAccess({ storage }: Platform): Promise<boolean> {
  const { setAccessLevel } = storage.sync;
  if (typeof setAccessLevel !== 'function') return false;
  await storage.sync.setAccessLevel({ accessLevel: 'TRUSTED_CONTEXTS' });
  return true;
}

interface KeyStore {
  put(id: string, key: CryptoKey): unknown;
  get(id: string): unknown;
}

export function rememberDevice(store: KeyStore, id: string, privateKey: CryptoKey): unknown {
  return store.put(id, privateKey);
}

export function recallDevice(store: KeyStore, id: string): unknown {
  return store.get(id);
}
