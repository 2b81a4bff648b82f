import { type Credentials, isRecoveryKey } from './envelope/keys';
import { ensureAutoVaultKey } from './vault-key';

export interface CredentialOptions {
  passphrase?: string;
  /** Whether the saved logins go along. */
  includeCredentials?: boolean;
}

/** What the backup view's fields hold, as of their last change: half-typed text locks no snapshot. */
let fields: CredentialOptions & Credentials = {};

export function setCredentialFields(present: CredentialOptions & Credentials): void {
  fields = present;
}

/**
 * What a new snapshot is locked with. It always takes the key of the owner's card: one that he typed opens
 * what he has, and a slip in it would lock what comes.
 */
export async function lockingCredentials(given: CredentialOptions = {}) {
  const passphrase = given.passphrase ?? fields.passphrase ?? '';
  return {
    passphrase,
    recoveryKey: await ensureAutoVaultKey(),
    /** Nothing but the automatic key. */
    autoKey: passphrase === '',
    includeCredentials: given.includeCredentials ?? fields.includeCredentials ?? true,
  };
}

/** What the owner typed to open a snapshot; this device's own key where he typed none. */
export async function openingCredentials(given: Credentials = {}): Promise<Required<Credentials>> {
  const typed = (given.recoveryKey ?? fields.recoveryKey ?? '').trim();
  return {
    passphrase: given.passphrase ?? fields.passphrase ?? '',
    recoveryKey: isRecoveryKey(typed) ? typed : await ensureAutoVaultKey(),
  };
}
