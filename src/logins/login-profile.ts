import { chain } from '../shared/chain';
import { type DeviceKeys, deviceKeys } from '../shared/device-keys';
import type { Failure } from '../shared/messages';
import type { StorageArea } from '../shared/platform';
import { fieldsOf, numberOf, textOf } from '../shared/records';
import { makeSealingKey, seal, unseal } from '../shared/sealed';
import { localArea, storageGet, storageSet } from '../shared/storage';
import { cut } from '../shared/text';
import { maskIdentity } from './mask';
import type { CredentialRow, CredentialStatus, LoginKey } from './records';

interface Profile {
  storageKey: LoginKey;
  keyId: string;
  /** Binds a ciphertext to its profile; a login saved under another label can no longer be read. */
  label: string;
  isIdentity(text: string): boolean;
  refusal: 'INVALID_EMAIL' | 'INVALID_USERNAME';
}

/** Other places for what a profile keeps than this device's own. */
interface Overrides {
  storage?: StorageArea;
  keyStore?: Pick<DeviceKeys<CryptoKey>, 'get' | 'put' | 'del'>;
  aad?: string;
}

/** The save whose login an attempt types: one that was saved meanwhile is none of its business. */
interface Attempt extends Overrides {
  savedAt?: number;
}

export interface DecryptedCredential extends Omit<CredentialStatus, 'saved'> {
  username: string;
  email: string;
  password: string;
}

const KEYS = deviceKeys<CryptoKey>('quorvalen_portal_cred_db', 'keys');
const NOT_SAVED: Failure = { ok: false, error: 'NOT_SAVED' };

type Outcome = CredentialStatus | Failure;

/** The store of one login: only `decrypt` hands out the secret, and only to code of the worker. */
export interface LoginProfile {
  status(overrides?: Overrides): Promise<CredentialStatus>;
  /** Replaces an earlier login, and with it the memory that that one failed. */
  save(identity: unknown, password: unknown, options?: Overrides & { enabled?: boolean }): Promise<Outcome>;
  decrypt(overrides?: Overrides): Promise<DecryptedCredential | Failure>;
  setEnabled(enabled: boolean, options?: Overrides & { resetFailure?: boolean }): Promise<Outcome>;
  /** Keeps every later automatic login from being tried until the owner saves or enables it anew. */
  markFailed(reason: string, attempt?: Attempt): Promise<Outcome>;
  /**
   * To be called before the login is typed, and `endTyping` or `markFailed` once it is known what came
   * of it. An attempt that was cut off in between counts as failed: its password may have been wrong.
   */
  beginTyping(attempt?: Attempt): Promise<Outcome>;
  /** Also once somebody turns out to be logged in: then the attempt that was cut off had succeeded. */
  endTyping(attempt?: Attempt): Promise<Outcome>;
  /** Without its key also a copy of the record can no longer be opened. */
  clear(overrides?: Overrides): Promise<CredentialStatus>;
}

export function loginProfile({ storageKey, keyId, label, isIdentity, refusal }: Profile): LoginProfile {
  // Two first saves at once must not make two keys, and no change may undo another.
  const inTurn = chain();

  const places = ({ storage = localArea(), keyStore = KEYS, aad = label }: Overrides) => ({
    storage,
    keyStore,
    aad,
  });

  async function read(overrides: Overrides): Promise<CredentialRow | null> {
    const row = (await storageGet(places(overrides).storage, [storageKey]))[storageKey];
    return row?.ct && row.iv ? row : null;
  }

  async function write(row: CredentialRow, overrides: Overrides): Promise<CredentialStatus> {
    await storageSet(places(overrides).storage, { [storageKey]: row });
    return statusOf(row);
  }

  function change(
    overrides: Attempt,
    changes: Partial<CredentialRow> | ((row: CredentialRow) => Partial<CredentialRow> | null),
  ) {
    return inTurn(async () => {
      const row = await read(overrides);
      if (!row) return NOT_SAVED;
      if ((overrides.savedAt ?? row.saved_at) !== row.saved_at) return statusOf(row);
      const changed = typeof changes === 'function' ? changes(row) : changes;
      return changed ? write({ ...row, ...changed }, overrides) : statusOf(row);
    });
  }

  return {
    status: async (overrides = {}) => statusOf(await read(overrides)),

    async save(given, password, overrides = {}) {
      const identity = textOf(given).trim();
      if (!identity || identity.length > 254 || !isIdentity(identity)) return { ok: false, error: refusal };
      if (typeof password !== 'string' || !password || password.length > 512)
        return { ok: false, error: 'INVALID_PASSWORD' };
      return inTurn(async () => {
        const { keyStore, aad } = places(overrides);
        let key = await keyStore.get(keyId);
        if (!key) {
          key = await makeSealingKey();
          await keyStore.put(keyId, key);
        }
        const saved_at = Date.now();
        const secret = { username: identity, email: identity, password, saved_at };
        const masked = maskIdentity(identity);
        const row: CredentialRow = {
          ver: 1,
          ...(await seal(secret, key, aad)),
          email_masked: masked,
          username_masked: masked,
          saved_at,
          enabled: overrides.enabled !== false,
          auto_failed: false,
          fail_reason: '',
        };
        return write(row, overrides);
      });
    },

    async decrypt(overrides = {}) {
      const row = await read(overrides);
      if (!row) return NOT_SAVED;
      const { keyStore, aad } = places(overrides);
      const key = await keyStore.get(keyId);
      if (!key) return { ok: false, error: 'KEY_MISSING' };
      const secret = await unseal(row, key, aad);
      if (!secret) return { ok: false, error: 'DECRYPT_FAILED' };
      const identity = typeof secret.username === 'string' ? secret.username : secret.email;
      if (typeof identity !== 'string' || typeof secret.password !== 'string')
        return { ok: false, error: 'CORRUPT_PAYLOAD' };
      const { saved, ...state } = statusOf(row);
      return { ...state, username: identity, email: identity, password: secret.password };
    },

    async setEnabled(enabled, overrides = {}) {
      const reset = enabled === true && overrides.resetFailure === true;
      return change(overrides, {
        enabled: enabled === true,
        ...(reset && { auto_failed: false, fail_reason: '' }),
      });
    },

    markFailed: (reason, overrides = {}) =>
      change(overrides, {
        typing: false,
        auto_failed: true,
        fail_reason: cut(reason || 'LOGIN_FAILED', 240),
      }),

    beginTyping: (overrides = {}) =>
      change(overrides, ({ typing }) =>
        typing ? { typing: false, auto_failed: true, fail_reason: 'LOGIN_INTERRUPTED' } : { typing: true },
      ),

    endTyping: (overrides = {}) => change(overrides, ({ typing }) => (typing ? { typing: false } : null)),

    clear: (overrides = {}) =>
      inTurn(async () => {
        const { storage, keyStore } = places(overrides);
        await storage.remove(storageKey);
        await keyStore.del(keyId).catch(() => undefined);
        return statusOf(null);
      }),
  };
}

function statusOf(row: CredentialRow | null): CredentialStatus {
  const fields = fieldsOf(row);
  const masked = textOf(fields.username_masked) || textOf(fields.email_masked);
  return {
    ok: true,
    saved: row !== null,
    enabled: fields.enabled === true,
    email_masked: masked,
    username_masked: masked,
    saved_at: numberOf(fields.saved_at) ?? 0,
    auto_failed: fields.auto_failed === true,
    fail_reason: textOf(fields.fail_reason),
  };
}
