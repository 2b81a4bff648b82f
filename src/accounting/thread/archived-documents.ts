import { archiveOwner } from '../../archive/archive-records';
import { newestFirst } from '../../archive/merge/merge-docs';
import { readBlocks } from '../../archive/month-blocks';
import type { LedgerDocument } from '../../tax-engine/ledger-document';

/** So many companies' documents stay in memory: going back and forth between two reads nothing anew. */
const KEPT = 3;
const read = new Map<string, { version: string; docs: Promise<readonly LedgerDocument[]> }>();

/** The portal's documents of a company, read again only when the archive is another version. */
export function archivedDocuments(taxNumber: string, version: string): Promise<readonly LedgerDocument[]> {
  const owner = archiveOwner(taxNumber);
  const known = read.get(owner);
  read.delete(owner);
  const docs =
    known?.version === version ? known.docs : readBlocks(owner).then((blocks) => newestFirst(blocks.docs));
  read.set(owner, { version, docs });
  docs.catch(() => read.delete(owner));
  for (const oldest of [...read.keys()].slice(0, -KEPT)) read.delete(oldest);
  return docs;
}
