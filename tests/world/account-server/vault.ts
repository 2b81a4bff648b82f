import type { Answer } from '../system';

/** One encrypted snapshot as the server keeps it. */
interface Stored {
  snapshot_id: string;
  created_at: string;
  counts?: Record<string, unknown>;
  envelope_sha256?: string;
  byte_size?: number;
  envelope?: Record<string, unknown>;
}

/** The owner's encrypted snapshots, of which the server can read nothing but their counts. */
export class Vault {
  /** The newest first; a test may put rows of its own here. */
  snapshots: readonly Stored[] = [];

  answer(request: Record<string, unknown>): Answer {
    if (request.op === 'push') return this.push(request as never);
    if (request.op !== 'pull')
      return { body: { ok: true, snapshots: this.snapshots.map(({ envelope: _, ...row }) => row) } };
    const found = this.snapshots.find(({ snapshot_id }) => snapshot_id === request.snapshot_id);
    return found
      ? { body: { ok: true, envelope: found.envelope } }
      : { status: 404, body: { ok: false, error: 'SNAPSHOT_NOT_FOUND' } };
  }

  private push({ snapshot_id, envelope, envelope_sha256, counts }: Required<Stored>): Answer {
    const created_at = String(envelope.createdAt);
    const byte_size = JSON.stringify(envelope).length;
    const others = this.snapshots.filter((row) => row.snapshot_id !== snapshot_id);
    this.snapshots = [{ snapshot_id, created_at, counts, envelope_sha256, byte_size, envelope }, ...others];
    return { body: { ok: true } };
  }
}
