import { recordsOf } from '../tax-engine/reading';
import {
  type ArchiveHead,
  type ArchiveRow,
  type ArchiveStamp,
  archiveOwner,
  archiveStamp,
} from './archive-records';
import { DocumentIndex } from './merge/document-index';
import { newestFirst } from './merge/merge-docs';
import { readBlocks, writeBlocks } from './month-blocks';

/** An archive that is open for changes. */
export interface OpenArchive {
  head: ArchiveHead;
  documents: DocumentIndex;
  /**
   * Writes the months that changed, and the archive's stamp. What others have stored since stays.
   * Rejects when a write failed; the next save then writes the same months again.
   */
  save(head?: Partial<ArchiveHead>): Promise<void>;
}

export async function openArchive(taxRin: unknown): Promise<OpenArchive> {
  const owner = archiveOwner(taxRin);
  const stamp = await archiveStamp(owner).read();
  const stored = await readBlocks(owner);
  const documents = new DocumentIndex(stored.docs);
  let { revision } = stored;

  async function writeMonths(): Promise<void> {
    while (true) {
      const written = await writeBlocks(owner, revision, documents.unsavedMonths());
      if (written !== null) {
        revision = written;
        return documents.markSaved();
      }
      const newer = await readBlocks(owner);
      documents.adopt(newer.docs);
      revision = newer.revision;
    }
  }

  async function save(changes: Partial<ArchiveHead> = {}): Promise<void> {
    // Its lock also keeps two savers of one archive apart.
    await archiveStamp(owner).change(async (present) => {
      documents.merge(recordsOf(present?.docs));
      await writeMonths();
      const head = headOf(present, owner);
      return {
        ...head,
        syncedAt: Date.now(),
        ...changes,
        statusSchemaVersion: Math.max(head.statusSchemaVersion ?? 0, changes.statusSchemaVersion ?? 0),
        count: documents.docs.length,
      };
    });
  }

  if (stamp?.docs) await save({ syncedAt: stamp.syncedAt });
  return { head: headOf(stamp, owner), documents, save };
}

/** The whole archive as it is stored; an empty one when there is none. */
export async function loadArchive(taxRin: unknown): Promise<ArchiveRow> {
  const owner = archiveOwner(taxRin);
  const stamp = await archiveStamp(owner).read();
  const docs = stamp?.docs ? (await openArchive(owner)).documents.docs : (await readBlocks(owner)).docs;
  return { ...headOf(stamp, owner), docs: newestFirst(docs) };
}

/** Takes the documents into the archive; each stays there once. Rejects when they could not be stored. */
export async function saveArchive(taxRin: unknown, { docs, ...head }: Partial<ArchiveRow>): Promise<void> {
  const archive = await openArchive(taxRin);
  archive.documents.merge(recordsOf(docs));
  await archive.save(head);
}

function headOf(stamp: ArchiveStamp | undefined, owner: string): ArchiveHead {
  const {
    docs: _docs,
    count: _count,
    ...head
  }: ArchiveStamp = stamp ?? {
    taxRin: owner,
    syncedAt: 0,
    count: 0,
  };
  return head;
}
