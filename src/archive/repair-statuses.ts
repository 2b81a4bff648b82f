import { isMonthKey } from '../tax-engine/periods';
import { compareText } from '../tax-engine/reading';
import { openArchive } from './archive';
import type { ArchiveSyncOptions } from './sync/options';
import { type ArchiveSyncResult, syncRange } from './sync/sync-range';

/** Reads the statuses of every archived month anew; the documents themselves stay as they are. */
export async function repairArchiveStatuses(options: ArchiveSyncOptions): Promise<ArchiveSyncResult> {
  const archive = await openArchive(options.taxRin);
  const months = Object.keys(archive.contents().months).filter(isMonthKey);
  const [fromDate, toDate] = [months.sort(compareText)[0], months.at(-1)];
  return syncRange({
    ...options,
    fromDate,
    toDate,
    hydrateOnly: months.length === 0,
    hydrateRaw: false,
    stampStatusSchema: true,
  });
}
