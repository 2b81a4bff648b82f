import { type Database, inDatabase, requested } from '../shared/database';
import type { LedgerDocument } from '../tax-engine/ledger-document';

/** Blocks lie under the archive's owner and the month, each archive's count of writes under its owner. */
const DATABASE: Database = { name: 'quorvalen_archive', version: 1, stores: { months: {}, revisions: {} } };

export interface StoredBlocks {
  docs: LedgerDocument[];
  /** Grows with every write. */
  revision: number;
}

export function readBlocks(owner: string): Promise<StoredBlocks> {
  return inDatabase(DATABASE, 'readonly', async (stores) => {
    // A list sorts after every text, so this range holds all months.
    const months = IDBKeyRange.bound([owner], [owner, []]);
    const [blocks, revision] = await Promise.all([
      requested<LedgerDocument[][]>(stores('months').getAll(months)),
      requested<number | undefined>(stores('revisions').get(owner)),
    ]);
    return { docs: blocks.flat(), revision: revision ?? 0 };
  });
}

/**
 * Replaces these months. Resolves the new revision, or null and writes nothing when the archive is no
 * longer at the given one: someone else has written meanwhile.
 */
export function writeBlocks(
  owner: string,
  revision: number,
  months: ReadonlyMap<string, readonly LedgerDocument[]>,
): Promise<number | null> {
  return inDatabase(DATABASE, 'readwrite', async (stores) => {
    const stored = (await requested<number | undefined>(stores('revisions').get(owner))) ?? 0;
    if (stored !== revision) return null;
    for (const [month, docs] of months) {
      if (docs.length) stores('months').put(docs, [owner, month]);
      else stores('months').delete([owner, month]);
    }
    await requested(stores('revisions').put(revision + 1, owner));
    return revision + 1;
  });
}
