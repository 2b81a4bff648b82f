import type { BackupPart } from '../shared/backup-part';
import { type Fields, fieldsOf } from '../shared/records';
import { recordsOf } from '../tax-engine/reading';
import { loadArchive, openArchive } from './archive';
import { type ArchiveRow, ownerOfArchiveKey } from './archive-records';
import { withTaxOpen } from './document-gaps';
import { DocumentIndex } from './merge/document-index';
import { type ArchiveAutoSyncConfig, DEFAULT_INTERVAL } from './records';
import { readMonths } from './stored/months';

const ownerOf = (key: string) => ownerOfArchiveKey(key) ?? '';

/** Which documents there are, as their revisions tell; a sync that found nothing new has changed its time alone. */
const monthsOf = async (key: string) => (await readMonths(ownerOf(key), () => false)).contents;

/** A snapshot holds each archive as one record with its documents. */
export const archivePart: BackupPart = {
  covers: (key) => ownerOfArchiveKey(key) !== null,
  essence: (stored) => Promise.all(Object.keys(stored).map(monthsOf)),
  async take(stored) {
    const rows: Fields = {};
    for (const key of Object.keys(stored)) rows[key] = await loadArchive(ownerOf(key));
    return rows;
  },
  async putBack(records) {
    for (const [key, row] of Object.entries(records))
      await takeBack(ownerOf(key), fieldsOf(row) as Partial<ArchiveRow>);
  },
};

/** Nothing leaves the archive, and what the portal has told of a document since counts as the news of it. */
async function takeBack(owner: string, { docs, ...head }: Partial<ArchiveRow>): Promise<void> {
  const archive = await openArchive(owner);
  await archive.read(Object.keys(archive.contents().months));
  const all = new DocumentIndex(recordsOf(docs).map(withTaxOpen));
  all.merge(archive.documents.docs);
  await archive.merge(all.docs);
  const isNewer = archive.head.syncedAt > (head.syncedAt ?? 0);
  await archive.save(() => (isNewer ? archive.head : head));
}

/** Each installation begins with a schedule that nobody has chosen. */
export function joinedSchedules(here: ArchiveAutoSyncConfig | undefined, given: ArchiveAutoSyncConfig) {
  const isChosen = here && !(here.enabled && here.intervalMinutes === DEFAULT_INTERVAL);
  return isChosen ? here : given;
}
