import { encrypt, IV_LENGTH, importOnce, randomBytes, utf8 } from '../../localfirst/crypto/ciphers';
import { randomHex, sha256Hex, toBase64 } from '../../shared/bytes';
import type { BackupPayload } from '../payload';
import { gzipBytes } from './compression';
import { summarizePayloadCounts } from './counts';
import { type Credentials, deriveMasterKeys, isRecoveryKey } from './keys';
import { buildAad, type Category, canonicalMacInput, type VaultSnapshot } from './snapshot';

export const DEFAULT_KDF_ITERATIONS = 600_000;

export interface EncryptOptions extends Credentials {
  iterations?: number;
  autoKey?: boolean;
  reason?: string;
  category?: Category;
  payloadHash?: string;
}

export async function encryptSnapshot(
  payload: Partial<BackupPayload>,
  options: EncryptOptions = {},
): Promise<VaultSnapshot> {
  if (!globalThis.crypto?.subtle) throw new Error('WEBCRYPTO_UNAVAILABLE');
  const { iterations = 0, reason, category } = options;
  const iter = iterations > 0 ? iterations : DEFAULT_KDF_ITERATIONS;
  const [salt, dataKey] = [randomBytes(32), randomBytes(32)];
  const { wrapKey, macKey } = await deriveMasterKeys(options, salt, iter);

  const plain = utf8(JSON.stringify(payload));
  const packed = await gzipBytes(plain);
  const isShorter = packed !== null && packed.length > 0 && packed.length < plain.length;
  const bytes = isShorter ? packed : plain;

  const [wrapIv, dataIv] = [randomBytes(IV_LENGTH), randomBytes(IV_LENGTH)];
  const now = new Date();
  const envelope: VaultSnapshot = {
    v: 2,
    alg: 'AES-256-GCM',
    kdf: 'PBKDF2-SHA512',
    comp: isShorter ? 'gzip' : 'none',
    iter,
    snapshotId: `qvn_${now.getTime()}_${randomHex(6)}`,
    accountId: 'local',
    createdAt: now.toISOString(),
    requiresRecoveryKey: isRecoveryKey(options.recoveryKey),
    autoKey: options.autoKey === true,
    reason: reason || 'نسخة احتياطية مشفرة',
    category: category ?? 'manual',
    payloadHash: options.payloadHash ?? '',
    syncedCloud: false,
    salt: toBase64(salt),
    wrapIv: toBase64(wrapIv),
    wrappedDek: '',
    dataIv: toBase64(dataIv),
    ciphertext: '',
    hmac: '',
    counts: {
      ...summarizePayloadCounts(payload),
      ...(reason && { reason }),
      ...(category && { category }),
      rawBytes: plain.length,
      compressedBytes: bytes.length,
    },
  };
  const aad = buildAad(envelope);
  const cipherKey = await importOnce(dataKey, (raw) =>
    crypto.subtle.importKey('raw', raw, 'AES-GCM', false, ['encrypt']),
  );
  envelope.wrappedDek = toBase64(await encrypt(wrapKey, wrapIv, dataKey, aad));
  dataKey.fill(0);
  envelope.ciphertext = toBase64(await encrypt(cipherKey, dataIv, bytes, aad));
  const mac = await crypto.subtle.sign('HMAC', macKey, utf8(canonicalMacInput(envelope)));
  envelope.hmac = toBase64(new Uint8Array(mac));
  envelope.envelopeSha256 = await sha256Hex(utf8(JSON.stringify(envelope)));
  return envelope;
}
