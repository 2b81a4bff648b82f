import { b64Bytes, sha256Hex, toBase64 } from '../../shared/bytes';
import {
  aesFromEcdh,
  type Bytes,
  decrypt,
  encrypt,
  hkdfAes,
  IV_LENGTH,
  importOnce,
  joined,
  randomBytes,
  TAG_LENGTH,
  utf8,
} from './ciphers';
import {
  COMPANY_MARK_LABEL,
  DEVICE_WRAP_AD,
  DEVICE_WRAP_INFO,
  INVITE_WRAP_AD,
  INVITE_WRAP_INFO,
  RECOVERY_NAME_LABEL,
  RECOVERY_WRAP_AD,
} from './labels';

/**
 * The company's data key, encrypted for whoever may open it. Each format is four letters, a version
 * byte, what its key is derived from, the IV, and the encrypted key with its tag.
 */

const VERSION = 1;
const HEAD_LENGTH = 5;
const SALT_LENGTH = 32;
const ECDH_P256 = { name: 'ECDH', namedCurve: 'P-256' };

export interface DeviceKey {
  /** Cannot leave the device. */
  privateKey: CryptoKey;
  publicKey: CryptoKey;
  /** The public key as it is sent. */
  spki: Bytes;
}

export async function generateDeviceKey(): Promise<DeviceKey> {
  const { privateKey, publicKey } = await crypto.subtle.generateKey(ECDH_P256, false, ['deriveBits']);
  return { privateKey, publicKey, spki: new Uint8Array(await crypto.subtle.exportKey('spki', publicKey)) };
}

/** "QVWK": with the length and bytes of a public key made for this wrap alone. */
export async function wrapForDevice(cdkRaw: Uint8Array, recipientSpki: Uint8Array): Promise<Bytes> {
  const [sender, recipient] = await Promise.all([generateDeviceKey(), importPublic(recipientSpki)]);
  const [salt, iv] = [randomBytes(SALT_LENGTH), randomBytes(IV_LENGTH)];
  const key = await aesFromEcdh(sender.privateKey, recipient, salt, DEVICE_WRAP_INFO);
  const { spki } = sender;
  const length = Uint8Array.of(spki.length >> 8, spki.length & 0xff);
  return joined(head('QVWK'), length, spki, salt, iv, await encrypt(key, iv, cdkRaw, utf8(DEVICE_WRAP_AD)));
}

export async function unwrapForDevice(blob: Bytes, privateKey: CryptoKey): Promise<Bytes> {
  const spkiAt = HEAD_LENGTH + 2;
  const length = ((blob[HEAD_LENGTH] ?? 0) << 8) | (blob[HEAD_LENGTH + 1] ?? 0);
  const saltAt = spkiAt + length;
  if (length < 64 || length > 256) throw new Error('BAD_WRAP');
  checkWrap(blob, 'QVWK', saltAt + SALT_LENGTH);
  const { salt, iv, cipher } = salted(blob, saltAt);
  const sender = await importPublic(blob.slice(spkiAt, saltAt));
  return decrypt(
    await aesFromEcdh(privateKey, sender, salt, DEVICE_WRAP_INFO),
    iv,
    cipher,
    utf8(DEVICE_WRAP_AD),
  );
}

/** The id names the invite at the account server; the secret travels in the link's fragment alone. */
export function inviteMaterial(): { id: string; secret: string } {
  return { id: freshName(), secret: freshName() };
}

/** 32 random bytes in the base64 that may stand in an address. */
function freshName(): string {
  const bytes = randomBytes(32);
  const text = toBase64(bytes).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
  bytes.fill(0);
  return text;
}

/** "QVWI" */
export async function wrapForInvite(cdkRaw: Uint8Array, secret: string): Promise<Bytes> {
  const [salt, iv] = [randomBytes(SALT_LENGTH), randomBytes(IV_LENGTH)];
  const key = await inviteKey(secret, salt);
  return joined(head('QVWI'), salt, iv, await encrypt(key, iv, cdkRaw, utf8(INVITE_WRAP_AD)));
}

export async function unwrapInvite(blob: Bytes, secret: string): Promise<Bytes> {
  checkWrap(blob, 'QVWI', HEAD_LENGTH + SALT_LENGTH);
  const { salt, iv, cipher } = salted(blob, HEAD_LENGTH);
  return decrypt(await inviteKey(secret, salt), iv, cipher, utf8(INVITE_WRAP_AD));
}

/** Names a company's recovery wrap without telling the company. */
export async function recoveryStorageKey(companyId: string): Promise<string> {
  return `qv_rk_${await sha256Hex(utf8(RECOVERY_NAME_LABEL + companyId))}`;
}

/** Names the mark of the key that a company's devices share. */
export async function companyMarkName(companyId: string): Promise<string> {
  return `qv_ck_${await sha256Hex(utf8(COMPANY_MARK_LABEL + companyId))}`;
}

/** "QVWR" */
export async function wrapForRecovery(cdkRaw: Uint8Array, rkRaw: Uint8Array): Promise<Bytes> {
  const iv = randomBytes(IV_LENGTH);
  return joined(
    head('QVWR'),
    iv,
    await encrypt(await recoveryKey(rkRaw), iv, cdkRaw, utf8(RECOVERY_WRAP_AD)),
  );
}

export async function unwrapRecovery(blob: Bytes, rkRaw: Uint8Array): Promise<Bytes> {
  checkWrap(blob, 'QVWR', HEAD_LENGTH);
  const { iv, cipher } = encrypted(blob, HEAD_LENGTH);
  return decrypt(await recoveryKey(rkRaw), iv, cipher, utf8(RECOVERY_WRAP_AD));
}

function head(letters: string): Bytes {
  return joined(utf8(letters), Uint8Array.of(VERSION));
}

function checkWrap(blob: Bytes, letters: string, ivAt: number): void {
  const isOurs = head(letters).every((byte, index) => blob[index] === byte);
  if (!isOurs || blob.length < ivAt + IV_LENGTH + TAG_LENGTH) throw new Error('BAD_WRAP');
}

function salted(blob: Bytes, saltAt: number) {
  const ivAt = saltAt + SALT_LENGTH;
  return { salt: blob.slice(saltAt, ivAt), ...encrypted(blob, ivAt) };
}

function encrypted(blob: Bytes, ivAt: number) {
  return { iv: blob.slice(ivAt, ivAt + IV_LENGTH), cipher: blob.slice(ivAt + IV_LENGTH) };
}

function importPublic(spki: Uint8Array): Promise<CryptoKey> {
  return crypto.subtle.importKey('spki', new Uint8Array(spki), ECDH_P256, false, []);
}

async function inviteKey(secret: string, salt: Bytes): Promise<CryptoKey> {
  // A text that is none gives a key that opens nothing.
  const bytes = b64Bytes(secret) ?? new Uint8Array();
  const key = await hkdfAes(bytes, salt, INVITE_WRAP_INFO);
  bytes.fill(0);
  return key;
}

function recoveryKey(rkRaw: Uint8Array): Promise<CryptoKey> {
  return importOnce(rkRaw, (copy) =>
    crypto.subtle.importKey('raw', copy, 'AES-GCM', false, ['encrypt', 'decrypt']),
  );
}
