import type { LedgerDocument } from '../tax-engine/ledger-document';
import { recordsOf } from '../tax-engine/reading';
import {
  type ArchiveHead,
  type ArchiveRow,
  type ArchiveStamp,
  archiveOwner,
  archiveStamp,
} from './archive-records';
import { withTaxOpen } from './document-gaps';
import { DocumentIndex, type IsLate, type MergeCounts } from './merge/document-index';
import { uuidOf } from './merge/document-keys';
import { latestReadings } from './month-readings';
import { type Contents, EMPTY, sumOf, type Totals } from './stored/contents';
import { monthsHolding, readMonths, writeMonths } from './stored/months';

/** An archive that is open for changes. It reads the months that are worked on, and leaves the others alone. */
export interface OpenArchive {
  head: ArchiveHead;
  /** What is stored of each month, as far as this archive knows. */
  contents(): Contents;
  /** The documents of the months that were read. */
  documents: DocumentIndex;
  read(months: Iterable<string>): Promise<void>;
  /** Takes documents in; each that is in the archive already is found, whatever month it stands under. */
  merge(incoming: readonly LedgerDocument[], isLate?: IsLate): Promise<MergeCounts>;
  /**
   * Writes the months that changed, and the archive's stamp. What others have stored since stays.
   * Rejects when a write failed; the next save then writes the same months again. The readings that were noted of
   * `misread` months don't count.
   */
  save(describe?: (totals: Totals) => Partial<ArchiveHead>, misread?: readonly string[]): Promise<void>;
}

export async function openArchive(taxRin: unknown): Promise<OpenArchive> {
  const owner = archiveOwner(taxRin);
  const stamp = await archiveStamp(owner).read();
  const documents = new DocumentIndex([]);
  /** The months that are in `documents`, each with the revision that was read. */
  const known = new Map<string, number>();
  let contents = EMPTY;

  /** Reads anew, too, what others have changed. */
  async function read(months: Iterable<string>): Promise<void> {
    for (const month of months) if (!known.has(month)) known.set(month, 0);
    const stored = await readMonths(
      owner,
      (month, revision) => known.has(month) && known.get(month) !== revision,
      { withLines: true },
    );
    ({ contents } = stored);
    for (const [month, docs] of stored.months) {
      documents.adopt(docs);
      known.set(month, contents.months[month]!.revision);
    }
  }

  async function merge(incoming: readonly LedgerDocument[], isLate?: IsLate): Promise<MergeCounts> {
    await read(incoming.map(({ monthKey }) => monthKey));
    const strangers = incoming.filter((doc) => {
      const held = documents.held(doc);
      return !held || uuidOf(held) !== uuidOf(doc);
    });
    if (strangers.length) await read(await monthsHolding(owner, strangers));
    return documents.merge(incoming, isLate);
  }

  async function writeChanges(): Promise<void> {
    while (documents.unsavedMonthKeys.size) {
      // A document may have turned out to be of a month that was not read yet.
      await read(documents.unsavedMonthKeys);
      const months = documents.unsavedMonths();
      const written = await writeMonths(owner, contents.revision, months);
      if (!written) continue;
      contents = written;
      for (const month of months.keys()) known.set(month, written.revision);
      documents.markSaved();
    }
  }

  async function save(
    describe: (totals: Totals) => Partial<ArchiveHead> = () => ({}),
    misread: readonly string[] = [],
  ): Promise<void> {
    // Its lock also keeps two savers of one archive apart.
    await archiveStamp(owner).change(async (present) => {
      if (present?.docs) await merge(recordsOf(present.docs).map(withTaxOpen));
      await writeChanges();
      const head = headOf(present, owner);
      const totals = sumOf(contents);
      const changes = describe(totals);
      return {
        ...head,
        syncedAt: Date.now(),
        ...changes,
        readings: latestReadings(
          { ...head.readings, ...Object.fromEntries(misread.map((month) => [month, 0])) },
          changes.readings,
        ),
        attempts: latestReadings(head.attempts, changes.attempts),
        statusSchemaVersion: Math.max(head.statusSchemaVersion ?? 0, changes.statusSchemaVersion ?? 0),
        count: totals.count,
      };
    });
  }

  await read([]);
  if (stamp?.docs) await save(() => ({ syncedAt: stamp.syncedAt }));
  return { head: headOf(stamp, owner), contents: () => contents, documents, read, merge, save };
}

/**
 * The archive's record without its documents: what pages watch, and hand to who reads them. Takes the
 * documents of an older record in first.
 */
export async function readStamp(taxRin: unknown): Promise<ArchiveStamp | undefined> {
  const owner = archiveOwner(taxRin);
  const stamp = await archiveStamp(owner).read();
  if (!stamp?.docs) return stamp;
  await openArchive(owner);
  return archiveStamp(owner).read();
}

/** The whole archive as it is stored; an empty one when there is none. */
export async function loadArchive(taxRin: unknown): Promise<ArchiveRow> {
  const owner = archiveOwner(taxRin);
  const stamp = await readStamp(owner);
  const { months } = await readMonths(owner, () => true, { withLines: true });
  return { ...headOf(stamp, owner), docs: [...months.values()].flat() };
}

/** Takes the documents into the archive; each stays there once. Rejects when they could not be stored. */
export async function saveArchive(taxRin: unknown, { docs, ...head }: Partial<ArchiveRow>): Promise<void> {
  const archive = await openArchive(taxRin);
  await archive.merge(recordsOf(docs));
  await archive.save(() => head);
}

function headOf(stamp: ArchiveStamp | undefined, owner: string): ArchiveHead {
  const { docs: _docs, count: _count, ...head } = stamp ?? { taxRin: owner, syncedAt: 0, count: 0 };
  return head;
}
