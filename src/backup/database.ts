import type { Database } from '../shared/database';

/** Snapshots and the keys of this browser profile's own; both are there for as long as the extension is. */
export const VAULT_DATABASE: Database = {
  name: 'quorvalen_vault_backups_db',
  version: 2,
  stores: { snapshots: { keyPath: 'snapshotId' }, vault_keys: { keyPath: 'id' } },
};
