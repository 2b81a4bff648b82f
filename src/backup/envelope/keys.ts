import { type Bytes, deriveAes, deriveHmac, randomBytes, utf8 } from '../../localfirst/crypto/ciphers';

/** Without I and O, which are easily taken for digits. */
const RECOVERY_ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';
const MIN_RECOVERY_KEY = 16;
const MIN_PASSPHRASE_LEN = 10;

/** They belong to the format, as everything else that the keys are made of. */
const WRAP_KEY_INFO = 'QVN-VAULT-V2-KEYWRAP-1';
const MAC_KEY_INFO = 'QVN-VAULT-V2-AUTHKEY-1';
const PEPPER = 'QVN-BRINE-W9-PEPPER|';

/** What opens a snapshot: one of them, or both where both were given when it was made. */
export interface Credentials {
  passphrase?: string;
  recoveryKey?: string;
}

export function generateRecoveryKey(): string {
  const text = Array.from(randomBytes(26), (byte) => RECOVERY_ALPHABET[byte % 32]).join('');
  return asOnCard(`QVN${text}`);
}

/** A key in groups that can be read out, however it was typed; one in another form stays as it is. */
export function asOnCard(key: string): string {
  const [, own] = /^QVN(.{26})$/.exec(normalizeRecoveryKey(key)) ?? [];
  return own ? `QVN-${own.match(/.{1,4}/g)?.join('-')}` : key.trim();
}

export function isSameKey(one: string, other: string): boolean {
  return normalizeRecoveryKey(one) === normalizeRecoveryKey(other);
}

/** However it was typed: the case, blanks and hyphens don't matter. */
export function normalizeRecoveryKey(key: string | undefined): string {
  return (key ?? '').toUpperCase().replace(/[^A-Z0-9]/g, '');
}

export function isRecoveryKey(key: string | undefined): boolean {
  return normalizeRecoveryKey(key).length >= MIN_RECOVERY_KEY;
}

/** Whether somebody typed a card's key, slips included, where the far shorter recovery code belongs. */
export function isCardKey(text: string): boolean {
  return normalizeRecoveryKey(text).length > 22;
}

export function isPassphrase(text: string | undefined): boolean {
  return (text ?? '').length >= MIN_PASSPHRASE_LEN;
}

export async function deriveMasterKeys(
  { passphrase = '', recoveryKey }: Credentials,
  salt: Bytes,
  iterations: number,
): Promise<{ wrapKey: CryptoKey; macKey: CryptoKey }> {
  if (!isPassphrase(passphrase) && !isRecoveryKey(recoveryKey)) throw new Error('PASSPHRASE_TOO_SHORT');
  const { subtle } = crypto;
  // Too short a key is none.
  const key = isRecoveryKey(recoveryKey) ? normalizeRecoveryKey(recoveryKey) : '';
  const password = utf8(`${PEPPER}${passphrase}|${key}`);
  const material = await subtle.importKey('raw', password, 'PBKDF2', false, ['deriveBits']);
  const master = await subtle.deriveBits(
    { name: 'PBKDF2', hash: 'SHA-512', salt, iterations },
    material,
    512,
  );
  const hkdf = await subtle.importKey('raw', master, 'HKDF', false, ['deriveKey']);
  const [wrapKey, macKey] = await Promise.all([
    deriveAes(hkdf, salt, WRAP_KEY_INFO),
    deriveHmac(hkdf, salt, MAC_KEY_INFO),
  ]);
  return { wrapKey, macKey };
}
