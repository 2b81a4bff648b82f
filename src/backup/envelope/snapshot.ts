import { utf8 } from '../../localfirst/crypto/ciphers';
import type { SnapshotCounts } from './counts';

/** What a snapshot was made for. */
export type Category =
  'action' | 'hourly' | 'daily' | 'pre_logout' | 'pre_restore' | 'post_restore' | 'manual';

/**
 * One encrypted copy of the owner's data, on this device, on the account server and as a file. All of it
 * is a format that later versions must read: the order of the fields, too, since `envelopeSha256` hangs on it.
 */
export interface VaultSnapshot {
  v: 2;
  alg: 'AES-256-GCM';
  kdf: 'PBKDF2-SHA512';
  comp: 'gzip' | 'none';
  iter: number;
  snapshotId: string;
  accountId: 'local';
  /** ISO 8601 in UTC. */
  createdAt: string;
  requiresRecoveryKey: boolean;
  /** Made with this browser profile's own key alone. */
  autoKey: boolean;
  reason: string;
  category: Category;
  /** The same for snapshots of the same data. */
  payloadHash: string;
  /** The account server has it. */
  syncedCloud: boolean;
  salt: string;
  wrapIv: string;
  wrappedDek: string;
  dataIv: string;
  ciphertext: string;
  hmac: string;
  counts: SnapshotCounts;
  envelopeSha256?: string;
}

const FORMAT = 'QVN-VAULT-V2';

/** Binds both ciphertexts to their envelope. */
export function buildAad({ accountId, createdAt, snapshotId }: Partial<VaultSnapshot>) {
  return utf8([FORMAT, accountId, createdAt, snapshotId].join('|'));
}

/** What the envelope's MAC covers. The other fields may be read, and changed, without any key. */
export function canonicalMacInput(envelope: Partial<VaultSnapshot>): string {
  const { v = 2, kdf = 'PBKDF2-SHA512', iter = 600_000, requiresRecoveryKey } = envelope;
  const { snapshotId = '', accountId = '', createdAt = '' } = envelope;
  const { salt = '', wrapIv = '', wrappedDek = '', dataIv = '', ciphertext = '' } = envelope;
  return [
    ...[FORMAT, v, kdf, iter, snapshotId, accountId, createdAt, requiresRecoveryKey === true ? 1 : 0],
    ...[salt, wrapIv, wrappedDek, dataIv, ciphertext],
  ].join('|');
}
