import { sendDiagLog } from '../../core/account/diagnostics';
import { quietly } from '../../shared/quietly';
import { cut, failureText } from '../../shared/text';
import type { ArchiveSyncResult } from '../sync/sync-range';

/** Tells the maker when the portal answers otherwise than known: counts and names of fields, no data. */
export function reportSyncResult(result: ArchiveSyncResult): void {
  const { sampleSearchKeys, sampleRawKeys, rawStatuses } = result.diagnostics;
  if (result.pausedNetwork) {
    if (result.loginLost) return;
    const { totalStored: stored, monthsProcessed: months, totalMonths } = result;
    const counts = { stored, months, totalMonths };
    send('archive_sync_network_paused', 'NETWORK_DROPPED', { counts, schema_keys: sampleSearchKeys });
    return;
  }
  const counts = {
    fetched: result.fetchedCount,
    stored: result.totalStored,
    hydrated: result.hydratedCount,
    zeroAmountValid: result.zeroAmountValidCount,
    rawStatuses,
  };
  const details = { counts, schema_keys: [...sampleSearchKeys, ...sampleRawKeys].slice(0, 40) };
  if (result.zeroAmountValidCount > 0) send('archive_zero_amounts', 'ZERO_AMOUNTS_DETECTED', details);
  else if (Object.keys(rawStatuses).some((status) => status !== '200'))
    send('archive_raw_partial', 'RAW_NON_200', details);
}

export function reportSyncFailure(failure: unknown): void {
  send('archive_sync_error', 'ARCHIVE_SYNC_ERROR', { detail: cut(failureText(failure), 180) });
}

function send(event_type: string, error_code: string, more: object): void {
  quietly(() => sendDiagLog({ event_type, error_code, ...more }));
}
