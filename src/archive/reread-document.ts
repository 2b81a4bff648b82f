import type { LedgerDocument } from '../tax-engine/ledger-document';
import { openArchive } from './archive';
import { archiveOwner } from './archive-records';
import { uuidOf } from './merge/document-keys';
import { hydrate } from './sync/hydrate';
import type { ArchiveSyncOptions } from './sync/options';
import { newRun } from './sync/run';

/** Takes one invoice of the archive anew from its own page; null where the portal gives none. */
export async function rereadDocument(
  options: ArchiveSyncOptions,
  { uuid, monthKey }: Pick<LedgerDocument, 'uuid' | 'monthKey'>,
): Promise<LedgerDocument | null> {
  const owner = archiveOwner(options.taxRin);
  const archive = await openArchive(owner);
  await archive.read([monthKey]);
  const run = newRun(options, owner, archive);
  const isMeant = (doc: LedgerDocument) => uuidOf(doc) === uuidOf({ uuid });
  await hydrate(run, 'invoice', isMeant, { start: 0, span: 100, label: '' });
  if (run.counts.hydratedCount === 0) return null;
  const { syncedAt } = archive.head;
  // What could not be stored still serves whoever asked for it.
  await archive.save(() => ({ syncedAt })).catch(() => undefined);
  return archive.documents.docs.find(isMeant) ?? null;
}
