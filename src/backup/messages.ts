import type { KnownEntries } from '../shared/known-entries';
import type { Fields } from '../shared/records';
import type { SnapshotCounts } from './envelope/counts';
import type { VaultSnapshot } from './envelope/snapshot';

/** A snapshot on the account server; the newest comes first. */
export interface CloudSnapshot {
  snapshot_id: string;
  created_at: string;
  counts?: Partial<SnapshotCounts>;
  envelope_sha256?: string;
  byte_size?: number;
}

export type CloudRequest =
  | { op: 'list' }
  | { op: 'pull'; payload: { snapshot_id: string } }
  | {
      op: 'push';
      payload: {
        snapshot_id: string;
        envelope: VaultSnapshot;
        envelope_sha256: string;
        counts: SnapshotCounts;
      };
    };

/** The server's own answer, or why there is none. */
export interface CloudAnswer {
  ok: boolean;
  error?: string;
  message?: string;
  snapshots?: unknown;
  envelope?: unknown;
}

declare module '../shared/messages' {
  interface Messages {
    'vault-backup-cloud': { request: CloudRequest; reply: CloudAnswer };
    /** Hands records of a snapshot to the area that keeps them in the worker. */
    'vault-put-back': {
      request: { records: Fields; replace: boolean; known?: Record<keyof KnownEntries, readonly string[]> };
      reply: { ok: true };
    };
  }
}
