import { type Bytes, decrypt, utf8 } from '../../localfirst/crypto/ciphers';
import { fromBase64 } from '../../shared/bytes';
import { isFields, textOf } from '../../shared/records';
import type { BackupPayload } from '../payload';
import { gunzipBytes, isGzip } from './compression';
import { type SnapshotCounts, summarizePayloadCounts } from './counts';
import { DEFAULT_KDF_ITERATIONS } from './encrypt';
import { type Credentials, deriveMasterKeys } from './keys';
import { buildAad, canonicalMacInput, type VaultSnapshot } from './snapshot';

const [MIN_ITERATIONS, MAX_ITERATIONS] = [1000, 5_000_000];

export interface OpenedSnapshot {
  ok: true;
  snapshotId: string;
  createdAt: string;
  counts: SnapshotCounts;
  payload: BackupPayload;
}

/** Opens a snapshot, wherever it comes from; rejects with a code that says why it can't. */
export async function decryptSnapshot(envelope: unknown, credentials: Credentials = {}) {
  return readSnapshot(envelope as VaultSnapshot, await unlockSnapshot(envelope, credentials));
}

/** Proves the envelope, and gives the key of its data, which can't leave the browser. */
export async function unlockSnapshot(envelope: unknown, credentials: Credentials): Promise<CryptoKey> {
  if (!isVaultSnapshot(envelope)) throw new Error('INVALID_BACKUP_ENVELOPE');
  const iterations = Number(envelope.iter) || DEFAULT_KDF_ITERATIONS;
  if (iterations < MIN_ITERATIONS || iterations > MAX_ITERATIONS) throw new Error('INVALID_KDF_ITERATIONS');
  const { wrapKey, macKey } = await deriveMasterKeys(credentials, decoded(envelope.salt), iterations);
  const covered = utf8(canonicalMacInput(envelope));
  if (!(await crypto.subtle.verify('HMAC', macKey, decoded(envelope.hmac), covered)))
    throw new Error('TAMPER_OR_WRONG_KEY');
  const raw = await decrypt(
    wrapKey,
    decoded(envelope.wrapIv),
    decoded(envelope.wrappedDek),
    buildAad(envelope),
  ).catch(() => {
    throw new Error('TAMPER_OR_WRONG_KEY');
  });
  try {
    return await crypto.subtle.importKey('raw', raw, 'AES-GCM', false, ['decrypt']);
  } finally {
    raw.fill(0);
  }
}

export async function readSnapshot(envelope: VaultSnapshot, dataKey: CryptoKey): Promise<OpenedSnapshot> {
  const bytes = await decrypt(
    dataKey,
    decoded(envelope.dataIv),
    decoded(envelope.ciphertext),
    buildAad(envelope),
  ).catch(() => {
    throw new Error('TAMPER_DETECTED');
  });
  const plain = envelope.comp === 'gzip' || isGzip(bytes) ? await gunzipBytes(bytes) : bytes;
  const payload = JSON.parse(new TextDecoder().decode(plain)) as BackupPayload;
  const { snapshotId, createdAt, counts = summarizePayloadCounts(payload) } = envelope;
  return { ok: true, snapshotId, createdAt, counts, payload };
}

function isVaultSnapshot(envelope: unknown): envelope is VaultSnapshot {
  if (!isFields(envelope) || Number(envelope.v) !== 2) return false;
  return ['salt', 'wrappedDek', 'ciphertext', 'hmac'].every((name) => textOf(envelope[name]) !== '');
}

function decoded(text: string): Bytes {
  const bytes = fromBase64(textOf(text).trim());
  if (!bytes) throw new Error('INVALID_BACKUP_ENVELOPE');
  return bytes;
}
