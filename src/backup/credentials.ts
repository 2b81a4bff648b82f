import { type Credentials, isPassphrase, isRecoveryKey, normalizeRecoveryKey } from './envelope/keys';
import { ensureAutoVaultKey } from './vault-key';

export interface CredentialOptions extends Credentials {
  /** Whether the saved logins go along. */
  includeCredentials?: boolean;
}

export interface ActiveCredentials extends Required<CredentialOptions> {
  /** Nothing but the automatic key. */
  autoKey: boolean;
}

/** What the backup view's fields hold, as of their last change: half-typed text locks no snapshot. */
let fields: CredentialOptions = {};

export function setCredentialFields(present: CredentialOptions): void {
  fields = present;
}

export async function resolveActiveCredentials(given: CredentialOptions = {}): Promise<ActiveCredentials> {
  const own = await ensureAutoVaultKey();
  const passphrase = given.passphrase ?? fields.passphrase ?? '';
  const typed = given.recoveryKey ?? (fields.recoveryKey?.trim() || own);
  const recoveryKey = isPassphrase(passphrase) || isRecoveryKey(typed) ? typed : own;
  return {
    passphrase,
    recoveryKey,
    autoKey: passphrase === '' && normalizeRecoveryKey(recoveryKey) === normalizeRecoveryKey(own),
    includeCredentials: given.includeCredentials ?? fields.includeCredentials ?? true,
  };
}
