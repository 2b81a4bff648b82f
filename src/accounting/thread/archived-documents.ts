import { archiveOwner } from '../../archive/archive-records';
import { type ArchiveReader, archiveReader } from '../../archive/reader';

/** So many companies' documents stay in memory: going back and forth between two reads nothing anew. */
const KEPT = 3;
const readers = new Map<string, ArchiveReader>();

/** The portal's documents of a company; its reader knows what has changed since it was last asked. */
export function archiveOf(taxNumber: string): ArchiveReader {
  const owner = archiveOwner(taxNumber);
  const reader = readers.get(owner) ?? archiveReader(owner);
  readers.delete(owner);
  readers.set(owner, reader);
  for (const oldest of [...readers.keys()].slice(0, -KEPT)) readers.delete(oldest);
  return reader;
}
